import type { Size } from '../../widgets/photo/crop';

/** A piece of the source picture, in its pixels. */
export interface TileRect {
  sx: number;
  sy: number;
  sw: number;
  sh: number;
}

export interface CutShape {
  id: string;
  cols: number;
  rows: number;
}

/** The one cut that is no even grid: a strip over the full width, and a row of tiles below it. */
const STRIP_CUT_ID = 'steam-1plus3';
const STRIP_HEIGHT_SHARE = 0.6;

/** Row by row. Neighbours share their edges exactly, so the tiles cover the picture without a seam. */
export function computeTileRects({ width, height }: Size, { id, cols, rows }: CutShape): TileRect[] {
  const row = (top: number, bottom: number, count: number) =>
    Array.from({ length: count }, (_, column) => {
      const [sx, sw] = extent((column * width) / count, ((column + 1) * width) / count, width);
      const [sy, sh] = extent(top, bottom, height);
      return { sx, sy, sw, sh };
    });

  if (id === STRIP_CUT_ID) {
    const edge = STRIP_HEIGHT_SHARE * height;
    return [...row(0, edge, 1), ...row(edge, height, cols)];
  }
  return Array.from({ length: rows }, (_, index) =>
    row((index * height) / rows, ((index + 1) * height) / rows, cols),
  ).flat();
}

/** Start and length in whole pixels. Of a picture with fewer pixels than tiles, each tile still gets one. */
function extent(from: number, to: number, limit: number): [number, number] {
  const start = Math.min(Math.round(from), limit - 1);
  return [start, Math.max(1, Math.round(to) - start)];
}
