/*
 * Shows profiles, changes the caller's own one, and searches for people and rooms. Each change
 * goes through changeProfile, which applies it and announces it in one transaction and then
 * answers with the caller's own view of the account. Uploaded pictures are received first and
 * reach the database as paths through setPicture, which also drops the file of the picture they
 * replace once no part of the profile shows it.
 */
import type { FastifyRequest } from 'fastify';
import type { Caller, Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest } from '../base/refusal';
import { dropPicture } from '../files/files';
import { receivePictures } from '../files/pictures';
import { readStyle } from '../people/profileStyle';
import {
  announceProfile,
  findUser,
  LISTED_COLUMNS,
  type ListedUserRow,
  listedUser,
  normalizeUsername,
  ownUser,
  publicUser,
  readDisplayName,
  readUsername,
  renameUser,
  requireSelf,
  requireUser,
} from '../people/users';
import { findRooms } from '../rooms/roomRecords';
import { arrangeGallery } from './gallery';

const MAX_STATUS_LENGTH = 1000;
const MAX_FOUND_USERS = 20;

type PersonRequest = FastifyRequest<{ Params: { id: string } }>;

/** What people show of themselves, and how they are found. */
export function profiles(server: Server): void {
  const { database, http } = server;

  http.get('/api/users/:id', async ({ caller, params }: PersonRequest) => {
    if (params.id === caller.id) return { user: ownUser(server, caller.id) };
    return { user: publicUser(server, requireUser(server, params.id)) };
  });

  http.post('/api/users/:id/profile', async ({ caller, params, body }: PersonRequest) => {
    requireSelf(caller, params.id);
    return changeProfile(caller, () => updateProfile(caller.id, new Fields(body)));
  });

  // The change and its announcement share a transaction, so a refusal from a late field, such as a
  // malformed profileMedia after a valid username, undoes the earlier updates. The answer is read
  // afterwards and shows what was stored.
  function changeProfile(caller: Caller, change: () => void) {
    database.transaction(() => {
      change();
      announceProfile(server, caller.id);
    });
    return { user: ownUser(server, caller.id) };
  }

  // A field that is absent from the request stays as it is; one that is present is stored even
  // when it is empty, unless its reader refuses it.
  function updateProfile(id: string, changes: Fields): void {
    const before = requireUser(server, id);
    // renameUser takes both names, so the one that wasn't sent is filled in from the stored row: a
    // request with only displayName passes on the old username.
    if (changes.has('username') || changes.has('displayName')) {
      const username = changes.has('username') ? readUsername(changes) : before.username;
      const displayName = changes.has('displayName') ? readDisplayName(changes) : before.displayName;
      // This also stops a change of the username alone while the stored display name is empty.
      if (!displayName) throw badRequest('Введите имя');
      renameUser(server, id, username, displayName);
    }
    if (changes.has('statusText')) {
      const statusText = changes.text('statusText', MAX_STATUS_LENGTH);
      database.run('UPDATE users SET statusText = ? WHERE id = ?', statusText, id);
    }
    if (changes.has('profileStyle')) {
      // The frame is read together with the style, so a frameId sent without profileStyle changes
      // nothing.
      const { profileStyle, frameId } = readStyle(changes);
      database.run('UPDATE users SET profileStyle = ?, frameId = ? WHERE id = ?', profileStyle, frameId, id);
    }
    if (changes.has('profileMedia')) arrangeGallery(server, id, changes.value('profileMedia'));
  }

  http.post('/api/users/:id/avatar', async (request: PersonRequest) => {
    requireSelf(request.caller, request.params.id);
    // Without an original, both columns get the avatar's path. When the next avatar replaces it,
    // the first setPicture keeps the old file, since avatarOriginalUrl still names it, and the
    // second one drops it.
    return receivePictures(server, request, ['avatar', 'original'], ([avatar = '', original = '']) =>
      changeProfile(request.caller, () => {
        setPicture(request.caller, 'avatarUrl', avatar);
        setPicture(request.caller, 'avatarOriginalUrl', original || avatar);
      }),
    );
  });

  // The literal types from "as const" let column fit the four names that setPicture accepts.
  for (const [field, column] of [
    ['banner', 'bannerUrl'],
    ['bg', 'bgUrl'],
  ] as const) {
    http.post(`/api/users/:id/${field}`, async (request: PersonRequest) => {
      requireSelf(request.caller, request.params.id);
      return receivePictures(server, request, [field], ([picture = '']) =>
        changeProfile(request.caller, () => setPicture(request.caller, column, picture)),
      );
    });
    http.delete(`/api/users/:id/${field}`, async ({ caller, params }: PersonRequest) => {
      requireSelf(caller, params.id);
      return changeProfile(caller, () => setPicture(caller, column, ''));
    });
  }

  // A column name can't be bound as a parameter, so it goes into the SQL text, and the union type
  // limits it to these four. The old path is read before the update, but judged after it: earlier,
  // the row would still show it and the file would stay.
  function setPicture(caller: Caller, column: 'avatarUrl' | 'avatarOriginalUrl' | 'bannerUrl' | 'bgUrl', url: string) {
    const before = requireUser(server, caller.id)[column];
    database.run(`UPDATE users SET ${column} = ? WHERE id = ?`, url, caller.id);
    dropUnusedPicture(server, caller.id, before);
  }

  http.get<{ Querystring: { q?: string } }>('/api/search', async ({ caller, query }) => {
    const wanted = normalizeUsername(new Fields(query).text('q', 200));
    // An empty text is contained in every name, so it would match every room.
    if (!wanted) return { rooms: [], users: [] };
    // An exact username comes first, then whoever has the match earlier in searchText, so position
    // 1 goes before position 3, and equal positions are sorted by username. instr gives 0, which
    // counts as false, where there is no match.
    const found = database.all<ListedUserRow>(
      `SELECT ${LISTED_COLUMNS} FROM users WHERE instr(searchText, ?1) AND id <> ?2 AND NOT isBot
         ORDER BY username = ?1 DESC, instr(searchText, ?1), username LIMIT ${MAX_FOUND_USERS}`,
      wanted,
      caller.id,
    );
    return {
      rooms: findRooms(server, caller.id, (name) => name.toLowerCase().includes(wanted)),
      users: found.map((row) => listedUser(server, row)),
    };
  });
}

/** A replaced picture goes, unless the profile shows it in another place. */
function dropUnusedPicture(server: Server, userId: string, url: string): void {
  // Read again here, to see the row after the update. The gallery counts as a place too, so its
  // paths join the four columns.
  const user = findUser(server, userId);
  if (!url || !user) return;
  const shown = [user.avatarUrl, user.avatarOriginalUrl, user.bannerUrl, user.bgUrl, ...JSON.parse(user.profileMedia)];
  if (!shown.includes(url)) dropPicture(server, url);
}
