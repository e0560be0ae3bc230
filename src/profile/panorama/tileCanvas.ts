import { fitSide } from '../../widgets/photo/measures';
import type { TileRect } from './tileRects';

/** A canvas for that piece, never enlarged and at most `maxSide` long; null when the browser has none to give. */
export function createTileCanvas({ sx, sy, sw, sh }: TileRect, maxSide: number) {
  const { width, height } = fitSide({ width: sw, height: sh }, maxSide);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return null;
  context.imageSmoothingQuality = 'high';

  return {
    canvas,
    cutFrom(picture: CanvasImageSource): void {
      context.clearRect(0, 0, width, height);
      context.drawImage(picture, sx, sy, sw, sh, 0, 0, width, height);
    },
    readPixels: () => context.getImageData(0, 0, width, height).data,
  };
}
