import { Failure } from '../../core/failure';
import { detectImageFormatFromBlob } from '../../widgets/photo/imageFormat';

export const MAX_CHAT_BG_BYTES = 20 * 1024 * 1024;
export const ALLOWED_CHAT_BG_MIMES = ['image/jpeg', 'image/jpg', 'image/png', 'image/webp', 'image/gif'];
const ALLOWED_CHAT_BG_EXTS = ['.jpg', '.jpeg', '.png', '.webp', '.gif'];
const NOT_A_PICTURE = 'Допустимы только изображения JPEG, PNG, WebP или GIF';

/** What speaks against a chosen file before it is read; null when nothing does. */
export function validateChatBgFileMeta(file: File | null | undefined): string | null {
  if (!file) return 'Файл не выбран';
  if (file.size <= 0) return 'Выбран пустой файл';
  if (file.size > MAX_CHAT_BG_BYTES) return 'Файл слишком большой (максимум 20 МБ)';

  const mime = file.type.toLowerCase();
  const ext = file.name.match(/\.[^.]*$/)?.[0].toLowerCase();
  if (mime && !ALLOWED_CHAT_BG_MIMES.includes(mime)) return NOT_A_PICTURE;
  if (ext && !ALLOWED_CHAT_BG_EXTS.includes(ext)) return NOT_A_PICTURE;
  return null;
}

/** The picture under its real type. Its bytes are copied: the file may change or vanish while it hangs on the wall. */
export async function readPictureFile(file: File): Promise<{ blob: Blob; name: string }> {
  const format = await detectImageFormatFromBlob(file);
  if (!format) throw new Failure(NOT_A_PICTURE);
  const bytes = await file.arrayBuffer();
  return { blob: new Blob([bytes], { type: format.mime }), name: file.name || `chat-bg${format.ext}` };
}

/** The first bytes name a format, but say nothing about the rest of the file. */
export async function requireDecodable(picture: Blob): Promise<void> {
  try {
    (await createImageBitmap(picture)).close();
  } catch {
    throw new Failure('Не удалось открыть картинку: файл повреждён');
  }
}
