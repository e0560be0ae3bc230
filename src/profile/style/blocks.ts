import { readList, readRecord, readText } from '../../../protocol/untrusted';
import { PROFILE_GALLERY_MAX } from '../presets/gallery';
import type { PanoramaCutId } from '../presets/panoramaCuts';
import { boundRatio, parseTileAspectRatioValue } from './aspects';
import { isSlot } from './slots';
import { readId, VALID_PANORAMA_BLOCK_PRESETS } from './validIds';

/** "below" starts a new row of blocks; "beside" joins the row of the block before. */
export type BlockPlacement = 'below' | 'beside';

/** The tiles of one panorama, drawn as one picture. */
export interface GalleryBlock {
  id: string;
  presetId: PanoramaCutId | 'custom';
  cols: number;
  rows: number;
  /** In tile order. A slot belongs to at most one block. */
  slotIndices: number[];
  placement: BlockPlacement;
  /** Width over height of the whole block. */
  aspectRatio?: number;
}

const MAX_ID_LENGTH = 32;
const MAX_COLUMNS = 3;

/** The share of the picture's height that the wide first tile of a 1+3 cut takes. */
const TOP_STRIP_HEIGHT = 0.6;

export function getPanoramaOrientation(cols: number, rows: number): 'vertical' | 'horizontal' {
  return rows > cols ? 'vertical' : 'horizontal';
}

export function normalizeGalleryBlocks(input: unknown): GalleryBlock[] {
  const blocks: GalleryBlock[] = [];
  const claimed = new Set<number>();

  for (const entry of readList(input).slice(0, PROFILE_GALLERY_MAX)) {
    const stored = (typeof entry === 'object' && readRecord(entry)) || {};
    const id = readText(stored.id).trim().slice(0, MAX_ID_LENGTH);
    const presetId = readId(VALID_PANORAMA_BLOCK_PRESETS, readText(stored.presetId).trim());
    if (!presetId || !/^[\w-]+$/.test(id)) continue;

    const slotIndices = [...new Set(readList(stored.slotIndices).filter(isSlot))].filter((slot) => !claimed.has(slot));
    if (slotIndices.length === 0) continue;
    for (const slot of slotIndices) claimed.add(slot);

    const aspectRatio = readBlockAspectRatio(stored.aspectRatio);
    blocks.push({
      id,
      presetId,
      cols: readTileCount(stored.cols, MAX_COLUMNS),
      rows: readTileCount(stored.rows, PROFILE_GALLERY_MAX),
      slotIndices,
      placement: blocks.length > 0 && stored.placement === 'beside' ? 'beside' : 'below',
      ...(aspectRatio && { aspectRatio }),
    });
  }
  return blocks;
}

export function readBlockAspectRatio(input: unknown): number | undefined {
  const ratio = boundRatio(input, 0.15, 12);
  return ratio && Math.round(ratio * 10_000) / 10_000;
}

/** Width over height at which the card draws the whole block. */
export function getGalleryBlockAspectRatio(block: GalleryBlock, tileAspects: readonly string[]): number {
  const shape = block.cols / Math.max(1, block.rows);
  const firstTile = parseTileAspectRatioValue(tileAspects[block.slotIndices[0] ?? -1]);
  const fromTile = firstTile && firstTile * (block.presetId === 'steam-1plus3' ? TOP_STRIP_HEIGHT : shape);
  const bound = (ratio: unknown) => boundRatio(ratio, 0.2, 8);
  return bound(block.aspectRatio) ?? bound(fromTile) ?? bound(shape) ?? 1;
}

/** Gives every slot of the blocks its new number. A slot without one (-1) leaves its block; an empty block goes. */
export function renumberBlockSlots(
  blocks: readonly GalleryBlock[],
  newNumber: (slot: number) => number,
): GalleryBlock[] {
  return normalizeGalleryBlocks(
    normalizeGalleryBlocks(blocks).map((block) => ({ ...block, slotIndices: block.slotIndices.map(newNumber) })),
  );
}

function readTileCount(input: unknown, max: number): number {
  return typeof input === 'number' && Number.isInteger(input) && input >= 1 && input <= max ? input : 1;
}
