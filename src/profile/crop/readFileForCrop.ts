import { Failure } from '../../core/failure';
import { ensureCanonicalImageFile } from './canonicalFile';

/** "1:1" for the avatar, "16:9" for the banner. */
export type CropAspect = '1:1' | '16:9';

export interface PendingCropImage {
  /** The picture as a data URL. */
  src: string;
  /** Under the name and the type of what it really holds. */
  file: File;
  aspect: CropAspect;
  isGif: boolean;
  isAnimatedWebp: boolean;
}

/** Prepares a picked file for `AvatarCropModal`. Throws a `Failure` when the file can't be read. */
export async function readFileForCrop(picked: File, aspect: CropAspect): Promise<PendingCropImage> {
  try {
    const baseName = aspect === '16:9' ? 'banner' : 'avatar';
    const { file, isGif, isAnimatedWebp } = await ensureCanonicalImageFile(picked, baseName);
    return { src: await readDataUrl(file), file, aspect, isGif, isAnimatedWebp };
  } catch {
    throw new Failure('Не удалось прочитать файл');
  }
}

function readDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
