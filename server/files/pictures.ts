import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyRequest } from 'fastify';
import { MAX_PHOTO_PIXELS, MAX_PICTURE_BYTES, MAX_SHOWN_PIXELS } from '../../protocol/limits';
import type { Server } from '../base/context';
import { badRequest, Refusal, tooLarge } from '../base/refusal';
import { addFile, newFileName, uploadFolder } from './files';
import { findPictureKind, PICTURE_START_BYTES } from './pictureKinds';
import { discard, type ReceivedFile, readFileStart, receiveForm } from './receiving';

export const tooManyPixels = () => tooLarge('Картинка слишком большая. Уменьшите её до 2048 × 2048 пикселей');

/**
 * Stores the pictures of a form as they are, and runs `use` in the transaction that records them, with their paths in
 * the order of the fields. Only the first one has to be there; others see it without a tap, so it may have fewer pixels.
 */
export async function receivePictures<Result>(
  server: Server,
  request: FastifyRequest,
  fields: string[],
  use: (urls: string[]) => Result,
): Promise<Result> {
  const tooLong = tooLarge('Картинка больше 20 МБ');
  const received = await receiveForm(server, request, fields, MAX_PICTURE_BYTES, tooLong);
  try {
    if (!received.has(fields[0] ?? '')) throw badRequest('Выберите картинку');
    const pictures: ({ name: string; mime: string } | undefined)[] = [];
    for (const [index, field] of fields.entries()) {
      const file = received.get(field);
      pictures.push(file && (await nameByKind(server, file, index === 0 ? MAX_SHOWN_PIXELS : MAX_PHOTO_PIXELS)));
    }
    const record = (picture: (typeof pictures)[number]) =>
      picture ? addFile(server, { ...picture, ownerId: request.caller.id, isOpen: 1 }) : '';
    return server.database.transaction(() => use(pictures.map(record)));
  } catch (error) {
    await discard(server, received);
    throw error;
  }
}

async function nameByKind({ settings }: Server, file: ReceivedFile, mostPixels: number) {
  const path = join(uploadFolder(settings), file.name);
  const kind = findPictureKind(await readFileStart(path, PICTURE_START_BYTES));
  if (!kind) throw new Refusal(415, 'Подходят только картинки JPEG, PNG, GIF, WebP, AVIF и BMP');
  if (kind.pixels > mostPixels) throw tooManyPixels();
  const name = newFileName('pic-', kind.ending);
  await rename(path, join(uploadFolder(settings), name));
  file.name = name;
  return { name, mime: kind.mime };
}
