import { getStickerKind } from '../../core/session/stickerMessage';
import { detectImageFormatFromBlob } from '../../widgets/photo/imageFormat';

/** A colour profile can stand in front of a WebP's animation chunk. */
const WEBP_HEADER_BYTES = 65_536;

/** Whether drawing the file on a canvas would lose its motion. A picture's bytes count for more than its name. */
export async function isAnimatedStickerFile(file: File): Promise<boolean> {
  const format = await detectImageFormatFromBlob(file);
  if (format) return format.isGif || (await isAnimatedWebpFile(file));
  return getStickerKind(file.type, file.name) !== 'image' || file.type === 'image/gif' || /\.gif$/i.test(file.name);
}

export async function isAnimatedWebpFile(file: Blob): Promise<boolean> {
  const format = await detectImageFormatFromBlob(file);
  if (format?.mime !== 'image/webp') return false;
  if (format.isAnimatedWebp) return true;
  try {
    return new TextDecoder('latin1').decode(await file.slice(12, WEBP_HEADER_BYTES).arrayBuffer()).includes('ANIM');
  } catch {
    return false;
  }
}
