import type { Preset } from '../preset';

export interface ProfileBackground extends Preset {
  category: 'solid' | 'gradient' | 'pattern';
  style: { background: string };
  /** The same idea, louder and denser, so that it reads at the size of a sample. */
  swatchStyle: { background: string };
  borderColor: string;
  /** The colour under all layers, from which the card mixes its own surfaces. */
  baseColor: string;
}

export type TileSize = readonly [width: number, height: number];

export function svgDataUrl(svg: string): string {
  return `url("data:image/svg+xml,${encodeURIComponent(svg.replace(/\s+/g, ' ').trim())}")`;
}

/** One layer that repeats `image`. */
export function tiled(image: string, [width, height]: TileSize, offset = 0): string {
  return `${image} ${offset}px ${offset}px / ${width}px ${height}px`;
}

export function makeSolidBg(id: string, name: string, color: string, borderColor: string): ProfileBackground {
  const style = { background: color };
  return { id, name, category: 'solid', style, swatchStyle: style, borderColor, baseColor: color };
}

/** Layers are listed from the top down. */
export function makeGradientBg(
  id: string,
  name: string,
  layers: readonly string[],
  swatchStops: string,
  borderColor: string,
  baseColor: string,
): ProfileBackground {
  return {
    id,
    name,
    category: 'gradient',
    style: { background: [...layers, baseColor].join(', ') },
    swatchStyle: { background: `linear-gradient(135deg, ${swatchStops})` },
    borderColor,
    baseColor,
  };
}

/** A pattern of any layers, listed from the top down. */
export function makeLayeredBg(
  id: string,
  name: string,
  baseColor: string,
  layers: readonly string[],
  swatchLayers: readonly string[],
  borderColor: string,
): ProfileBackground {
  return {
    id,
    name,
    category: 'pattern',
    style: { background: [...layers, baseColor].join(', ') },
    swatchStyle: { background: [...swatchLayers, baseColor].join(', ') },
    borderColor,
    baseColor,
  };
}

/** A pattern of one drawn tile. The sample paints it twice, since thin strokes fade at half the size. */
export function makePatternBg(
  id: string,
  name: string,
  pattern: string,
  size: TileSize,
  baseColor: string,
  gradient: string,
  swatchSize: TileSize,
  swatchStops: string,
  borderColor: string,
): ProfileBackground {
  const small = tiled(pattern, swatchSize);
  const swatchLayers = [small, small, `linear-gradient(135deg, ${swatchStops})`];
  return makeLayeredBg(id, name, baseColor, [tiled(pattern, size), gradient], swatchLayers, borderColor);
}
