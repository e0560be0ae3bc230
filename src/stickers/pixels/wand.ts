/*
 * Lowers the alpha of pixels whose colour is close to a reference averaged around the click.
 * Colours are read from `source` and alpha is written to `pixels`, so both must have the same
 * dimensions, and earlier clicks don't shift the measurements. Either a flood from the click or a
 * pass over the whole picture does the erasing, and edge refinement follows.
 */
import { clamp } from '../../core/tools/clamp';
import { refineAndDecontaminateAlpha } from './edgeRefinement';
import { alphaAt, colorAt, Flood, Grid, lowerAlpha, meanColor, type Pixels, roundColor } from './grid';
import { colorDistance } from './palette';

export interface WandOptions {
  tolerance: number;
  /** Only the region connected to the clicked point, or else that colour everywhere. */
  contiguous: boolean;
}

/** Erases the colour at a point, measured on the untouched `source`. Returns how many pixels changed. */
export function magicWandEraseAtPoint(
  pixels: Pixels,
  source: Pixels,
  width: number,
  height: number,
  x: number,
  y: number,
  options: WandOptions,
): number {
  const grid = new Grid(width, height);
  // A click outside lands on the nearest edge: (-40, 99) in a 30 × 30 picture gives 29 * 30 + 0 =
  // 870.
  const clicked = clamp(Math.round(y), 0, height - 1) * width + clamp(Math.round(x), 0, width - 1);
  const block = [clicked];
  grid.around(clicked, (neighbour) => block.push(neighbour));
  const reference = roundColor(meanColor(source, block));
  const distanceAt = (index: number) => colorDistance(colorAt(source, index), reference);

  const tolerance = clamp(options.tolerance, 3, 95);
  // A tolerance of 30 gives near 33.6, far 46.2, soft about 46.4 and maxStep 14.4. At a distance
  // of 40, `fade` then keeps (40 - 33.6) / 12.6, about 51% of the alpha.
  const near = tolerance * 1.12;
  const far = near + Math.max(8, tolerance * 0.42);
  const soft = near * 1.38;
  const maxStep = Math.max(7, tolerance * 0.48);

  let changed = 0;
  function scaleAlpha(index: number, factor: number): void {
    if (lowerAlpha(pixels, index, clamp(factor, 0, 1) * alphaAt(pixels, index))) changed++;
  }
  const fade = (index: number, distance: number) => scaleAlpha(index, (distance - near) / (far - near));

  function eraseRegion(): void {
    const flood = new Flood(grid.area);
    flood.add(clicked);
    flood.run((index) => {
      const own = distanceAt(index);
      // Only the clicked pixel can fail here, because it is added unmeasured; neighbours are
      // checked before they are added.
      if (own > soft) return;
      scaleAlpha(index, ((own - near) / Math.max(1, soft - near)) * 0.35);
      grid.around(index, (neighbour) => {
        if (flood.hasVisited(neighbour)) return;
        const distance = distanceAt(neighbour);
        if (distance <= near || (distance <= soft && stepBetween(source, index, neighbour) <= maxStep)) {
          flood.add(neighbour);
        } else if (distance <= far) {
          // Fading multiplies the current alpha, so a rim pixel must not be faded again from its
          // next neighbour.
          flood.exclude(neighbour);
          fade(neighbour, distance);
        }
      });
    });
  }

  if (options.contiguous) eraseRegion();
  else for (let index = 0; index < grid.area; index++) fade(index, distanceAt(index));

  // A click that changes nothing must not refine the edge again. The count leaves out what
  // refinement alters.
  if (changed > 0) refineAndDecontaminateAlpha(pixels, width, height, [reference], 0.5);
  return changed;
}

function stepBetween(source: Pixels, one: number, other: number): number {
  return colorDistance(colorAt(source, one), colorAt(source, other));
}
