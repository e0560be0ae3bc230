/*
 * Pins the rounding of tile edges, the order of tiles and the smallest picture, with each
 * rectangle written as `sx,sy,sw,sh`.
 */
import { expect, it } from 'vitest';
import { computeTileRects } from './tileRects';

// 1001 / 3 puts edges at 333.67 and 667.33, rounded to 334 and 667: widths 334, 333, 334.
it.each([
  [1001, 10, '3x1', 3, 1, '0,0,334,10 334,0,333,10 667,0,334,10'],
  [5, 5, '2x2', 2, 2, '0,0,3,3 3,0,2,3 0,3,3,2 3,3,2,2'],
  [1200, 800, 'steam-1plus3', 3, 2, '0,0,1200,480 0,480,400,320 400,480,400,320 800,480,400,320'],
  [1, 1, 'steam-1plus3', 3, 2, '0,0,1,1 0,0,1,1 0,0,1,1 0,0,1,1'],
])('%i × %i cut as %s', (width, height, id, cols, rows, expected) => {
  const rects = computeTileRects({ width, height }, { id, cols, rows });
  expect(rects.map(({ sx, sy, sw, sh }) => [sx, sy, sw, sh]).join(' ')).toBe(expected);
});
