/*
 * Derives the sets of accepted ids from the preset tables, so a new row is accepted without a
 * change here. The reader checks a stored value against such a set and hands it back with the
 * narrow id type.
 */
import { CUSTOM_BG_BLUR_PRESETS, CUSTOM_BG_DIM_PRESETS, CUSTOM_BG_FIT_PRESETS } from '../presets/customBackground';
import {
  GALLERY_GAP_PRESETS,
  GALLERY_LAYOUT_PRESETS,
  GALLERY_PLACEMENT_PRESETS,
  GALLERY_TILE_SPAN_PRESETS,
} from '../presets/gallery';
import { PANORAMA_CUT_PRESETS } from '../presets/panoramaCuts';
import { AVATAR_POSITION_PRESETS } from '../presets/status';
import { GALLERY_TILE_BADGE_PRESETS } from '../presets/tileBadges';
import { GALLERY_TILE_BORDER_PRESETS } from '../presets/tileBorders';

/**
 * Row['id'] keeps the union of literal ids where the table has one; a plain string type here would
 * lose it for readId.
 */
const idsOf = <Row extends { id: string }>(table: readonly Row[]): ReadonlySet<Row['id']> =>
  new Set(table.map(({ id }) => id));

export const VALID_AVATAR_POSITIONS = idsOf(AVATAR_POSITION_PRESETS);
export const VALID_GALLERY_LAYOUTS = idsOf(GALLERY_LAYOUT_PRESETS);
export const VALID_GALLERY_PLACEMENTS = idsOf(GALLERY_PLACEMENT_PRESETS);
export const VALID_GALLERY_GAPS = idsOf(GALLERY_GAP_PRESETS);
export const VALID_GALLERY_TILE_BORDERS = idsOf(GALLERY_TILE_BORDER_PRESETS);
export const VALID_GALLERY_TILE_SPANS = idsOf(GALLERY_TILE_SPAN_PRESETS);
export const VALID_TILE_BADGE_IDS = idsOf(GALLERY_TILE_BADGE_PRESETS);
export const VALID_CUSTOM_BG_DIMS = idsOf(CUSTOM_BG_DIM_PRESETS);
export const VALID_CUSTOM_BG_BLURS = idsOf(CUSTOM_BG_BLUR_PRESETS);
export const VALID_CUSTOM_BG_FITS = idsOf(CUSTOM_BG_FIT_PRESETS);
/**
 * 'custom' is added by hand to the ids of the cuts, and the const assertion keeps it a literal in
 * the type.
 */
export const VALID_PANORAMA_BLOCK_PRESETS = idsOf([...PANORAMA_CUT_PRESETS, { id: 'custom' as const }]);

/**
 * A Set compares without conversion, so numbers, objects and null fail like any unknown text. The
 * undefined result lets the caller name its default with ??.
 */
export function readId<Id extends string>(valid: ReadonlySet<Id>, input: unknown): Id | undefined {
  return valid.has(input as Id) ? (input as Id) : undefined;
}
