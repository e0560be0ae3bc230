/*
 * Works out where a new panorama goes and what the profile style becomes, without saving or
 * uploading. Slots are chosen first, since a refusal ends the plan there; then the old decoration
 * of those slots is cleared, the tiles' own is written in, and the block is inserted among the
 * existing ones. The caller gets either the complete next style or a text that explains the
 * refusal. A separate helper guesses the cut of tiles that have no description.
 */
import { type GalleryGapId, type GalleryLayoutId, PROFILE_GALLERY_MAX } from '../presets/gallery';
import { PANORAMA_CUT_PRESETS, type PanoramaCutId } from '../presets/panoramaCuts';
import {
  type BlockPlacement,
  type GalleryBlock,
  getGalleryBlockAspectRatio,
  readBlockAspectRatio,
} from '../style/blocks';
import { clearTiles } from '../style/moveTiles';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import type { ProfileMedia } from '../style/slots';
import { inferExistingGalleryBlocks } from './blockEdits';
import { canFitPanoramaAtSlot, findEmptySlots, findTargetIndicesForSlices } from './freeSlots';
import { placeNewBlock } from './placement';

/** How the slicer wants its tiles shown. The lists are in tile order. */
export interface PanoramaRecommendations {
  recommendedLayout: GalleryLayoutId;
  recommendedGap: GalleryGapId;
  /**
   * May be shorter than the number of tiles, like the aspects; a tile without an entry leaves its
   * slot's value as it is.
   */
  recommendedSpans: readonly string[];
  recommendedAspects: readonly string[];
}

export interface PanoramaAppendRequest extends PanoramaRecommendations {
  workingSlots: ProfileMedia;
  currentStyle: ProfileStyle;
  /**
   * An unknown id isn't refused: the first preset is used instead.
   */
  presetId: string;
  /**
   * Decides how many slots are taken, while columns and rows come from the preset, so the two have
   * to agree.
   */
  sliceCount: number;
  /** Width over height of the whole picture. */
  sourceAspectRatio?: number;
  /** Chosen by the user; without it the slots are found automatically. */
  startSlot?: number | null;
}

type Refusal = { ok: false; error: string };

export type PanoramaAppendPlan =
  | { ok: true; targetIndices: number[]; placement: BlockPlacement; newBlock: GalleryBlock; nextStyle: ProfileStyle }
  | Refusal;

/** Which slots a new panorama takes, and the style with its block added. */
export function buildAppendPanoramaPlan(request: PanoramaAppendRequest): PanoramaAppendPlan {
  const cut = PANORAMA_CUT_PRESETS.find(({ id }) => id === request.presetId) ?? PANORAMA_CUT_PRESETS[0];
  const fit = chooseSlots(request, cut.name);
  if (!fit.ok) return fit;

  const { targetIndices } = fit;
  // Clearing comes before the new values are written. The other way round, it would wipe them.
  const style = clearTiles(resolveProfileStyle(request.currentStyle), targetIndices);
  // For a slot outside the panorama `indexOf` gives -1, which reads undefined and keeps the old
  // entry. With targets 1, 2, 3 and the spans ['3x1'], slot 1 gets '3x1', while 2 and 3 keep
  // theirs.
  const withNewTiles = (perSlot: readonly string[], perTile: readonly string[]) =>
    perSlot.map((entry, slot) => perTile[targetIndices.indexOf(slot)] ?? entry);
  const galleryTileSpans = withNewTiles(style.galleryTileSpans, request.recommendedSpans);
  const galleryTileAspects = withNewTiles(style.galleryTileAspects, request.recommendedAspects);

  // Uses the slots as they are before the new pictures arrive, so the new panorama can't be
  // mistaken for an existing block.
  const blocks = inferExistingGalleryBlocks(request.workingSlots, style);
  const { position, placement } = placeNewBlock(blocks, cut.cols, cut.rows, request.startSlot);
  const block = {
    id: createBlockId(),
    presetId: cut.id,
    cols: cut.cols,
    rows: cut.rows,
    slotIndices: targetIndices,
    placement,
  };
  // The ratio of the source picture comes first; the one worked out from the block and its tile
  // aspects is the fallback, and needs the new aspects already in place.
  const aspectRatio =
    readBlockAspectRatio(request.sourceAspectRatio) ??
    readBlockAspectRatio(getGalleryBlockAspectRatio(block, galleryTileAspects));
  const newBlock = { ...block, aspectRatio };

  const isFirstBlock = blocks.length === 0;
  // A later panorama keeps a gap of 'none' or 'tight' but replaces any other: 'airy' becomes the
  // recommended gap.
  const keepsGap = !isFirstBlock && (style.galleryGap === 'none' || style.galleryGap === 'tight');
  // `toSpliced` copies the list, and the new block's place in it is its place in the display
  // order.
  const nextStyle = resolveProfileStyle({
    ...style,
    galleryLayout: isFirstBlock ? request.recommendedLayout : style.galleryLayout,
    galleryGap: keepsGap ? style.galleryGap : request.recommendedGap,
    galleryTileSpans,
    galleryTileAspects,
    galleryBlocks: blocks.toSpliced(position, 0, newBlock),
  });
  return { ok: true, targetIndices, placement, newBlock, nextStyle };
}

/** The cut that tiles without a description most likely came from. */
export function inferCutPresetFromSliceMeta(
  count: number,
  layout: GalleryLayoutId,
  spans: readonly string[],
): PanoramaCutId {
  // Has to precede the layout checks, which would give four tiles in 'grid-2' the cut '2x3'.
  if (count === 4 && spans[0] === '3x1') return 'steam-1plus3';
  if (layout === 'grid-1') return count === 2 ? '1x2' : '1x3';
  if (layout === 'grid-2') return count === 2 ? '2x1' : '2x3';
  if (count === 6) return '3x2';
  return count === 9 ? '3x3' : '3x1';
}

function chooseSlots(
  { workingSlots, sliceCount, startSlot }: PanoramaAppendRequest,
  cutName: string,
): { ok: true; targetIndices: number[] } | Refusal {
  // Tests the type because slot 0 is a valid choice that a truthiness check would treat as none.
  if (typeof startSlot === 'number') {
    const fit = canFitPanoramaAtSlot(workingSlots, startSlot, sliceCount);
    return fit.ok ? fit : { ok: false, error: fit.error };
  }

  const targetIndices = findTargetIndicesForSlices(workingSlots, sliceCount);
  if (targetIndices) return { ok: true, targetIndices };

  // Counted for the message alone: with 25 of 27 slots filled, it says 3 are needed and 2 are
  // free.
  const free = findEmptySlots(workingSlots).length;
  const error = `Недостаточно свободных ячеек для «${cutName}» (нужно ${sliceCount}, свободно ${free} из ${PROFILE_GALLERY_MAX}). Удалите лишние фото или панораму.`;
  return { ok: false, error };
}

function createBlockId(): string {
  // The time in base 36 plus up to four random characters, so blocks made in the same millisecond
  // are still unlikely to share an id.
  return `pano-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 6)}`;
}
