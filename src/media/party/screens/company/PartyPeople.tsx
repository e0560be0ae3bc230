/*
 * Shows who is in the room, with the voice chat controls above the member list. Everything comes
 * from the party store and changes go back through watchParty, whose methods are mostly handed
 * over as bare click handlers and so must work without a receiver. The voice box depends on the
 * voice state and not on the party, while the list is built from the party's members. The
 * microphone meter has its own source, separate from the store.
 */
import { AudioLines, HeadphoneOff, Headphones, Mic, MicOff, Users } from 'lucide-react';
import { useMicLevel } from '../../../../calls/session/useVoice';
import { Button } from '../../../../widgets/kit/Button';
import { classes } from '../../../../widgets/kit/classes';
import { Icon } from '../../../../widgets/kit/Icon';
import { GhostButton } from '../../../ui/GhostButton';
import { selectPauseRequestCount, selectVoiceList } from '../../partyState';
import { useParty } from '../../useParty';
import { watchParty } from '../../watchParty';
import marks from '../marks.module.css';
import { MemberRow } from './MemberRow';
import css from './PartyPeople.module.css';

/**
 * The badge with the number of pause requests appears only when the room is in host_only mode and
 * the number is above zero. It is not limited to the host: every viewer of such a room sees it.
 */
export function PartyPeople({ compact }: { compact: boolean }) {
  const party = useParty((state) => state.party);
  const requestCount = useParty(selectPauseRequestCount);
  // This return has to stay below the hooks, since React needs them to run in the same order on
  // every render.
  if (!party) return null;

  return (
    <section className={compact ? css.compact : css.wide} data-qel-wp-lobby="true">
      <VoiceBox />
      <header className={css.head}>
        <Icon of={Users} size={16} />
        <h2>Участники в лобби ({party.members.length})</h2>
        {party.controlMode === 'host_only' && requestCount > 0 && (
          <span className={classes(marks.warning, marks.pulse)}>Запросов паузы: {requestCount}</span>
        )}
      </header>
      <ul className={css.members}>
        {party.members.map((member) => (
          <MemberRow key={member.userId} member={member} compact={compact} />
        ))}
      </ul>
    </section>
  );
}

/**
 * Two flags give three pictures. Not joined: only the join button, which is busy while connecting.
 * Joined and connecting: the leave button, the busy join button and the switches together. Joined
 * and settled: the leave button and the switches, with the headphones icon marked live. An error
 * is shown in any of them.
 */
function VoiceBox() {
  const { joined, connecting, muted, deafened, noiseSuppression, error } = useParty((state) => state.voice);
  // The length is taken inside the selector, so the hook yields a number that compares equal while
  // the count stays the same, even if the list is built anew.
  const count = useParty((state) => selectVoiceList(state).length);

  return (
    <div className={css.voice}>
      <header className={css.head}>
        <Icon of={Headphones} size={16} className={joined && !connecting ? css.live : undefined} />
        <h2>Голосовой чат комнаты ({count})</h2>
        {joined && (
          <GhostButton danger data-qel-wp-voice-leave="true" onClick={watchParty.leavePartyVoice}>
            Выйти
          </GhostButton>
        )}
      </header>
      {/* Also after a lost connection: nobody hears this device until it is back. */}
      {(!joined || connecting) && (
        <Button
          look="invite"
          className={css.join}
          icon={Mic}
          busy={connecting}
          data-qel-wp-voice-join="true"
          onClick={watchParty.joinPartyVoice}
        >
          {connecting ? 'Подключение...' : 'Войти в голос'}
        </Button>
      )}
      {joined && (
        <>
          <div className={css.switches}>
            <button
              type="button"
              className={muted ? css.muted : undefined}
              data-qel-wp-voice-mute="true"
              onClick={watchParty.toggleVoiceMute}
            >
              <Icon of={muted ? MicOff : Mic} size={16} />
              {muted ? 'Микр. выкл' : 'Микрофон'}
            </button>
            <button
              type="button"
              className={deafened ? css.deafened : undefined}
              data-qel-wp-voice-deafen="true"
              onClick={watchParty.toggleVoiceDeafen}
            >
              <Icon of={deafened ? HeadphoneOff : Headphones} size={16} />
              {deafened ? 'Без звука' : 'Наушники'}
            </button>
            <button
              type="button"
              title="Шумоподавление RNNoise"
              aria-pressed={noiseSuppression}
              onClick={watchParty.toggleNoiseSuppression}
            >
              <Icon of={AudioLines} size={16} />
              Шумодав
            </button>
          </div>
          <MicLevel muted={muted} />
        </>
      )}
      {error && (
        <p role="alert" className={css.error}>
          {error}
        </p>
      )}
    </div>
  );
}

/** Apart from the box, since the level changes many times a second. */
function MicLevel({ muted }: { muted: boolean }) {
  // The level is used directly as a width in percent. While muted the bar is held at 0, whatever
  // the hook reports.
  const level = useMicLevel();
  return (
    <div className={css.level}>
      <div style={{ width: `${muted ? 0 : level}%` }} />
    </div>
  );
}
