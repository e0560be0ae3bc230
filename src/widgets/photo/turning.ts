import type { PhotoEditSnapshot, Point } from './snapshot';

export type Turn = 'left' | 'right';
export type Mirror = 'horizontal' | 'vertical';

/**
 * Turning and mirroring take everything along that was done to the picture:
 * whatever was painted over stays painted over, and the kept part stays the same part.
 */
export function turnPicture(snapshot: PhotoEditSnapshot, turn: Turn): PhotoEditSnapshot {
  const rotation = ((snapshot.rotation + (turn === 'right' ? 90 : 270)) % 360) as PhotoEditSnapshot['rotation'];
  const place =
    turn === 'right' ? ({ x, y }: Point) => ({ x: 1 - y, y: x }) : ({ x, y }: Point) => ({ x: y, y: 1 - x });
  return moveEdits({ ...snapshot, rotation }, place);
}

/** Mirrors what is on the screen. A picture that lies on its side has its own axes the other way round. */
export function mirrorPicture(snapshot: PhotoEditSnapshot, mirror: Mirror): PhotoEditSnapshot {
  const isOnItsSide = snapshot.rotation % 180 !== 0;
  const flip = (mirror === 'horizontal') !== isOnItsSide ? 'flipH' : 'flipV';
  const place =
    mirror === 'horizontal' ? ({ x, y }: Point) => ({ x: 1 - x, y }) : ({ x, y }: Point) => ({ x, y: 1 - y });
  return moveEdits({ ...snapshot, [flip]: !snapshot[flip] }, place);
}

function moveEdits(snapshot: PhotoEditSnapshot, place: (point: Point) => Point): PhotoEditSnapshot {
  const { x, y, w, h } = snapshot.crop;
  const [one, other] = [place({ x, y }), place({ x: x + w, y: y + h })];
  return {
    ...snapshot,
    crop: {
      x: Math.min(one.x, other.x),
      y: Math.min(one.y, other.y),
      w: Math.abs(one.x - other.x),
      h: Math.abs(one.y - other.y),
    },
    strokes: snapshot.strokes.map((stroke) => ({ ...stroke, points: stroke.points.map(place) })),
  };
}
