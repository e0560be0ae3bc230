import { clamp } from '../../core/tools/clamp';
import { alphaAt, colorAt, Flood, Grid, lowerAlpha, type Pixels, type Rgb, setColor } from './grid';
import { colorDistance, dominantColors, luma, WHITE } from './palette';

/** The widest halo that goes at full strength, in pixels. Anything wider is an outline that somebody drew. */
const MAX_HALO_WIDTH = 3;
/** Below this alpha a pixel is outside the figure. */
const OUTSIDE_ALPHA = 16;
/** Two colours closer than this can't be told apart in a blend. */
const MIN_CONTRAST = 40;
/** Above this coverage, what looks like background in a pixel is the figure's own texture. */
const FULL_COVERAGE = 0.92;
/** A rim darker than this is taken for a drawing's contour, unless the palette says that the background was dark. */
const MIN_HALO_LUMA = 90;
const DEEP = 255;

/** The figure's outermost layers of pixels. */
interface Rim {
  grid: Grid;
  width: number;
  /** From the outside in. */
  indices: Int32Array;
  /** For every pixel of the picture: 0 outside, 1 for the outermost layer and so on, `DEEP` behind the rim. */
  depthAt(index: number): number;
}

/** A pixel's colour, explained as the figure's colour laid over the background's. */
interface Blend {
  figure: Rgb;
  background: Rgb;
  /** The figure's share, 0 to 1. */
  coverage: number;
}

/**
 * Removes the halo around a cut-out and smooths its edge. A pixel on the edge is a blend of figure and background:
 * the background's share is taken out of its colour and becomes transparency.
 */
export function refineAndDecontaminateAlpha(
  pixels: Pixels,
  width: number,
  height: number,
  palette: readonly Rgb[] | null,
  strength: number,
): void {
  const grid = new Grid(width, height);
  const rim = findRim(pixels, grid, Math.max(1, Math.round(MAX_HALO_WIDTH * strength)));
  removeHalo(pixels, rim, palette ?? guessHaloColors(pixels, rim), strength);
  smoothHardEdge(pixels, grid, strength);
}

function findRim(pixels: Pixels, grid: Grid, width: number): Rim {
  const depths = new Uint8Array(grid.area);
  for (let index = 0; index < grid.area; index++) depths[index] = alphaAt(pixels, index) < OUTSIDE_ALPHA ? 0 : DEEP;
  const depthAt = (index: number) => depths[index] ?? 0;

  const flood = new Flood(grid.area);
  const addLayerBehind = (index: number) => {
    if (depthAt(index) >= width) return;
    grid.around(index, (neighbour) => {
      if (depthAt(neighbour) !== DEEP) return;
      depths[neighbour] = depthAt(index) + 1;
      flood.add(neighbour);
    });
  };
  for (let index = 0; index < grid.area; index++) if (depthAt(index) === 0) addLayerBehind(index);
  return { grid, width, indices: flood.run(addLayerBehind), depthAt };
}

/** White, the usual one, and the colours in which the outermost layer differs from everything behind the rim. */
function guessHaloColors(pixels: Pixels, { grid, width, indices, depthAt }: Rim): Rgb[] {
  const standsOut = (index: number) => {
    const color = colorAt(pixels, index);
    let nearest = Infinity;
    const compare = (other: number) => {
      if (depthAt(other) === DEEP) nearest = Math.min(nearest, colorDistance(color, colorAt(pixels, other)));
    };
    grid.around(index, compare, width);
    return nearest >= MIN_CONTRAST && nearest < Infinity;
  };
  const samples = [...indices].filter((index) => depthAt(index) === 1 && standsOut(index));
  return [WHITE, ...dominantColors(pixels, samples).filter(({ r, g, b }) => luma(r, g, b) >= MIN_HALO_LUMA)];
}

function removeHalo(pixels: Pixels, rim: Rim, backgrounds: readonly Rgb[], strength: number): void {
  const { grid, depthAt } = rim;
  const coverages = new Float32Array(grid.area);
  // A cleaned pixel must not serve as a sample for the next, or one colour would creep along the whole edge.
  const original = pixels.slice();

  // From the outside in, because each layer depends on the one in front of it.
  for (const index of rim.indices) {
    // No pixel gets more transparent than those in front of it, or a wide white outline would come loose.
    let inFront = 1;
    grid.around(index, (neighbour) => {
      if (depthAt(neighbour) < depthAt(index)) inFront = Math.min(inFront, coverages[neighbour] ?? 0);
    });
    const blend = inFront < FULL_COVERAGE ? findBlend(original, rim, index, backgrounds) : null;
    const coverage = blend ? Math.max(blend.coverage, inFront) : 1;
    coverages[index] = coverage;
    if (!blend) continue;

    const color = colorAt(pixels, index);
    const cleaned = (channel: keyof Rgb) =>
      color[channel] + strength * (1 - coverage) * (blend.figure[channel] - blend.background[channel]);
    setColor(pixels, index, { r: cleaned('r'), g: cleaned('g'), b: cleaned('b') });
    const alpha = alphaAt(pixels, index);
    lowerAlpha(pixels, index, alpha + strength * (255 * coverage - alpha));
  }
}

/** Tries the nearby pixels that lie no further out, and takes the purest figure colour that explains this one. */
function findBlend(pixels: Pixels, rim: Rim, index: number, backgrounds: readonly Rgb[]): Blend | null {
  const color = colorAt(pixels, index);
  let best: Blend | null = null;
  const tryFigure = (other: number) => {
    if (rim.depthAt(other) < rim.depthAt(index)) return;
    const figure = colorAt(pixels, other);
    for (const background of backgrounds) {
      const coverage = coverageOf(color, figure, background);
      if (coverage < (best?.coverage ?? FULL_COVERAGE)) best = { figure, background, coverage };
    }
  };
  rim.grid.around(index, tryFigure, rim.width);
  return best;
}

/** Where the colour lies on the way from the background (0) to the figure (1); 1 if it is no blend of the two. */
function coverageOf(color: Rgb, figure: Rgb, background: Rgb): number {
  const axis = difference(figure, background);
  const contrast = Math.sqrt(dot(axis, axis));
  if (contrast < MIN_CONTRAST) return 1;

  const offset = difference(color, background);
  const coverage = clamp(dot(offset, axis) / (contrast * contrast), 0, 1);
  const error = difference(offset, { r: axis.r * coverage, g: axis.g * coverage, b: axis.b * coverage });
  // Compression shifts colours along an edge, and the more so the stronger the edge is.
  return Math.sqrt(dot(error, error)) <= 16 + contrast * 0.12 ? coverage : 1;
}

const difference = (one: Rgb, other: Rgb): Rgb => ({ r: one.r - other.r, g: one.g - other.g, b: one.b - other.b });
const dot = (one: Rgb, other: Rgb) => one.r * other.r + one.g * other.g + one.b * other.b;

/** Touches only steps from opaque to fully transparent, so that repeated calls don't wear the figure down. */
function smoothHardEdge(pixels: Pixels, grid: Grid, strength: number): void {
  for (let index = 0; index < grid.area; index++) {
    if (alphaAt(pixels, index) < 255) continue;
    let emptySides = 0;
    grid.beside(index, (neighbour) => {
      if (alphaAt(pixels, neighbour) === 0) emptySides++;
    });
    if (emptySides > 0) lowerAlpha(pixels, index, 255 * (1 - strength * 0.18 * emptySides));
  }
}
