/*
 * Defines the tables for packs, stickers and subscriptions, and the routes to list, create,
 * change, find, add and delete packs. Routes that return a pack build it with `packFor`, so
 * clients get the same complete record everywhere. Rows vanish by cascade when their pack or
 * account does, but files don't, so deletion must go through `deletePack`. The exported functions
 * let the import and the account code follow the same rules.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyRequest } from 'fastify';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest } from '../base/refusal';
import { dropPicture } from '../files/files';
import { requireUser } from '../people/users';
import { isSubscribed, LIMITS, type PackRow, packFor, requireOwnPack, requirePack, stickersIn } from './packRecords';

const MAX_SUBSCRIPTIONS = 200;
const MAX_FOUND_PACKS = 50;

type PackRequest = FastifyRequest<{ Params: { id: string } }>;

/** Sticker packs: one's own, those added from others, and the search among the public ones. */
export function stickerPacks(server: Server): void {
  const { database, http } = server;
  // `stickerSubscriptions` has no id of its own, but SQLite still gives it a `rowid`, and the
  // listing relies on that for its order.
  database.migrate('stickers', [
    `CREATE TABLE stickerPacks (
       id TEXT PRIMARY KEY,
       ownerId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       name TEXT NOT NULL,
       -- The name in lower case: the database itself folds only Latin letters.
       searchText TEXT NOT NULL,
       isPublic INTEGER NOT NULL
     );
     CREATE INDEX stickerPacksByOwner ON stickerPacks (ownerId);
     CREATE TABLE stickers (
       id TEXT PRIMARY KEY,
       packId TEXT NOT NULL REFERENCES stickerPacks ON DELETE CASCADE,
       imageUrl TEXT NOT NULL,
       mimeType TEXT NOT NULL,
       emoji TEXT NOT NULL
     );
     CREATE INDEX stickersByPack ON stickers (packId);
     CREATE TABLE stickerSubscriptions (
       userId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       packId TEXT NOT NULL REFERENCES stickerPacks ON DELETE CASCADE,
       PRIMARY KEY (userId, packId)
     );
     CREATE INDEX stickerSubscriptionsByPack ON stickerSubscriptions (packId);`,
  ]);

  const replyWithPack = (id: string, userId: string) => ({ pack: packFor(server, requirePack(server, id), userId) });

  // In the order they were added. Deleted packs need no filter, since their subscriptions go with
  // them.
  function subscribedPacks(userId: string): PackRow[] {
    return database.all<PackRow>(
      `SELECT stickerPacks.* FROM stickerSubscriptions JOIN stickerPacks ON id = packId
         WHERE userId = ? ORDER BY stickerSubscriptions.rowid`,
      userId,
    );
  }

  http.get('/api/stickers/packs', async ({ caller }) => {
    const packs = [...ownPacks(server, caller.id), ...subscribedPacks(caller.id)];
    return { packs: packs.map((pack) => packFor(server, pack, caller.id)), limits: LIMITS };
  });

  http.post('/api/stickers/packs', async ({ caller, body }) => {
    const fields = new Fields(body);
    const name = readPackName(fields, 'name');
    if (!name) throw badRequest('Введите название стикерпака');
    return replyWithPack(createPack(server, caller.id, name, fields.flag('isPublic')), caller.id);
  });

  // Knowing the id is the permission, for private packs too.
  http.get('/api/stickers/packs/:id', async ({ caller, params }: PackRequest) => replyWithPack(params.id, caller.id));

  http.patch('/api/stickers/packs/:id', async ({ caller, params, body }: PackRequest) => {
    const { id } = requireOwnPack(server, params.id, caller);
    const fields = new Fields(body);
    // This is the one field that can be changed here, so a body without it asks for nothing.
    if (!fields.has('isPublic')) throw badRequest();
    database.run('UPDATE stickerPacks SET isPublic = ? WHERE id = ?', fields.flag('isPublic'), id);
    return replyWithPack(id, caller.id);
  });

  http.delete('/api/stickers/packs/:id', async ({ caller, params }: PackRequest) => {
    deletePack(server, requireOwnPack(server, params.id, caller).id);
    return {};
  });

  http.get('/api/stickers/discover', async ({ caller, query }) => {
    // `instr` compares exactly, so the query is lowered here as the name was when stored: `Коты`
    // finds `Рыжие КОТЫ`. Without a query every public pack that has stickers matches, up to the
    // limit.
    const found = database.all<PackRow>(
      `SELECT * FROM stickerPacks
         WHERE isPublic AND instr(searchText, ?) AND EXISTS (SELECT 1 FROM stickers WHERE packId = stickerPacks.id)
         ORDER BY rowid DESC LIMIT ${MAX_FOUND_PACKS}`,
      new Fields(query).text('q', 200).trim().toLowerCase(),
    );
    return { packs: found.map((pack) => packFor(server, pack, caller.id)) };
  });

  http.post('/api/stickers/packs/:id/subscribe', async ({ caller, params }: PackRequest) => {
    const { id, ownerId } = requirePack(server, params.id);
    if (ownerId === caller.id) throw badRequest('Это ваш стикерпак');
    // Adding a pack again does nothing: a second insert would break the primary key, and someone
    // already at the limit shouldn't be refused a pack they have.
    if (!isSubscribed(server, id, caller.id)) {
      if (subscribedPacks(caller.id).length >= MAX_SUBSCRIPTIONS) {
        throw badRequest(`Можно добавить не больше ${MAX_SUBSCRIPTIONS} чужих стикерпаков`);
      }
      database.run('INSERT INTO stickerSubscriptions VALUES (?, ?)', caller.id, id);
    }
    return replyWithPack(id, caller.id);
  });

  http.delete('/api/stickers/packs/:id/subscribe', async ({ caller, params }: PackRequest) => {
    // Succeeds as well when there is no such subscription or pack.
    database.run('DELETE FROM stickerSubscriptions WHERE userId = ? AND packId = ?', caller.id, params.id);
    return {};
  });
}

