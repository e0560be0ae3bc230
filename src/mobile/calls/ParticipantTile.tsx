/*
 * Draws one participant of the running call: face, marks for sound and microphone, name, status
 * line and, for everyone but oneself, a volume control. The speaking state is worked out once and
 * then drives the tile's class, the avatar, the moving bars and the status text, so they cannot
 * disagree with each other. The status text comes from describeInCall, except for bots, which have
 * a description of their own.
 */
import { Bot, MicOff, ShieldCheck, VolumeX } from 'lucide-react';
import type { VoiceParticipant } from '../../../protocol/calls';
import { PersonVolume } from '../../calls/screens/PersonVolume';
import { describeBot, nameOf } from '../../calls/screens/participants';
import { useIsHeard } from '../../calls/session/useVoice';
import { FramedAvatar } from '../../widgets/avatar/FramedAvatar';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import { Tag } from '../../widgets/kit/Tag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import css from './ParticipantTile.module.css';

interface ParticipantTileProps {
  participant: VoiceParticipant;
  /** Nobody else is in the call. */
  isAlone: boolean;
  onOpen: () => void;
}

export function ParticipantTile({ participant, isAlone, onOpen }: ParticipantTileProps) {
  // Without a session user the left side is undefined, so the tile is treated as someone else's:
  // no "(Вы)" and a volume control is shown.
  const isOwn = useSessionState(({ user }) => user?.id) === participant.userId;
  // One's own voice shows at once, without waiting for the server's event.
  const isHeard = useIsHeard();
  // Mute wins over both sources of speech. For one's own unmuted tile, speaking false with isHeard
  // true already counts as speaking; on another person's tile isHeard is ignored, since it tells
  // about the local microphone.
  const isSpeaking = !participant.muted && (participant.speaking || (isOwn && isHeard));
  const { isBot } = participant;
  const name = nameOf(participant);

  // The button that opens the profile is an empty sibling of the content rather than a wrapper
  // around it. HTML does not allow interactive controls inside a button, and the tile also holds
  // the volume control. Having no text, the button needs its aria-label.
  return (
    <article
      className={classes(css.tile, isAlone && css.alone, isSpeaking && css.speaking)}
      data-qel-voice-participant-bot={isBot ? 'true' : undefined}
    >
      <button
        type="button"
        className={css.open}
        aria-label={isBot ? `Настройки AI-бота ${name}` : `Открыть профиль ${name}`}
        onClick={onOpen}
      />
      <span className={css.face}>
        <FramedAvatar
          url={participant.avatarUrl}
          name={name}
          icon={isBot && <Icon of={Bot} />}
          frameId={participant.frameId}
          size={isAlone ? 96 : 68}
          speaking={isSpeaking}
        />
        {isBot && (
          <span className={css.botMark} title="AI-собеседник">
            <Icon of={Bot} size={16} />
          </span>
        )}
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
        <span className="qel-one-line">{name}</span>
        {isBot && <Tag>AI</Tag>}
        {isOwn && <small>(Вы)</small>}
        {!isBot && participant.noiseSuppression && (
          <span title="Шумоподавление">
            <Icon of={ShieldCheck} size={16} />
          </span>
        )}
      </h3>
      <p className={css.state}>
        {isBot ? describeBot(participant) : describeInCall({ ...participant, speaking: isSpeaking }, 'Говорит...')}
      </p>
      {!isOwn && (
        <div className={css.volume}>
          <PersonVolume userId={participant.userId} name={name} title="Громкость" />
        </div>
      )}
    </article>
  );
}

/** A participant's status line. The lobby shows it too. */
export function describeInCall({ deafened, muted, speaking }: VoiceParticipant, speakingText: string): string {
  // The order sets the priority. Someone both deafened and muted reads 'Звук выкл', and someone
  // muted never reads as speaking, even if the speaking flag is still true. Callers may therefore
  // pass a participant with the raw flag.
  if (deafened) return 'Звук выкл';
  if (muted) return 'Микрофон выкл';
  return speaking ? speakingText : 'В эфире';
}
