import { renumberBlockSlots } from './blocks';
import type { ProfileStyle } from './profileStyle';
import { type ProfileMedia, padGallerySlots, swapArraySlot } from './slots';
import { padTileAspects, padTileBadges, padTileCaptions, padTileSpans } from './tileDecoration';

export const ALL_SLOTS: readonly number[] = padGallerySlots().map((_, slot) => slot);

/**
 * Slot i gets the span, badge, caption, aspect and place in a block that slot `sources[i]` had.
 * A slot without a source (-1, or beyond the list) gets the defaults.
 */
export function rearrangeTiles(style: ProfileStyle, sources: readonly number[]): ProfileStyle {
  const pick = (list: readonly string[]) => sources.map((source) => list[source]);
  return {
    ...style,
    galleryTileSpans: padTileSpans(pick(style.galleryTileSpans)),
    galleryTileBadges: padTileBadges(pick(style.galleryTileBadges)),
    galleryTileCaptions: padTileCaptions(pick(style.galleryTileCaptions)),
    galleryTileAspects: padTileAspects(pick(style.galleryTileAspects)),
    galleryBlocks: renumberBlockSlots(style.galleryBlocks, (slot) => sources.indexOf(slot)),
  };
}

/** The style's half of `moveOrSwapGallerySlot`. */
export function moveOrSwapProfileStyleSlots(style: ProfileStyle, a: number, b: number): ProfileStyle {
  return rearrangeTiles(style, swapArraySlot(ALL_SLOTS, a, b));
}

/** The style's half of closing the gaps between pictures. */
export function compactProfileStyleSlots(style: ProfileStyle, slotsBefore: ProfileMedia): ProfileStyle {
  const slots = padGallerySlots(slotsBefore);
  return rearrangeTiles(
    style,
    ALL_SLOTS.filter((slot) => slots[slot]),
  );
}

/** Resets the decoration of these slots and takes them out of their blocks. */
export function clearTiles(style: ProfileStyle, slots: readonly number[]): ProfileStyle {
  return rearrangeTiles(
    style,
    ALL_SLOTS.map((slot) => (slots.includes(slot) ? -1 : slot)),
  );
}
