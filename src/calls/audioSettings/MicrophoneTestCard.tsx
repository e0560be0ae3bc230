/*
 * Draws the microphone test: a problem above the card, then a hint, the signal level and the
 * button that starts and ends it. It keeps no state, as everything comes in with the props. The
 * level comes as a store and not as a number, and only the part that shows it subscribes, so a new
 * level redraws the meter and leaves the button alone.
 */
import { Mic } from 'lucide-react';
import { useStore } from 'zustand';
import { Button } from '../../widgets/kit/Button';
import { Card } from '../../widgets/kit/Card';
import { classes } from '../../widgets/kit/classes';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { Icon } from '../../widgets/kit/Icon';
import type { ShownMicrophoneTest } from '../microphoneTest/useMicrophoneTest';
import { LevelMeter } from '../screens/LevelMeter';
import css from './AudioSettings.module.css';

export function MicrophoneTestCard({ isOn, problem, level, onToggle }: ShownMicrophoneTest) {
  return (
    <>
      {problem && <ErrorLine>{problem}</ErrorLine>}
      <Card>
        <div>
          <h3>Проверка микрофона</h3>
          <p>
            {isOn
              ? 'Говорите — вы слышите себя с активным шумодавом'
              : 'Услышать свой голос и проверить уровень сигнала до звонка'}
          </p>
        </div>
        <SignalLevel isOn={isOn} level={level} />
        <Button
          className={classes(isOn && css.onAir)}
          aria-pressed={isOn}
          data-qel-standalone-mic-test="true"
          onClick={onToggle}
        >
          <span className={classes(css.sign, isOn && css.pulse)}>
            <Icon of={Mic} size={20} />
          </span>
          {isOn ? 'Тест микрофона: ВКЛ' : 'Тест микрофона'}
        </Button>
      </Card>
    </>
  );
}

/** Changes with every frame, so it is drawn alone. */
function SignalLevel({ isOn, level }: Pick<ShownMicrophoneTest, 'isOn' | 'level'>) {
  // While the test is off, the number in the store is not shown: the text is a dash and the meter
  // gets `null`. A level left over from the last test can't be taken for a signal.
  const percent = useStore(level);
  return (
    <div>
      <p className={css.level}>
        Уровень сигнала <span>{isOn ? `${percent}%` : '—'}</span>
      </p>
      <div data-qel-mic-test-level="true">
        <LevelMeter level={isOn ? percent : null} />
      </div>
    </div>
  );
}
