import { type GalleryBlock, normalizeGalleryBlocks, renumberBlockSlots } from '../style/blocks';
import { ALL_SLOTS, clearTiles, rearrangeTiles } from '../style/moveTiles';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import { isSlot, type ProfileMedia, padGallerySlots } from '../style/slots';

/**
 * The blocks that really hold pictures, in display order and without their empty slots.
 * A slot left in its old block would be taken from the next panorama that is put there.
 */
export function inferExistingGalleryBlocks(slots: ProfileMedia, style: ProfileStyle): GalleryBlock[] {
  const padded = padGallerySlots(slots);
  return renumberBlockSlots(style.galleryBlocks, (slot) => (padded[slot] ? slot : -1));
}

/** The style after one picture was deleted. `compact`: the later pictures have moved up by one slot. */
export function applyGalleryTileDeletionStyle(style: ProfileStyle, slot: number, compact: boolean): ProfileStyle {
  const resolved = resolveProfileStyle(style);
  if (!isSlot(slot)) return resolved;
  return compact ? rearrangeTiles(resolved, ALL_SLOTS.toSpliced(slot, 1)) : clearTiles(resolved, [slot]);
}

export function reorderGalleryBlocks(blocks: readonly GalleryBlock[], from: number, to: number): GalleryBlock[] {
  const list = normalizeGalleryBlocks(blocks);
  const moved = list[from];
  if (!moved || !list[to]) return list;
  return normalizeGalleryBlocks(list.toSpliced(from, 1).toSpliced(to, 0, moved));
}

/** The first block stays "below". */
export function toggleGalleryBlockPlacement(blocks: readonly GalleryBlock[], blockId: string): GalleryBlock[] {
  return normalizeGalleryBlocks(
    normalizeGalleryBlocks(blocks).map((block) =>
      block.id === blockId ? { ...block, placement: block.placement === 'beside' ? 'below' : 'beside' } : block,
    ),
  );
}
