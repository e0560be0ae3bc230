import { Failure } from '../failure';

/** Phones offer files that can't be read after all, or only in part. */
export async function readFilePart(file: Blob, start: number, end: number): Promise<ArrayBuffer> {
  const bytes = await file
    .slice(start, end)
    .arrayBuffer()
    .catch(() => null);
  if (bytes?.byteLength !== end - start) {
    throw new Failure('Файл недоступен для чтения (попробуйте выбрать видео из памяти устройства)');
  }
  return bytes;
}
