/*
 * Shows the elapsed time against one minute: 30 seconds fill half the bar, 50 turn on the warning,
 * and 75 still give 100%.
 */
import { formatMediaSec } from '../../format/times';
import { readTimeScale } from './noteLength';
import css from './TimeScale.module.css';

export function TimeScale({ elapsed }: { elapsed: number }) {
  const { part, warns } = readTimeScale(elapsed);
  return (
    <div>
      <p className={css.time}>
        {formatMediaSec(elapsed)} <small>/ 1:00</small>
      </p>
      <div className={css.scale}>
        <i className={warns ? css.warns : undefined} style={{ width: `${part * 100}%` }} />
      </div>
    </div>
  );
}
