import { type GalleryLayoutId, PROFILE_GALLERY_MAX, PROFILE_GALLERY_MIN_TILES } from '../../presets/gallery';
import type { GalleryBlock } from '../../style/blocks';
import type { ProfileMedia } from '../../style/slots';

export interface DrawnBlock extends GalleryBlock {
  /** The block's slots that hold a picture, in tile order. */
  filledIndices: number[];
}

/** A large tile needs small ones beside it to get its height. */
const MIN_CELLS: Partial<Record<GalleryLayoutId, number>> = {
  featured: 3,
  triptych: 3,
  'masonry-tall': 3,
  bento: 4,
  'bento-right': 4,
  'showcase-center': 4,
  'checker-split': 4,
  'featured-bottom': 6,
};

export function getMinRowPartnerSlots(layout: GalleryLayoutId): number {
  return MIN_CELLS[layout] ?? 0;
}

export function findFilledSlots(slots: ProfileMedia): number[] {
  return slots.flatMap((url, slot) => (url ? [slot] : []));
}

/** The slots that the plain grid draws, filled or not. `slots` has no empty entries at its end. */
export function listCells(slots: ProfileMedia, layout: GalleryLayoutId, editable: boolean): number[] {
  const hasHole = slots.includes('');
  const firstSlots = (...counts: number[]) => {
    const length = Math.min(PROFILE_GALLERY_MAX, Math.max(getMinRowPartnerSlots(layout), ...counts));
    return Array.from({ length }, (_, slot) => slot);
  };

  // There is one free cell to add to: a hole, or else the one after the last tile.
  if (editable) return firstSlots(PROFILE_GALLERY_MIN_TILES, slots.length + (hasHole ? 0 : 1));
  return hasHole && layout !== 'strip' ? firstSlots(slots.length) : findFilledSlots(slots);
}

/** The blocks that hold a picture, row by row. */
export function arrangeBlockRows(blocks: readonly GalleryBlock[], slots: ProfileMedia): DrawnBlock[][] {
  const rows: DrawnBlock[][] = [];
  for (const block of blocks) {
    const filledIndices = block.slotIndices.filter((slot) => slots[slot]);
    if (filledIndices.length === 0) continue;
    if (rows.length === 0 || block.placement === 'below') rows.push([]);
    rows.at(-1)?.push({ ...block, filledIndices });
  }
  return rows;
}
