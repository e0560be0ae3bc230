/*
 * Turns stored tile decoration of any shape into lists with one valid entry for each gallery slot.
 * A bad or missing entry gets the default of its kind and leaves its neighbours alone.
 */
import { readText } from '../../../protocol/untrusted';
import { PROFILE_TILE_CAPTION_MAX, type TileSpanId } from '../presets/gallery';
import type { TileBadgeId } from '../presets/tileBadges';
import { VALID_TILE_ASPECT_REGEX } from './aspects';
import { readPerSlot } from './slots';
import { readId, VALID_GALLERY_TILE_SPANS, VALID_TILE_BADGE_IDS } from './validIds';

const MAX_ASPECT_LENGTH = 24;
/**
 * Matches a high surrogate left at the end when the cut, which counts UTF-16 units, splits a pair.
 */
const HALF_OF_AN_EMOJI = /[\uD800-\uDBFF]$/;

export function padTileSpans(input?: unknown): TileSpanId[] {
  return readPerSlot(input, (span) => readId(VALID_GALLERY_TILE_SPANS, span) ?? 'auto');
}

export function padTileBadges(input?: unknown): TileBadgeId[] {
  return readPerSlot(input, (badge) => readId(VALID_TILE_BADGE_IDS, badge) ?? 'none');
}

/** Not trimmed: a caption passes here while it is being typed. */
export function padTileCaptions(input?: unknown): string[] {
  // The order matters: line breaks are replaced first, so "\r\n" counts as one character towards
  // the limit, and a split emoji can only be found after the cut.
  return readPerSlot(input, (caption) =>
    readText(caption)
      .replace(/\r\n?|\n/g, ' ')
      .slice(0, PROFILE_TILE_CAPTION_MAX)
      .replace(HALF_OF_AN_EMOJI, ''),
  );
}

export function padTileAspects(input?: unknown): string[] {
  return readPerSlot(input, (entry) => {
    const aspect = readText(entry).trim();
    return aspect.length <= MAX_ASPECT_LENGTH && VALID_TILE_ASPECT_REGEX.test(aspect) ? aspect : 'auto';
  });
}
