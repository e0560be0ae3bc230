import { readText } from '../../../protocol/untrusted';
import { clamp } from '../../core/tools/clamp';

export const VALID_TILE_ASPECT_REGEX = /^(auto|\d+(\.\d+)?(\s*\/\s*\d+(\.\d+)?)?)$/;

const isPositive = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0;

/** A positive ratio brought within bounds; anything else is none. */
export function boundRatio(input: unknown, min: number, max: number): number | undefined {
  return isPositive(input) ? clamp(input, min, max) : undefined;
}

/** Width over height from "1.5" or "3 / 2", unbounded. To draw a tile, use `getTileAspectRatio`. */
export function parseTileAspectRatioValue(input: unknown): number | undefined {
  const [width, height = 1] = readText(input).split('/').map(Number);
  return isPositive(width) && isPositive(height) ? width / height : undefined;
}

/** The shape to draw a tile in. The bounds admit every tile of a panorama, but no stranger's tile a mile high. */
export function getTileAspectRatio(input: unknown): number | undefined {
  return boundRatio(parseTileAspectRatioValue(input), 0.05, 36);
}
