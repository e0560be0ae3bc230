import type { User } from '../../../protocol/records';
import { isImageFileLike } from '../crop/canonicalFile';
import { PROFILE_GALLERY_MAX } from '../presets/gallery';
import { type BlockPlacement, normalizeGalleryBlocks } from '../style/blocks';
import { clearTiles } from '../style/moveTiles';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import { type ProfileMedia, padGallerySlots, reconcileDraftSlots, trimGallerySlots } from '../style/slots';
import { buildAppendPanoramaPlan, inferCutPresetFromSliceMeta, type PanoramaRecommendations } from './appendPlan';

/** A call to the server. It may answer without a user; an error that it throws ends the workflow and reaches the caller. */
type Step<Input extends unknown[], Owner> = (...input: Input) => Promise<Owner | null | undefined>;

export interface PanoramaApplyMeta {
  presetId: string;
  cols: number;
  rows: number;
  totalAspectRatio: number;
  startSlot?: number | null;
}

/** A picture after the cut, and where it is to go. */
export interface CutPanorama extends PanoramaRecommendations {
  /** In tile order. */
  files: readonly File[];
  meta: PanoramaApplyMeta;
}

interface WorkflowRequest<Owner> {
  /** As last received from the server. */
  initialUser: Owner;
  draftSlots: ProfileMedia;
  draftStyle: ProfileStyle;
  /** A step failed after pictures had changed. This style belongs to them, and the next save can still store it. */
  keepStyle(style: ProfileStyle): void;
  saveProfile: Step<[{ profileStyle: ProfileStyle; profileMedia: string[] }], Owner>;
}

export interface AppendPanoramaRequest<Owner> extends WorkflowRequest<Owner>, Partial<PanoramaRecommendations> {
  /** In tile order. */
  files: readonly File[];
  meta?: PanoramaApplyMeta;
  /** Whether `draftSlots` holds an arrangement that may be unsaved. */
  customizing: boolean;
  syncSlots: Step<[slots: string[]], Owner>;
  uploadSlice: Step<[file: File, slot: number], Owner>;
}

export interface DeleteGalleryBlockRequest<Owner> extends WorkflowRequest<Owner> {
  blockId: string;
  deleteMediaKeepSlot: Step<[url: string], Owner>;
}

interface SavedGallery<Owner> {
  latestUser: Owner;
  workingSlots: string[];
  nextStyle: ProfileStyle;
}

export type GalleryBlockDeleteResult<Owner = User> = SavedGallery<Owner>;

export type PanoramaAppendResult<Owner = User> =
  | ({ ok: true; placement: BlockPlacement; blockCount: number } & SavedGallery<Owner>)
  | { ok: false; error: string; latestUser: Owner };

/** Stores the draft's arrangement, uploads the tiles one after another and saves the style with the new block. */
export async function executeAppendPanoramaWorkflow<Owner extends User>(
  request: AppendPanoramaRequest<Owner>,
): Promise<PanoramaAppendResult<Owner>> {
  const { initialUser, meta, recommendedLayout = 'grid-3', recommendedSpans = [] } = request;
  const files = request.files.filter((file) => isImageFileLike(file)).slice(0, PROFILE_GALLERY_MAX);
  if (files.length === 0) {
    return { ok: false, error: 'Не выбрано ни одного изображения для панорамы', latestUser: initialUser };
  }

  const storedSlots = padGallerySlots(initialUser.profileMedia);
  const slots = request.customizing ? reconcileDraftSlots(request.draftSlots, storedSlots) : [...storedSlots];
  const plan = buildAppendPanoramaPlan({
    workingSlots: slots,
    currentStyle: request.draftStyle,
    presetId: meta?.presetId ?? inferCutPresetFromSliceMeta(files.length, recommendedLayout, recommendedSpans),
    sliceCount: files.length,
    recommendedLayout,
    recommendedGap: request.recommendedGap ?? 'none',
    recommendedSpans,
    recommendedAspects: request.recommendedAspects ?? [],
    sourceAspectRatio: meta?.totalAspectRatio,
    startSlot: meta?.startSlot,
  });
  if (!plan.ok) return { ok: false, error: plan.error, latestUser: initialUser };

  let latestUser = initialUser;
  // The server never overwrites a filled slot, so it must know of unsaved moves first.
  if (slots.some((url, slot) => url !== storedSlots[slot])) {
    latestUser = (await request.syncSlots(trimGallerySlots(slots))) ?? latestUser;
  }
  for (const [tile, file] of files.entries()) {
    const slot = plan.targetIndices[tile] as number;
    const user = await request.uploadSlice(file, slot).catch((error) => {
      if (tile > 0) request.keepStyle(plan.nextStyle);
      throw error;
    });
    slots[slot] = user?.profileMedia[slot] ?? '';
    latestUser = user ?? latestUser;
  }

  const saved = await saveGallery(request, latestUser, slots, plan.nextStyle);
  return { ok: true, ...saved, placement: plan.placement, blockCount: plan.nextStyle.galleryBlocks.length };
}

/** Deletes the block's pictures one after another and saves the style without it. Null when there is no such block. */
export async function executeDeleteGalleryBlockWorkflow<Owner extends User>(
  request: DeleteGalleryBlockRequest<Owner>,
): Promise<GalleryBlockDeleteResult<Owner> | null> {
  const block = normalizeGalleryBlocks(request.draftStyle.galleryBlocks).find(({ id }) => id === request.blockId);
  if (!block) return null;

  const slots = padGallerySlots(request.draftSlots);
  let latestUser = request.initialUser;
  for (const slot of block.slotIndices) {
    const url = slots[slot];
    slots[slot] = '';
    if (url && latestUser.profileMedia.includes(url))
      latestUser = (await request.deleteMediaKeepSlot(url)) ?? latestUser;
  }
  return saveGallery(
    request,
    latestUser,
    slots,
    clearTiles(resolveProfileStyle(request.draftStyle), block.slotIndices),
  );
}

/** Without a user in the answer, what was sent counts: an earlier user still has the old style. */
async function saveGallery<Owner extends User>(
  { saveProfile, keepStyle }: WorkflowRequest<Owner>,
  latestUser: Owner,
  slots: string[],
  style: ProfileStyle,
): Promise<SavedGallery<Owner>> {
  const saved = await saveProfile({ profileStyle: style, profileMedia: trimGallerySlots(slots) }).catch((error) => {
    keepStyle(style);
    throw error;
  });
  if (!saved) return { latestUser, workingSlots: slots, nextStyle: style };

  const hasStyle = Object.keys(saved.profileStyle).length > 0;
  return {
    latestUser: saved,
    workingSlots: padGallerySlots(saved.profileMedia),
    nextStyle: hasStyle ? resolveProfileStyle(saved) : style,
  };
}
