import { detectImageFormatFromBlob, type ImageFormatInfo } from '../../widgets/photo/imageFormat';

export interface CanonicalImageFile {
  file: File;
  /** Null when the bytes are of no format that we know. */
  format: ImageFormatInfo | null;
  isGif: boolean;
  isAnimatedWebp: boolean;
}

/** A longer tail after the last dot belongs to the name, and so does all of a name that begins with its only dot. */
const EXTENSION = /(?!^)\.[^./\\]{0,10}$/;

/** The file under the type and the extension of what it really holds: a GIF saved as ".jpg" is a GIF. */
export async function ensureCanonicalImageFile(picked: File, baseName = 'media'): Promise<CanonicalImageFile> {
  const format = await detectImageFormatFromBlob(picked);
  if (!format) return { file: picked, format, isGif: isGifFile(picked), isAnimatedWebp: false };

  const name = buildCanonicalFileName(picked.name, format.ext, baseName);
  const isCanonical = name === picked.name && picked.type === format.mime;
  const file = isCanonical
    ? picked
    : new File([picked], name, { type: format.mime, lastModified: picked.lastModified });
  return { file, format, isGif: format.isGif, isAnimatedWebp: format.isAnimatedWebp };
}

export function buildCanonicalFileName(name: string, extension: ImageFormatInfo['ext'], baseName: string): string {
  const trimmed = name.trim();
  if (!trimmed) return baseName + extension;
  const accepted = extension === '.jpg' ? ['.jpg', '.jpeg'] : [extension];
  if (accepted.some((ending) => trimmed.toLowerCase().endsWith(ending))) return trimmed;
  return trimmed.replace(EXTENSION, '') + extension;
}

/** By type and name alone; `ensureCanonicalImageFile` judges by content. */
export function isGifFile({ type, name }: File): boolean {
  return type.toLowerCase() === 'image/gif' || /\.gif$/i.test(name);
}

/** By type and name alone, for the moment of a drop, when the content has not been read yet. */
export function isImageFileLike({ type, name }: File): boolean {
  return type.startsWith('image/') || /\.(png|jpe?g|gif|webp|avif|bmp)$/i.test(name);
}
