import { Failure } from '../../core/failure';
import { findTrimBounds, isAlreadyCutOut, showsFigure } from '../pixels/transparency';
import { isAnimatedStickerFile } from './animatedFiles';
import { type AutoCutOptions, runAutoBackgroundRemoval } from './autoCut';
import { canvasOf, canvasToStickerFile, trimTransparentMargins } from './canvas';
import { loadStickerPixels, runPixelJob } from './pixelWorker';

export interface StickerProcessOptions extends Pick<AutoCutOptions, 'tolerance' | 'onStatus'> {
  removeBg: boolean;
}

export interface ProcessedSticker {
  file: File;
  hasTransparency: boolean;
}

/** What to upload for a picked file. An animated one stays as it is, byte for byte. */
export async function processStickerImage(file: File, options: StickerProcessOptions): Promise<ProcessedSticker> {
  if (await isAnimatedStickerFile(file)) return { file, hasTransparency: true };

  const source = await loadStickerPixels(file);
  const wasCutOut = isAlreadyCutOut(source.data);
  if (!options.removeBg) return exportSticker(source, wasCutOut);
  if (wasCutOut) return exportSticker(await runPixelJob({ kind: 'refineEdge', picture: source, strength: 0.4 }), true);

  const { picture } = await runAutoBackgroundRemoval(source, options);
  // In a picture of one tone everything is background, and an invisible sticker is of no use.
  return showsFigure(picture) ? exportSticker(picture, true) : exportSticker(source, false);
}

/** Trimmed and encoded. */
export async function exportSticker(picture: ImageData, hasTransparency: boolean): Promise<ProcessedSticker> {
  if (!findTrimBounds(picture.data, picture.width, picture.height)) {
    throw new Failure('Картинка полностью прозрачная: такого стикера никто не увидит');
  }
  return { file: await canvasToStickerFile(trimTransparentMargins(canvasOf(picture))), hasTransparency };
}
