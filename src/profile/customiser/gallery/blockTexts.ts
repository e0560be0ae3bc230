/*
 * Puts gallery blocks and slot indices into words for the panel; slots count from 0 in the data
 * and from 1 in the text.
 */
import { PANORAMA_CUT_PRESETS } from '../../presets/panoramaCuts';
import type { GalleryBlock } from '../../style/blocks';

export function nameBlock({ presetId, cols, rows }: GalleryBlock): string {
  return PANORAMA_CUT_PRESETS.find(({ id }) => id === presetId)?.name ?? `Блок ${cols}×${rows}`;
}

export function describeSlots(slots: readonly number[]): string {
  // Sorted as numbers, since the default sort compares text and would put 11 before 2.
  const numbers = slots.map((slot) => slot + 1).sort((a, b) => a - b);
  const [first, last] = [Math.min(...numbers), Math.max(...numbers)];
  if (first === last) return `Ячейка #${first}`;
  // A run without holes is as long as its span: [10, 8, 9] gives 9 to 11, and 11 - 9 + 1 is 3, so
  // the two ends are enough.
  return last - first + 1 === numbers.length ? `Ячейки #${first}–#${last}` : `Ячейки #${numbers.join(', #')}`;
}

export function describePlacement({ placement }: GalleryBlock, position: number): string {
  if (position === 0) return 'Первый блок';
  return placement === 'beside' ? 'Стоит рядом с предыдущим' : 'Расположен ниже предыдущего';
}
