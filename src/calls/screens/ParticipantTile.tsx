/*
 * Draws one person of the call: the avatar with marks for sound and microphone, the name, a line
 * of state and, for others, a volume slider. Whether the person speaks is worked out once, and the
 * tile's style, the avatar, the moving bars and the state line all take that one answer, so they
 * cannot disagree. The slider writes to the audio preferences, not to the participant, so it
 * changes nothing for the others in the call.
 */
import { MicOff, ShieldCheck, VolumeX } from 'lucide-react';
import type { VoiceParticipant } from '../../../protocol/calls';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { audioPreferences, useAudioPreference } from '../preferences';
import { useIsHeard } from '../session/useVoice';
import css from './ParticipantTile.module.css';
import { describeInCall, nameOf } from './participants';
import { VolumeSlider } from './VolumeSlider';

interface ParticipantTileProps {
  participant: VoiceParticipant;
  /** Nobody else is in the call. */
  isAlone: boolean;
  onOpen: (participant: VoiceParticipant) => void;
}

export function ParticipantTile({ participant, isAlone, onOpen }: ParticipantTileProps) {
  // While no user is known the id is undefined and matches no participant, so no tile is marked as
  // one's own.
  const isOwn = useSessionState(({ user }) => user?.id) === participant.userId;
  // One's own voice shows at once, without the way to the server and back.
  const isHeard = useIsHeard();
  // Muted wins over both signals, so a late `speaking` flag cannot light up a muted person. With
  // `muted` and `speaking` false and a heard voice, one's own tile gives true and somebody else's
  // gives false, because `isHeard` is about one's own microphone.
  const isSpeaking = !participant.muted && (participant.speaking || (isOwn && isHeard));
  const name = nameOf(participant);

  return (
    <article className={classes(css.tile, isAlone && css.alone, isSpeaking && css.speaking)}>
      <button
        type="button"
        className={css.open}
        aria-label={`Открыть профиль ${name}`}
        onClick={() => onOpen(participant)}
      />
      <span className={css.face}>
        <FramedAvatar
          url={participant.avatarUrl}
          name={name}
          frameId={participant.frameId}
          size={isAlone ? 96 : 68}
          speaking={isSpeaking}
        />
        <span className={css.marks}>
          {participant.deafened && (
            <span title="Звук выкл">
              <Icon of={VolumeX} size={14} />
            </span>
          )}
          {participant.muted && (
            <span title="Микрофон выкл">
              <Icon of={MicOff} size={14} />
            </span>
          )}
        </span>
      </span>
      {isSpeaking && (
        <span className={css.voices} aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
      )}
      <h3 className={css.name}>
        <span>{name}</span>
        {isOwn && <small>(Вы)</small>}
        {participant.noiseSuppression && (
          <span title="Шумоподавление">
            <Icon of={ShieldCheck} size={16} />
          </span>
        )}
      </h3>
      <p className={css.state}>{describeInCall({ ...participant, speaking: isSpeaking }, 'Говорит...')}</p>
      {!isOwn && <PersonVolume userId={participant.userId} name={name} />}
    </article>
  );
}

/** How loud this person is here. It stays so in every other call. */
function PersonVolume({ userId, name }: { userId: string; name: string }) {
  // The whole map is read because a change writes the whole map back: the spread keeps the other
  // people's volumes and replaces this one. A person without an entry gets 100, while a stored 0
  // stays 0, since `??` steps in only for null and undefined.
  const volumes = useAudioPreference('peerVolumes');
  return (
    <div className={css.volume}>
      <VolumeSlider
        label={`Громкость ${name}`}
        title="Громкость"
        value={volumes[userId] ?? 100}
        onChange={(volume) => audioPreferences.set({ peerVolumes: { ...volumes, [userId]: volume } })}
      />
    </div>
  );
}
