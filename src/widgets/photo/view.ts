import { clamp } from '../../core/tools/clamp';
import type { Size } from './crop';
import type { Point } from './snapshot';

const MAX_SCALE = 4;

/** How two fingers have enlarged and moved what they see. The photo itself doesn't change. */
export interface View extends Point {
  scale: number;
}

export const WHOLE_VIEW: View = { scale: 1, x: 0, y: 0 };

export type TwoFingers = readonly [Point, Point];

const middle = ([a, b]: TwoFingers): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const distance = ([a, b]: TwoFingers) => Math.max(1, Math.hypot(a.x - b.x, a.y - b.y));

/** What was between the fingers stays between them. Places are counted from the middle of the stage. */
export function pinchView(view: View, from: TwoFingers, to: TwoFingers, stage: Size): View {
  const scale = clamp((view.scale * distance(to)) / distance(from), 1, MAX_SCALE);
  const growth = scale / view.scale;
  const [start, end] = [middle(from), middle(to)];
  const keepInside = (shift: number, side: number) => {
    const most = ((scale - 1) * side) / 2;
    return clamp(shift, -most, most);
  };
  return {
    scale,
    x: keepInside(end.x - (start.x - view.x) * growth, stage.width),
    y: keepInside(end.y - (start.y - view.y) * growth, stage.height),
  };
}
