import { type BlockPlacement, type GalleryBlock, getPanoramaOrientation } from '../style/blocks';

/** The board on which a start slot is chosen is this many slots wide. */
const BOARD_COLUMNS = 3;

const isVertical = (cols: number, rows: number) => getPanoramaOrientation(cols, rows) === 'vertical';
const boardRow = (slot: number) => Math.floor(slot / BOARD_COLUMNS);

function measureLastRow(blocks: readonly GalleryBlock[]): { count: number; width: number } {
  const start = blocks.findLastIndex((block, index) => index === 0 || block.placement === 'below');
  const row = blocks.slice(start);
  return { count: row.length, width: row.reduce((sum, { cols }) => sum + Math.max(1, cols), 0) };
}

/** Only a vertical block leaves room beside itself. */
export function decideNextPanoramaPlacement(
  blocks: readonly GalleryBlock[],
  cols: number,
  rows: number,
): BlockPlacement {
  const last = blocks.at(-1);
  if (!last || !isVertical(last.cols, last.rows)) return 'below';

  const { count, width } = measureLastRow(blocks);
  const fits = isVertical(cols, rows) ? count < 3 && width + cols <= 4 : count < 2 && width + cols <= 3;
  return fits ? 'beside' : 'below';
}

/** Where a new block goes in the list, and how it stands to the block before it. */
export function placeNewBlock(
  blocks: readonly GalleryBlock[],
  cols: number,
  rows: number,
  startSlot?: number | null,
): { position: number; placement: BlockPlacement } {
  if (typeof startSlot !== 'number') {
    return { position: blocks.length, placement: decideNextPanoramaPlacement(blocks, cols, rows) };
  }

  const next = blocks.findIndex(({ slotIndices }) => Math.min(...slotIndices) > startSlot);
  const before = next === -1 ? blocks : blocks.slice(0, next);
  const placement = continuesBoardRow(before, cols, startSlot)
    ? 'beside'
    : decideNextPanoramaPlacement(before, cols, rows);
  return { position: before.length, placement };
}

/** A start slot to the right of the last block, in the same row of the board, asks for a place beside it. */
function continuesBoardRow(blocks: readonly GalleryBlock[], cols: number, startSlot: number): boolean {
  const last = blocks.at(-1);
  if (!last) return false;

  const lastSlot = Math.max(...last.slotIndices);
  const { count, width } = measureLastRow(blocks);
  return (
    startSlot > lastSlot && boardRow(startSlot) === boardRow(lastSlot) && count < 3 && width + cols <= BOARD_COLUMNS
  );
}
