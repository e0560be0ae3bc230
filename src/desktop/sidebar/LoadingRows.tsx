import { Bone } from '../../widgets/kit/Bone';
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
      <Bone width={54} height={54} round />
      <Bone width={`${first}%`} />
      <Bone width={`${second}%`} />
    </div>
  ));
}
