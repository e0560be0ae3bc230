import { Skeleton } from '../../widgets/kit/Skeleton';
import css from './LoadingRows.module.css';

/** Widths of the two lines, in percent. */
const LINES = [
  [48, 82],
  [62, 70],
  [40, 90],
  [54, 58],
  [68, 76],
] as const;

export function LoadingRows() {
  return LINES.map(([first, second]) => (
    <div key={first} className={css.row}>
      <Skeleton width={54} height={54} round />
      <Skeleton width={`${first}%`} />
      <Skeleton width={`${second}%`} />
    </div>
  ));
}
