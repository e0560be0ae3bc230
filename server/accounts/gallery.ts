import type { FastifyRequest } from 'fastify';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, clash } from '../base/refusal';
import { dropPicture } from '../files/files';
import { receivePictures } from '../files/pictures';
import { announceProfile, ownUser, requireSelf, requireUser } from '../people/users';

const MAX_GALLERY_SLOTS = 27;
/** A picture that a saved gallery leaves out keeps its file, since the next save may name it again. */
const MAX_UNLISTED_PICTURES = 100;

type PersonRequest = FastifyRequest<{ Params: { id: string } }>;

/** The pictures of a profile: one path for each slot, "" for an empty one. */
export function gallery(server: Server): void {
  const { database, http } = server;
  database.migrate('gallery', [
    `CREATE TABLE galleryPictures (url TEXT PRIMARY KEY, ownerId TEXT NOT NULL REFERENCES users ON DELETE CASCADE);
     CREATE INDEX galleryPicturesByOwner ON galleryPictures (ownerId);`,
  ]);

  http.post('/api/users/:id/gallery', async (request: PersonRequest) => {
    const { caller, params, query } = request;
    requireSelf(caller, params.id);
    const wantedSlot = readSlot(new Fields(query));
    await receivePictures(server, request, ['media'], ([url = '']) => addPicture(caller, url, wantedSlot));
    return { user: ownUser(server, caller.id) };
  });

  /** Reads the slots only now that the file is here: another upload may have ended meanwhile. */
  function addPicture(caller: Caller, url: string, wantedSlot: number | null): void {
    const userId = caller.id;
    const stored = slotsOf(server, userId);
    const slots = Array.from({ length: MAX_GALLERY_SLOTS }, (_, slot) => stored[slot] ?? '');
    const slot = wantedSlot ?? slots.indexOf('');
    if (slot < 0) throw badRequest(`Максимум ${MAX_GALLERY_SLOTS} фото в профиле`);
    if (slots[slot]) throw clash('Ячейка уже занята, фото сохранено');
    slots[slot] = url;
    database.run('INSERT INTO galleryPictures VALUES (?, ?)', url, userId);
    storeSlots(server, userId, slots);
    const unlisted = picturesOf(server, userId).filter((picture) => !slots.includes(picture));
    for (const oldest of unlisted.slice(0, -MAX_UNLISTED_PICTURES)) deletePicture(server, oldest);
    announceProfile(server, caller.id);
  }

  http.delete('/api/users/:id/gallery', async ({ caller, params, query }: PersonRequest) => {
    requireSelf(caller, params.id);
    const fields = new Fields(query);
    const url = fields.neededText('url', 1000);
    const replacement = fields.text('keepSlot', 10) === '1' ? [''] : [];
    database.transaction(() => {
      const slots = slotsOf(server, caller.id).flatMap((picture) => (picture === url ? replacement : [picture]));
      storeSlots(server, caller.id, slots);
      if (picturesOf(server, caller.id).includes(url)) deletePicture(server, url);
      announceProfile(server, caller.id);
    });
    return { user: ownUser(server, caller.id) };
  });
}

/** Saves an arrangement. A path that isn't one of this person's gallery pictures leaves its slot empty. */
export function arrangeGallery(server: Server, userId: string, value: unknown): void {
  if (!Array.isArray(value) || value.length > MAX_GALLERY_SLOTS) throw badRequest();
  const pictures = picturesOf(server, userId);
  const slots = value.map((url) => {
    if (typeof url !== 'string' && url !== null) throw badRequest();
    return url && pictures.includes(url) ? url : '';
  });
  storeSlots(server, userId, slots);
}

/** Before an account is deleted: its rows would go with it, but the files would stay. */
export function deleteGalleryOf(server: Server, userId: string): void {
  for (const url of picturesOf(server, userId)) deletePicture(server, url);
}

function readSlot(query: Fields): number | null {
  const text = query.text('slot', 10);
  if (!text) return null;
  if (!/^\d+$/.test(text) || Number(text) >= MAX_GALLERY_SLOTS) throw badRequest('В галерее нет такой ячейки');
  return Number(text);
}

function slotsOf(server: Server, userId: string): string[] {
  return JSON.parse(requireUser(server, userId).profileMedia);
}

function storeSlots({ database }: Server, userId: string, slots: string[]): void {
  const untilLastPicture = slots.slice(0, slots.findLastIndex(Boolean) + 1);
  database.run('UPDATE users SET profileMedia = ? WHERE id = ?', JSON.stringify(untilLastPicture), userId);
}

/** Oldest first, whether or not they are in a slot. */
function picturesOf({ database }: Server, userId: string): string[] {
  const sql = 'SELECT url FROM galleryPictures WHERE ownerId = ? ORDER BY rowid';
  return database.all<{ url: string }>(sql, userId).map(({ url }) => url);
}

function deletePicture(server: Server, url: string): void {
  server.database.run('DELETE FROM galleryPictures WHERE url = ?', url);
  dropPicture(server, url);
}
