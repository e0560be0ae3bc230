/*
 * Tells a person whether the bot can hear them and, if so, shows the microphone's level, its
 * sensitivity and the state of the recording. The session's store decides the wording and the
 * button, while the level and the sensitivity come from stores of the hearing. Clicks and slider
 * moves go to those objects, and their stores bring the result back.
 */
import { Mic, SendHorizontal } from 'lucide-react';
import { useStore } from 'zustand';
import { LevelMeter } from '../../../calls/screens/LevelMeter';
import { Slider } from '../../../widgets/fields/Slider';
import { Button } from '../../../widgets/kit/Button';
import { classes } from '../../../widgets/kit/classes';
import { VAD_SENSITIVITY } from '../listener/sensitivity';
import type { BotHearing } from '../session/BotHearing';
import type { VoiceBotSession } from '../session/VoiceBotSession';
import css from './HearingBox.module.css';
import { PulsingDot } from './PulsingDot';

/** Above this level the microphone hears something. */
const SILENCE = 4;

interface HearingBoxProps {
  botSession: VoiceBotSession;
  joined: boolean;
  muted: boolean;
}

/** Whether and how the bot hears this person. */
export function HearingBox({ botSession, joined, muted }: HearingBoxProps) {
  // Both selectors give a boolean, so other changes in the session's store don't render the box
  // again.
  const isServerEngine = useStore(botSession.store, (now) => now.listeningEngine === 'server');
  const isRecording = useStore(botSession.store, (now) => now.isRecordingUtterance);

  // Being outside the call comes first: there the state of the microphone makes no difference yet.
  // Either way the meter isn't mounted and doesn't follow its store.
  if (!joined) return <p className={css.box}>Подключитесь к голосу, чтобы бот слышал вас</p>;
  if (muted) return <p className={css.box}>Ваш микрофон выключен — можно писать боту текстом ниже</p>;

  return (
    <div className={css.box}>
      <div className={css.line}>
        {isRecording ? (
          <p className={css.recording}>
            <PulsingDot />
            Слушаю вашу фразу...
          </p>
        ) : (
          <p>Говорите в микрофон ({isServerEngine ? 'авто-определение речи' : 'распознавание браузера'})</p>
        )}
        {isServerEngine && (
          <Button
            size="small"
            look={isRecording ? 'call' : 'primary'}
            icon={isRecording ? SendHorizontal : Mic}
            onClick={() => botSession.toggleManualRecord()}
          >
            {isRecording ? 'Отправить' : 'Сказать боту'}
          </Button>
        )}
      </div>
      <Meter hearing={botSession.hearing} isRecording={isRecording} />
      <Sensitivity hearing={botSession.hearing} />
    </div>
  );
}

/** A component of its own, because it renders nine times a second. */
function Meter({ hearing, isRecording }: { hearing: BotHearing; isRecording: boolean }) {
  const { micLevel, isSpeaking } = useStore(hearing.meter);
  // A recording counts as speech even while its level is low, so the label doesn't vanish in a
  // pause or when push-to-talk begins in silence. Otherwise the dot changes only above the limit:
  // 5 colours it, 4 doesn't.
  const isSpeech = isSpeaking || isRecording;
  return (
    <div className={classes(css.gauge, css.meter)}>
      <span>
        <i className={classes(css.dot, isSpeech ? css.speech : micLevel > SILENCE && css.sound)} />
        Индикатор микрофона
        {isSpeech && <b>Речь</b>}
      </span>
      <span>{micLevel}%</span>
      <LevelMeter level={micLevel} />
    </div>
  );
}

/**
 * Its bounds are the ones that a stored value is clamped to, so the slider's ends survive the next
 * load.
 */
function Sensitivity({ hearing }: { hearing: BotHearing }) {
  // Nothing is kept here: the figure and the slider both show the store's value, and a choice goes
  // to the hearing.
  const value = useStore(hearing.vadSensitivity);
  return (
    <div className={css.gauge}>
      <span>Чувствительность микрофона</span>
      <span>{value}%</span>
      <Slider
        label="Чувствительность микрофона"
        valueText={`${value}%`}
        min={VAD_SENSITIVITY.min}
        max={VAD_SENSITIVITY.max}
        value={value}
        onChange={(chosen) => hearing.setVadSensitivity(chosen)}
      />
    </div>
  );
}
