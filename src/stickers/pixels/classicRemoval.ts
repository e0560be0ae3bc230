/*
 * Removes a background by colour, changing the pixels in place. The colours along the border give
 * a palette, and a flood from the border clears whatever is close to it, fading the pixels that
 * are nearly so. Enclosed background and stray islands go next, and the edges are refined last,
 * when the outline is settled. The steps share the pixels and a set of limits that all derive from
 * one tolerance.
 */
import { clamp } from '../../core/tools/clamp';
import { refineAndDecontaminateAlpha } from './edgeRefinement';
import { alphaAt, colorAt, Flood, Grid, lowerAlpha, meanColor, type Pixels, SOLID_ALPHA, setAlpha } from './grid';
import { removeSmallForegroundIslands } from './islands';
import { colorDistance, estimateBorderBgPalette, luma, paletteDistanceAt } from './palette';

export const DEFAULT_TOLERANCE = 34;

/**
 * Smaller ones stay, such as a glint in an eye.
 */
const MIN_POCKET_PIXELS = 6;
/**
 * A larger enclosed area is taken for a part of the subject, such as a white shirt.
 */
const MAX_POCKET_SHARE = 0.08;
/** A pocket whose colours vary more than this is a detail of the subject. */
const MAX_POCKET_VARIATION = 18;

/** Colour distances, except `edge`, which is a value of the edge map. */
function limitsFor(tolerance: number) {
  // With the default tolerance of 34, `core` is 35.7, `soft` 52.8, `feather` 54.4, `neighbourStep`
  // 14.3 and `edge` 104.5. The lower limits keep a tolerance near 0 from removing only exact
  // matches.
  const core = Math.max(10, tolerance * 1.05);
  return {
    core,
    feather: core + Math.max(12, tolerance * 0.55),
    neighbourStep: Math.max(8, tolerance * 0.42),
    soft: core * 1.48,
    edge: clamp(130 - tolerance * 0.75, 38, 115),
    seed: core * 1.18,
    bottomSeed: core * 0.78,
    pocket: core * 0.82,
  };
}

interface Removal {
  pixels: Pixels;
  grid: Grid;
  limits: ReturnType<typeof limitsFor>;
  /** How far a pixel's colour is from the background's. */
  distanceAt(index: number): number;
}

/** Cuts a figure out of a fairly even background, without a model. */
export function removeBackgroundSmart(
  pixels: Pixels,
  width: number,
  height: number,
  tolerance = DEFAULT_TOLERANCE,
): void {
  const palette = estimateBorderBgPalette(pixels, width, height);
  const removal: Removal = {
    pixels,
    grid: new Grid(width, height),
    limits: limitsFor(tolerance),
    distanceAt: (index) => paletteDistanceAt(pixels, index, palette),
  };
  // The flood goes first: what it clears has alpha 0, so `removePockets` passes over it and finds
  // only what the border could not reach.
  floodFromBorder(removal);
  removePockets(removal);
  removeSmallForegroundIslands(pixels, width, height);
  refineAndDecontaminateAlpha(pixels, width, height, palette, 1);
}

/** The Sobel gradient of the brightness, 0 to 255; 0 on the outermost rows and columns. */
export function computeEdgeMagnitudeMap(pixels: Pixels, width: number, height: number): Uint8Array {
  const lumas = new Float64Array(width * height);
  for (let index = 0; index < lumas.length; index++) {
    const { r, g, b } = colorAt(pixels, index);
    lumas[index] = luma(r, g, b);
  }
  // Three pixels in a line, weighted 1, 2, 1. A `step` of 1 runs along a row, and one of `width`
  // down a column.
  const weightedLine = (middle: number, step: number) =>
    (lumas[middle - step] ?? 0) + 2 * (lumas[middle] ?? 0) + (lumas[middle + step] ?? 0);

  const edges = new Uint8Array(width * height);
  // The outermost pixels lack neighbours on one side. A picture less than 3 pixels wide or high
  // keeps a map of zeros.
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const index = y * width + x;
      const gx = weightedLine(index + 1, width) - weightedLine(index - 1, width);
      const gy = weightedLine(index + width, 1) - weightedLine(index - width, 1);
      edges[index] = Math.min(255, Math.round(Math.sqrt(gx * gx + gy * gy) * 0.32));
    }
  }
  return edges;
}

