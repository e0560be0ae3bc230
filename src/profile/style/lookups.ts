/*
 * Turns a stored id into the preset row that is drawn for it. One generic helper closes over a
 * table and a fallback row, and each getter is that helper applied to one preset table. A getter
 * takes a missing id as well as an unknown one, so callers can read the fields of the result
 * without a check.
 */
import { PROFILE_BACKGROUNDS, type ProfileBackground } from '../presets/backgrounds';
import { BANNER_PRESETS, type BannerPreset } from '../presets/banners';
import {
  CUSTOM_BG_BLUR_PRESETS,
  CUSTOM_BG_DIM_PRESETS,
  CUSTOM_BG_FIT_PRESETS,
  type CustomBgBlurPreset,
  type CustomBgStylePreset,
} from '../presets/customBackground';
import { GALLERY_GAP_PRESETS, type GalleryGapPreset } from '../presets/gallery';
import type { Preset } from '../presets/preset';
import { STATUS_COLORS, STATUS_FONTS, type StatusColor, type StatusFont } from '../presets/status';
import { GALLERY_TILE_BADGE_PRESETS, type GalleryTileBadgePreset } from '../presets/tileBadges';
import { GALLERY_TILE_BORDER_PRESETS, type GalleryTileBorderPreset } from '../presets/tileBorders';

/** Screens take their styles from these rows, never from the record. An unknown id looks like the default. */
function lookup<Row extends Preset>(table: readonly Row[], fallback: Row) {
  // The rows are compared by their own id, so a text like 'constructor' finds nothing, where a
  // plain object used as a map would return an inherited member.
  return (id: string | undefined): Row => table.find((row) => row.id === id) ?? fallback;
}

export const getBgPreset = lookup<ProfileBackground>(PROFILE_BACKGROUNDS, PROFILE_BACKGROUNDS[0]);
export const getBannerPreset = lookup<BannerPreset>(BANNER_PRESETS, BANNER_PRESETS[0]);
export const getStatusFont = lookup<StatusFont>(STATUS_FONTS, STATUS_FONTS[0]);
/**
 * Fallbacks are picked by position. Reordering a table changes how unknown ids look, and this row
 * must stay the one whose id resolveProfileStyle uses as its default, 'cyan'.
 */
export const getStatusColor = lookup<StatusColor>(STATUS_COLORS, STATUS_COLORS[1]);
export const getGalleryGapPreset = lookup<GalleryGapPreset>(GALLERY_GAP_PRESETS, GALLERY_GAP_PRESETS[2]);
export const getGalleryTileBorderPreset = lookup<GalleryTileBorderPreset>(
  GALLERY_TILE_BORDER_PRESETS,
  GALLERY_TILE_BORDER_PRESETS[0],
);
export const getGalleryTileBadgePreset = lookup<GalleryTileBadgePreset>(
  GALLERY_TILE_BADGE_PRESETS,
  GALLERY_TILE_BADGE_PRESETS[0],
);
export const getCustomBgDimPreset = lookup<CustomBgStylePreset>(CUSTOM_BG_DIM_PRESETS, CUSTOM_BG_DIM_PRESETS[2]);
export const getCustomBgBlurPreset = lookup<CustomBgBlurPreset>(CUSTOM_BG_BLUR_PRESETS, CUSTOM_BG_BLUR_PRESETS[0]);
export const getCustomBgFitPreset = lookup<CustomBgStylePreset>(CUSTOM_BG_FIT_PRESETS, CUSTOM_BG_FIT_PRESETS[0]);
