/*
 * Adds stickers to packs and removes them, keeping each database row together with its picture
 * file. The route for adding receives the form into the upload folder first, then waits for its
 * turn in the caller's queue, reads the bytes, checks the pack and the kind, and passes all of it
 * to `addSticker`. That function writes the bytes under a new name and stores the row in one
 * transaction. It is exported with a `choosePack` callback, so another caller can settle the pack
 * inside the same transaction. Deleting and replacing share `deleteSticker`.
 */
import { randomUUID } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyRequest } from 'fastify';
import { MAX_SHOWN_PIXELS } from '../../protocol/limits';
import type { Sticker } from '../../protocol/stickers';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { Queues } from '../base/queues';
import { badRequest, notFound, Refusal, tooLarge } from '../base/refusal';
import { addFile, dropPicture, newFileName, uploadFolder } from '../files/files';
import { tooManyPixels } from '../files/pictures';
import { discard, type ReceivedFile, receiveForm } from '../files/receiving';
import { isPackFull, LIMITS, requireOwnPack, requirePack, stickersIn } from './packRecords';
import { findStickerKind, type StickerKind } from './stickerKinds';

export const MAX_EMOJI_LENGTH = 32;
/**
 * An id from `randomUUID` has 36 characters, so it fits.
 */
const MAX_ID_LENGTH = 64;

type RequestWithId = FastifyRequest<{ Params: { id: string } }>;

/**
 * `kind` is found from the bytes, so `readSticker` returns everything but that, and the route adds
 * it.
 */
interface NewSticker {
  bytes: Buffer;
  kind: StickerKind;
  emoji: string;
  /** The id of a sticker in the same pack that makes way for this one, so that a full pack can still be edited. */
  replaces?: string;
}

/** The stickers inside a pack, and their files. */
export function stickers(server: Server): void {
  const { database, http } = server;

  /** By person: whoever sends hundreds at once has one of them in memory, and the others get theirs in between. */
  const uploads = new Queues();

  http.post('/api/stickers/packs/:id/stickers', async (request: RequestWithId) => {
    const texts = new Map<string, unknown>();
    const tooLong = tooLarge('Стикер больше 10 МБ');
    // Receiving stays outside the queue, so a slow upload holds up no other. Only the part with
    // the bytes in memory waits its turn.
    const received = await receiveForm(server, request, ['sticker'], LIMITS.maxStickerBytes, tooLong, texts);
    try {
      // The `await` matters: without it `finally` would discard the received file while the queued
      // work still had to read it.
      return await uploads.run(request.caller.id, async () => {
        const upload = await readSticker(server, received, texts);
        const { id } = requireOwnPack(server, request.params.id, request.caller);
        const kind = await findStickerKind(upload.bytes);
        if (!kind) throw new Refusal(415, 'Для стикера подходят только PNG, JPEG, WebP, GIF, WebM и TGS');
        // A picture of exactly `MAX_SHOWN_PIXELS` still passes.
        if (kind.pixels > MAX_SHOWN_PIXELS) throw tooManyPixels();
        // The pack exists already, so the callback just returns its id, and `addSticker` looks the
        // pack up again inside its transaction.
        return { sticker: await addSticker(server, { ...upload, kind }, () => id) };
      });
    } finally {
      // Needed after success too, since `addSticker` has written its own copy under another name.
      await discard(server, received);
    }
  });

  http.delete('/api/stickers/:id', async ({ caller, params }: RequestWithId) => {
    const sticker = database.get<Sticker>('SELECT * FROM stickers WHERE id = ?', params.id);
    if (!sticker) throw notFound('Стикер не найден');
    requireOwnPack(server, sticker.packId, caller);
    database.transaction(() => deleteSticker(server, sticker));
    return {};
  });
}

/**
 * Both callers run this inside a transaction, so the row and its picture are given up together.
 */
function deleteSticker(server: Server, { id, imageUrl }: Sticker): void {
  server.database.run('DELETE FROM stickers WHERE id = ?', id);
  dropPicture(server, imageUrl);
}

/** `choosePack` runs in the transaction that stores the sticker, so a pack made there is never left empty. */
export async function addSticker(server: Server, file: NewSticker, choosePack: () => string): Promise<Sticker> {
  const { database, settings } = server;
  const { bytes, kind, emoji, replaces } = file;
  const name = newFileName('stk-', kind.ending);
  const path = join(uploadFolder(settings), name);
  try {
    // `flush` forces the bytes to disk before any row can point to them.
    await writeFile(path, bytes, { flush: true });
    return database.transaction(() => {
      // The pack may have been filled or deleted while the file was written.
      const { id: packId, ownerId } = requirePack(server, choosePack());
      // The search covers this pack alone, so the id of a sticker elsewhere replaces nothing and
      // the limit applies.
      const replaced = stickersIn(server, packId).find(({ id }) => id === replaces);
      if (!replaced && isPackFull(server, packId))
        throw badRequest(`В паке может быть не больше ${LIMITS.maxStickersPerPack} стикеров`);
      const id = randomUUID();
      const imageUrl = addFile(server, { name, ownerId, mime: kind.mime, isOpen: 1 });
      database.run('INSERT INTO stickers VALUES (?, ?, ?, ?, ?)', id, packId, imageUrl, kind.mime, emoji);
      // A full pack holds one sticker too many between the insert and this line, but the
      // transaction hides that from everybody else.
      if (replaced) deleteSticker(server, replaced);
      return { id, packId, imageUrl, mimeType: kind.mime, emoji };
    });
  } catch (error) {
    // The transaction undoes its rows but not the file. `force` keeps `rm` quiet if the write
    // failed before there was a file.
    await rm(path, { force: true });
    throw error;
  }
}

async function readSticker(
  { settings }: Server,
  received: Map<string, ReceivedFile>,
  texts: Map<string, unknown>,
): Promise<Omit<NewSticker, 'kind'>> {
  const file = received.get('sticker');
  if (!file) throw badRequest('Выберите файл стикера');
  const fields = new Fields(Object.fromEntries(texts));
  const emoji = fields.text('emoji', MAX_EMOJI_LENGTH).trim();
  const replaces = fields.text('replaces', MAX_ID_LENGTH);
  return { bytes: await readFile(join(uploadFolder(settings), file.name)), emoji, replaces };
}