function floodFromBorder({ pixels, grid, limits, distanceAt }: Removal): void {
  const { width, height } = grid;
  const edges = computeEdgeMagnitudeMap(pixels, width, height);
  // Not the same as being visited by the flood: pixels that were only faded, or kept, are visited
  // too.
  const removed = new Uint8Array(grid.area);
  const flood = new Flood(grid.area);
  const enqueue = (index: number) => flood.add(index);

  function offerSeed(x: number, y: number): void {
    const index = y * width + x;
    // The middle half of the bottom row, where a subject often reaches the edge, as a portrait
    // does. A seed there must be closer to the background's colour.
    const isUnderSubject = y === height - 1 && x >= width * 0.25 && x <= width * 0.75;
    // What is already see-through counts as background, whatever its colour.
    if (alphaAt(pixels, index) < SOLID_ALPHA) removed[index] = 1;
    // A seed is only offered for examination. The flood decides by its own limits whether it is
    // cleared.
    if (removed[index] || distanceAt(index) <= (isUnderSubject ? limits.bottomSeed : limits.seed)) flood.add(index);
  }

  /** A shadow or a gradient: the colour drifts away from the background's in small steps, without an edge. */
  function continuesBackground(index: number): boolean {
    if ((edges[index] ?? 0) >= limits.edge) return false;
    const color = colorAt(pixels, index);
    // Stays infinite without a removed neighbour, and the answer is then no.
    let nearest = Infinity;
    grid.around(index, (neighbour) => {
      if (removed[neighbour]) nearest = Math.min(nearest, colorDistance(color, colorAt(pixels, neighbour)));
    });
    return nearest <= limits.neighbourStep;
  }

  for (let x = 0; x < width; x++) {
    offerSeed(x, 0);
    offerSeed(x, height - 1);
  }
  // The corners were offered by the loop above.
  for (let y = 1; y < height - 1; y++) {
    offerSeed(0, y);
    offerSeed(width - 1, y);
  }

  flood.run((index) => {
    const distance = distanceAt(index);
    // With the default limits, a distance of 30 is cleared at once, and one of 45 only if it
    // continues the background. Otherwise 45 keeps (45 - 35.7) / 18.7 of its alpha, about half,
    // and the flood does not spread from there. At 60 the pixel is left alone.
    if (distance <= limits.core || (distance <= limits.soft && continuesBackground(index))) {
      setAlpha(pixels, index, 0);
      // Marked before its neighbours have their turn, since `continuesBackground` compares them
      // with removed pixels only.
      removed[index] = 1;
      grid.around(index, enqueue);
    } else if (distance <= limits.feather) {
      lowerAlpha(pixels, index, ((distance - limits.core) / (limits.feather - limits.core)) * alphaAt(pixels, index));
    }
  });
}

/** Background that the subject encloses, such as the inside of a cup's handle. */
function removePockets({ pixels, grid, limits, distanceAt }: Removal): void {
  const maxPixels = Math.round(grid.area * MAX_POCKET_SHARE);
  // One flood serves all pockets. Its visited marks outlast each run, so a rejected pocket is not
  // grown again from its other pixels.
  const flood = new Flood(grid.area);
  const qualifies = (index: number) =>
    !flood.hasVisited(index) && alphaAt(pixels, index) >= 128 && distanceAt(index) <= limits.pocket;
  const grow = (index: number) => {
    if (qualifies(index)) flood.add(index);
  };

  for (let y = 2; y < grid.height - 2; y++) {
    for (let x = 2; x < grid.width - 2; x++) {
      if (!qualifies(y * grid.width + x)) continue;
      flood.add(y * grid.width + x);
      const pocket = flood.run((index) => grid.beside(index, grow));
      // The size is tested first, so `isUniform` never has to divide by an empty group's length.
      if (pocket.length < MIN_POCKET_PIXELS || pocket.length > maxPixels || !isUniform(pixels, pocket)) continue;
      for (const index of pocket) setAlpha(pixels, index, 0);
    }
  }
}

function isUniform(pixels: Pixels, group: Int32Array): boolean {
  const mean = meanColor(pixels, group);
  // The mean distance from the group's own mean colour: an even patch comes near 0, while texture
  // or shading raises it.
  const variation = group.reduce((sum, index) => sum + colorDistance(colorAt(pixels, index), mean), 0);
  return variation / group.length < MAX_POCKET_VARIATION;
}
