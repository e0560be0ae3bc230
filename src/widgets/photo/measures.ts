import type { Size } from './crop';
import type { PhotoEditSnapshot, Stroke } from './snapshot';

/** The longer side of the picture that is sent, and of the one on the screen while editing. */
export const EXPORT_SIDE = 2048;
export const PREVIEW_SIDE = 960;

const MIN_STROKE = 4;
const MIN_BLOCK = 8;
/** The mosaic hides a little more than the finger touched. */
const MOSAIC_WIDTH = 1.45;

export function turnedSize({ width, height }: Size, rotation: PhotoEditSnapshot['rotation']): Size {
  return rotation % 180 === 0 ? { width, height } : { width: height, height: width };
}

/** Large pictures shrink to the side, small ones stay. */
export function fitSide({ width, height }: Size, side: number): Size {
  const scale = Math.min(1, side / Math.max(width, height, 1));
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

const shorterSide = ({ width, height }: Size) => Math.min(width, height);

/**
 * Strokes and mosaic are measured on the uncropped picture as it would be sent and only then brought to the size at hand:
 * the least widths below are pixels, and the small picture on the screen has to show what arrives.
 */
export function strokeWidth({ tool, size }: Stroke, canvas: Size, sent: Size): number {
  const onSent = Math.max(MIN_STROKE, size * shorterSide(sent));
  return onSent * (shorterSide(canvas) / shorterSide(sent)) * (tool === 'mosaic' ? MOSAIC_WIDTH : 1);
}

/** Columns and rows of the mosaic. */
export function mosaicCells(sent: Size): Size {
  const block = Math.max(MIN_BLOCK, Math.round(shorterSide(sent) / 32));
  return { width: Math.max(2, Math.round(sent.width / block)), height: Math.max(2, Math.round(sent.height / block)) };
}
