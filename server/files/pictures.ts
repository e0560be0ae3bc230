import { open, rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyRequest } from 'fastify';
import { MAX_PHOTO_PIXELS, MAX_PICTURE_BYTES, MAX_SHOWN_PIXELS } from '../../protocol/limits';
import type { Server } from '../base/context';
import { badRequest, Refusal, tooLarge } from '../base/refusal';
import { countPixels } from './countPixels';
import { addFile, dropPicture, newFileName, uploadFolder } from './files';
import { discard, receiveForm } from './receiving';

export const tooManyPixels = () => tooLarge('Картинка слишком большая. Уменьшите её до 2048 × 2048 пикселей');

interface PictureKind {
  ending: string;
  mime: string;
  /** Texts at the file's start, by position. */
  marks: Record<number, string>;
}

/** Never SVG: it can hold scripts. */
const KINDS: PictureKind[] = [
  { ending: '.jpg', mime: 'image/jpeg', marks: { 0: '\xff\xd8\xff' } },
  { ending: '.png', mime: 'image/png', marks: { 0: '\x89PNG\r\n\x1a\n' } },
  { ending: '.gif', mime: 'image/gif', marks: { 0: 'GIF87a' } },
  { ending: '.gif', mime: 'image/gif', marks: { 0: 'GIF89a' } },
  { ending: '.webp', mime: 'image/webp', marks: { 0: 'RIFF', 8: 'WEBP' } },
  { ending: '.avif', mime: 'image/avif', marks: { 4: 'ftypavif' } },
  { ending: '.avif', mime: 'image/avif', marks: { 4: 'ftypavis' } },
  { ending: '.bmp', mime: 'image/bmp', marks: { 0: 'BM', 6: '\0\0\0\0' } },
];

/**
 * Stores the pictures of a form as they are, and runs `use` in a transaction, with their paths in the order of the
 * fields. Only the first one has to be there; others see it without a tap, so it may have fewer pixels. If `use` fails
 * they are deleted: no cleaning would find them later.
 */
export async function receivePictures<Result>(
  server: Server,
  request: FastifyRequest,
  fields: string[],
  use: (urls: string[]) => Result,
): Promise<Result> {
  const urls = await storePictures(server, request, fields);
  try {
    return server.database.transaction(() => use(urls));
  } catch (error) {
    for (const url of urls) dropPicture(server, url);
    throw error;
  }
}

async function storePictures(server: Server, request: FastifyRequest, fields: string[]): Promise<string[]> {
  const tooLong = tooLarge('Картинка больше 20 МБ');
  const received = await receiveForm(server, request, fields, MAX_PICTURE_BYTES, tooLong);
  try {
    if (!received.has(fields[0] ?? '')) throw badRequest('Выберите картинку');
    const folder = uploadFolder(server.settings);
    const kinds = new Map<string, PictureKind>();
    for (const [field, { name }] of received) {
      const mostPixels = field === fields[0] ? MAX_SHOWN_PIXELS : MAX_PHOTO_PIXELS;
      kinds.set(field, await kindOf(join(folder, name), mostPixels));
    }

    const urls = fields.map(() => '');
    for (const [field, { name }] of received) {
      const { ending, mime } = kinds.get(field) as PictureKind;
      const final = newFileName('pic-', ending);
      await rename(join(folder, name), join(folder, final));
      urls[fields.indexOf(field)] = addFile(server, { name: final, ownerId: request.caller.id, mime, isOpen: 1 });
    }
    return urls;
  } catch (error) {
    await discard(server, received);
    throw error;
  }
}

/** Judged by its bytes: names and declared types can say anything. */
export function findPictureKind(bytes: Buffer): PictureKind | undefined {
  const start = bytes.toString('latin1', 0, 16);
  return KINDS.find(({ marks }) => Object.entries(marks).every(([at, mark]) => start.startsWith(mark, Number(at))));
}

async function kindOf(path: string, mostPixels: number): Promise<PictureKind> {
  const file = await open(path);
  const read = async (at: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at);
    return buffer.subarray(0, bytesRead);
  };
  try {
    const kind = findPictureKind(await read(0, 16));
    if (!kind) throw new Refusal(415, 'Подходят только картинки JPEG, PNG, GIF, WebP, AVIF и BMP');
    if ((await countPixels(kind.ending, read)) > mostPixels) throw tooManyPixels();
    return kind;
  } finally {
    await file.close();
  }
}
