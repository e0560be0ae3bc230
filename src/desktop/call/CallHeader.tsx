/*
 * Draws the top of the call view: the state of the call on one side, the tools on the other. The
 * state comes straight from the call session, while the microphone test and the open panel belong
 * to the parent, which hands them in and is told of each press. The header therefore keeps no
 * state of its own.
 */
import { Bot, Mic, Radio, SlidersHorizontal } from 'lucide-react';
import type { Ref } from 'react';
import { callersIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { useHasVoiceBot } from '../../bots/voice/onDemand';
import { PulsingDot } from '../../bots/voice/screens/PulsingDot';
import type { VoiceLinkStats } from '../../calls/manager/link/statistics';
import type { ShownMicrophoneTest } from '../../calls/microphoneTest/useMicrophoneTest';
import { LinkQuality } from '../../calls/screens/LinkQuality';
import { useSecondsSince } from '../../calls/screens/useSecondsSince';
import { useVoice } from '../../calls/session/useVoice';
import { formatCallDuration } from '../../widgets/format/times';
import { classes } from '../../widgets/kit/classes';
import { Icon } from '../../widgets/kit/Icon';
import css from './CallHeader.module.css';

/** What stands beside the call. There is room for one at a time. */
export type SidePanel = 'devices' | 'bot';

/**
 * The two refs give the parent the buttons that open its panels. `panel` is a single value, so two
 * panels can't be open together.
 */
interface CallHeaderProps {
  room: Room;
  micTest: ShownMicrophoneTest;
  devicesButton: Ref<HTMLButtonElement>;
  botButton: Ref<HTMLButtonElement>;
  panel: SidePanel | null;
  onTogglePanel: (panel: SidePanel) => void;
}

export function CallHeader({ room, micTest, devicesButton, botButton, panel, onTogglePanel }: CallHeaderProps) {
  // Marks the bot's button whether or not its panel is open, so a bot in the call can be noticed.
  const hasBot = useHasVoiceBot(room.id);
  const joined = useVoice((state) => state.joined);
  const reconnecting = useVoice((state) => state.reconnecting);

  // Reconnecting takes the place of the link quality, whose figures would describe a link that is
  // gone. Before joining, neither is shown, nor is the timer, but the count of participants and
  // the tools are there already.
  return (
    <div className={css.header}>
      <Icon of={Radio} size={20} className={classes(css.sign, joined && css.onAir)} />
      {/* The room's header, just above, shows the same to the eye. */}
      <h2 className="qel-unseen">{room.displayName}, Голосовой канал</h2>
      {joined && <Timer />}
      <p className={css.status}>
        <span>Участников в голосе: {callersIn(room.voiceParticipants).length}</span>
        {reconnecting ? (
          <span className={css.away}>Подключение...</span>
        ) : (
          joined && <LinkQuality formatFigures={formatFigures} />
        )}
      </p>
      <div className={css.tools}>
        <button
          type="button"
          className={css.toggle}
          title="Услышать собственный микрофон (тест до или во время звонка)"
          aria-pressed={micTest.isOn}
          data-qel-voice-mic-test-top="true"
          onClick={micTest.onToggle}
        >
          <Icon of={Mic} size={16} />
          {micTest.isOn ? 'Тест микрофона: ВКЛ' : 'Тест микрофона'}
        </button>
        <button
          ref={botButton}
          type="button"
          className={classes(css.toggle, hasBot && css.live)}
          title="Голосовой AI-собеседник в звонке"
          aria-label="AI-бот"
          aria-expanded={panel === 'bot'}
          data-qel-voice-bot-toggle="true"
          onClick={() => onTogglePanel('bot')}
        >
          <Icon of={Bot} size={16} />
          AI-бот
          {hasBot && <PulsingDot />}
        </button>
        <button
          ref={devicesButton}
          type="button"
          className={css.toggle}
          title="Выбор микрофона и устройства вывода звука (наушники/колонки)"
          aria-label="Устройства звука"
          aria-expanded={panel === 'devices'}
          onClick={() => onTogglePanel('devices')}
        >
          <Icon of={SlidersHorizontal} size={16} />
          Устройства звука
        </button>
      </div>
    </div>
  );
}

/**
 * A component of its own, so that the passing seconds redraw only this text and not the whole
 * header. It is mounted only while joined.
 */
function Timer() {
  const seconds = useSecondsSince(useVoice((state) => state.startedAt));
  return (
    <time className={css.timer} data-qel-call-timer="true">
      {formatCallDuration(seconds)}
    </time>
  );
}

/**
 * Given to `LinkQuality`, which calls it with the figures.
 */
function formatFigures({ bitrateKbps, rttMs, packetLossPct }: VoiceLinkStats): string {
  // A round trip that is null is left out, but 0 is a real figure and stays. Loss appears only
  // above 0. With 32, 80 and 0 the text is `Opus 32 кбит/с • 80 мс`.
  const figures = [
    `Opus ${bitrateKbps} кбит/с`,
    rttMs !== null && `${rttMs} мс`,
    packetLossPct > 0 && `потери ${packetLossPct}%`,
  ];
  // Drops the `false` entries, so no separator stands beside a figure that is left out.
  return figures.filter(Boolean).join(' • ');
}
