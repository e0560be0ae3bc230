import { alphaAt, colorAt } from '../grid';

export type Rgba = readonly [number, number, number, number];

export const CLEAR: Rgba = [0, 0, 0, 0];
export const PAPER: Rgba = [255, 255, 255, 255];
export const RED: Rgba = [200, 30, 30, 255];
export const grey = (level: number, alpha = 255): Rgba => [level, level, level, alpha];

/** A square picture, painted pixel by pixel. */
export function paint(side: number, colorOf: (x: number, y: number) => Rgba) {
  const pixels = new Uint8ClampedArray(side * side * 4);
  for (let y = 0; y < side; y++) for (let x = 0; x < side; x++) pixels.set(colorOf(x, y), (y * side + x) * 4);
  return {
    pixels,
    alpha: (x: number, y: number) => alphaAt(pixels, y * side + x),
    color: (x: number, y: number) => colorAt(pixels, y * side + x),
  };
}

/** Whether a point lies in the square that runs from `first` to `last` on both axes. */
export const within = (x: number, y: number, first: number, last: number) =>
  Math.min(x, y) >= first && Math.max(x, y) <= last;