/**
 * May return an empty name. Creating a pack refuses that, while an import falls back to the set's
 * title.
 */
export function readPackName(body: Fields, field: string): string {
  return body.text(field, LIMITS.maxTitleLength, `Название длиннее ${LIMITS.maxTitleLength} символов`).trim();
}

/**
 * Throws at the limit: with 200 allowed, an owner of 199 may create one more.
 */
export function requireRoomForPack(server: Server, ownerId: string): void {
  if (ownPacks(server, ownerId).length >= LIMITS.maxPacks) {
    throw badRequest(`Можно создать не больше ${LIMITS.maxPacks} стикерпаков`);
  }
}

/**
 * Returns the new id. Nothing is awaited from the check to the insert, so overlapping requests
 * can't exceed the limit together.
 */
export function createPack(server: Server, ownerId: string, name: string, isPublic: boolean): string {
  // An import may outlast its account.
  requireUser(server, ownerId);
  // An import checked this when it started, but other packs may have been created since.
  requireRoomForPack(server, ownerId);
  const id = randomUUID();
  // The values go by position and must keep the order of the columns. The fourth is `searchText`,
  // so code that changes a name must change both.
  server.database.run(
    'INSERT INTO stickerPacks VALUES (?, ?, ?, ?, ?)',
    id,
    ownerId,
    name,
    name.toLowerCase(),
    isPublic,
  );
  return id;
}

/** Before an account is deleted: its rows would go with it, but the files would stay. */
export function deletePacksOf(server: Server, ownerId: string): void {
  for (const { id } of ownPacks(server, ownerId)) deletePack(server, id);
}

/**
 * Newest first, by order of insertion.
 */
function ownPacks({ database }: Server, ownerId: string): PackRow[] {
  return database.all<PackRow>('SELECT * FROM stickerPacks WHERE ownerId = ? ORDER BY rowid DESC', ownerId);
}

function deletePack(server: Server, id: string): void {
  // The stickers must be read before the pack is deleted: the cascade removes their rows, and with
  // them the only list of files to drop. The transaction keeps the database changes together if a
  // step throws.
  server.database.transaction(() => {
    for (const { imageUrl } of stickersIn(server, id)) dropPicture(server, imageUrl);
    server.database.run('DELETE FROM stickerPacks WHERE id = ?', id);
  });
}
