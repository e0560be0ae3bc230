import { readRecord } from '../../../protocol/untrusted';
import type { CustomBgBlurId, CustomBgDimId, CustomBgFitId } from '../presets/customBackground';
import type { GalleryGapId, GalleryLayoutId, GalleryPlacementId, TileSpanId } from '../presets/gallery';
import type { AvatarPositionId } from '../presets/status';
import type { TileBadgeId } from '../presets/tileBadges';
import type { TileBorderId } from '../presets/tileBorders';
import { type GalleryBlock, normalizeGalleryBlocks } from './blocks';
import { padTileAspects, padTileBadges, padTileCaptions, padTileSpans } from './tileDecoration';
import {
  readId,
  VALID_AVATAR_POSITIONS,
  VALID_CUSTOM_BG_BLURS,
  VALID_CUSTOM_BG_DIMS,
  VALID_CUSTOM_BG_FITS,
  VALID_GALLERY_GAPS,
  VALID_GALLERY_LAYOUTS,
  VALID_GALLERY_PLACEMENTS,
  VALID_GALLERY_TILE_BORDERS,
} from './validIds';

/** A complete, valid decoration. The four tile lists hold one entry for each gallery slot. */
export type ProfileStyle = Readonly<{
  bgId: string;
  bannerPresetId: string;
  frameId: string;
  avatarPosition: AvatarPositionId;
  statusFontId: string;
  statusColorId: string;
  galleryLayout: GalleryLayoutId;
  galleryPlacement: GalleryPlacementId;
  galleryGap: GalleryGapId;
  galleryTileBorder: TileBorderId;
  galleryTileSpans: readonly TileSpanId[];
  galleryTileBadges: readonly TileBadgeId[];
  galleryTileCaptions: readonly string[];
  galleryTileAspects: readonly string[];
  galleryBlocks: readonly GalleryBlock[];
  customBgDim: CustomBgDimId;
  customBgBlur: CustomBgBlurId;
  customBgFit: CustomBgFitId;
}>;

/**
 * An id that may be missing in our tables: a look chosen in a newer client must survive a save in this one.
 * Only its shape is checked here; the lookups draw an unknown id as the default.
 */
function readOpenId(input: unknown): string | undefined {
  return typeof input === 'string' && /^[\w-]{1,64}$/.test(input) ? input : undefined;
}

/** The style of a user, or a style itself, however malformed. The order of the fields is fixed: styles are compared as text. */
export function resolveProfileStyle(userOrStyle?: unknown): ProfileStyle {
  const record = readRecord(userOrStyle) ?? {};
  const stored = 'profileStyle' in record ? (readRecord(record.profileStyle) ?? {}) : record;
  return {
    bgId: readOpenId(stored.bgId) ?? 'solid-qel',
    bannerPresetId: readOpenId(stored.bannerPresetId) ?? 'banner-mist',
    frameId: readOpenId(stored.frameId) ?? 'none',
    avatarPosition: readId(VALID_AVATAR_POSITIONS, stored.avatarPosition) ?? 'left',
    statusFontId: readOpenId(stored.statusFontId) ?? 'sans',
    statusColorId: readOpenId(stored.statusColorId) ?? 'cyan',
    galleryLayout: readId(VALID_GALLERY_LAYOUTS, stored.galleryLayout) ?? 'grid-3',
    galleryPlacement: readId(VALID_GALLERY_PLACEMENTS, stored.galleryPlacement) ?? 'middle',
    galleryGap: readId(VALID_GALLERY_GAPS, stored.galleryGap) ?? 'normal',
    galleryTileBorder: readId(VALID_GALLERY_TILE_BORDERS, stored.galleryTileBorder) ?? 'rounded',
    galleryTileSpans: padTileSpans(stored.galleryTileSpans),
    galleryTileBadges: padTileBadges(stored.galleryTileBadges),
    galleryTileCaptions: padTileCaptions(stored.galleryTileCaptions),
    galleryTileAspects: padTileAspects(stored.galleryTileAspects),
    galleryBlocks: normalizeGalleryBlocks(stored.galleryBlocks),
    customBgDim: readId(VALID_CUSTOM_BG_DIMS, stored.customBgDim) ?? 'medium',
    customBgBlur: readId(VALID_CUSTOM_BG_BLURS, stored.customBgBlur) ?? 'none',
    customBgFit: readId(VALID_CUSTOM_BG_FITS, stored.customBgFit) ?? 'cover',
  };
}

export const DEFAULT_PROFILE_STYLE = resolveProfileStyle();
