/*
 * Builds short sample slots, styles and blocks for the tests; styles go through the real resolver,
 * so invalid fields silently become defaults.
 */
import type { GalleryBlock } from '../blocks';
import { resolveProfileStyle } from '../profileStyle';

/** One letter for each slot, a dot for an empty one. */
export const slotsOf = (letters: string) => [...letters].map((letter) => (letter === '.' ? '' : letter));

export const styleOf = (fields: Record<string, unknown>) => resolveProfileStyle(fields);

export function blockOf(
  id: string,
  cut: '3x1' | '2x1' | '1x2' | '1x3',
  slotIndices: number[],
  placement: GalleryBlock['placement'] = 'below',
): GalleryBlock {
  // The digits on both sides of the x give the grid: '2x1' has 2 columns and 1 row.
  return { id, presetId: cut, cols: Number(cut[0]), rows: Number(cut[2]), slotIndices, placement };
}
