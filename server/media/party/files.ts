/*
 * Stores uploads in one folder, with a table row for each, and serves them to the party's members.
 * The row decides whether a file exists for the party. An upload is moved into the folder before
 * it gets its row, and a removal deletes the row before the file, so an interruption between the
 * two leaves a file without a row, which the next start clears away. Whether a file is still
 * needed is judged by comparing its address with the tracks in the queue.
 */
import { mkdirSync, readdirSync, renameSync, rm, rmSync, writeFileSync } from 'node:fs';
import { join, parse } from 'node:path';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { AUDIO_ONLY_EXT_RE } from '../../../protocol/media/links';
import {
  DEMO_TRACK_PATH,
  PARTY_MEDIA_PREFIX,
  type WatchPartyTrack,
  type WatchPartyUpload,
} from '../../../protocol/media/party';
import { MAX_TITLE_LENGTH } from '../../../protocol/media/titles';
import type { Caller, Server } from '../../base/context';
import { Fields } from '../../base/fields';
import { bearerToken } from '../../base/http';
import { badRequest, clash, notFound, tooLarge, unauthorized } from '../../base/refusal';
import { findCaller } from '../../base/sessions';
import { FILE_HEADERS, SENDING, takeTurn } from '../../files/downloads';
import { flushFolder, uploadFolder } from '../../files/files';
import { discard, receiveForm } from '../../files/receiving';
import { mediaTypeOfFile } from '../mediaType';
import { synthesizeDemoTrack } from './demoTrack';
import { type Party, partyOfMember, requireControl, requirePartyMember } from './partyStore';

const MAX_FILE_BYTES = 5 * 1024 * 1024 * 1024;
const MAX_FILES_PER_PARTY = 200;
/** A client queues its upload at once. After this long it won't any more. */
const UNQUEUED_LIFETIME_MS = 60 * 60 * 1000;
const DEMO_FILE = 'ambient.wav';

/** Media elements can't send a header, so these routes also take the token from the query. */
const TOKEN_IN_QUERY = { config: { open: true } };

interface PartyFile {
  name: string;
  mime: string;
  /**
   * Server time when the upload was completed. The lifetime of an unqueued file counts from here.
   */
  createdAt: number;
}

const partyFolder = ({ settings }: Server) => join(settings.dataFolder, 'parties');
/**
 * Called with ':id' and ':name' it also gives the pattern of the route, so the two can't drift
 * apart. Queued tracks are matched against this exact string: with another format, files behind
 * tracks already queued would look unqueued and be dropped.
 */
const fileUrl = (partyId: string, name: string) => `${PARTY_MEDIA_PREFIX}rooms/${partyId}/files/${name}`;

/** What members upload to watch together, and the demo track. */
export function partyFiles(server: Server): void {
  const { database, http, settings } = server;
  const folder = partyFolder(server);
  mkdirSync(folder, { recursive: true });
  http.addHook('onReady', async () => removeStrayFiles(server));

  http.post<{ Params: { id: string } }>('/api/watch-party/rooms/:id/upload', async (request) => {
    const { caller, params } = request;
    // Asked before the body is read, so that nobody sends gigabytes only to be refused.
    requireRightToUpload(server, params.id, caller);
    const received = await receiveForm(server, request, ['file'], MAX_FILE_BYTES, tooLarge('Файл больше 5 ГБ'));
    try {
      const file = received.get('file');
      if (!file) throw badRequest('Файл не выбран');
      const { name, originalName } = file;
      const path = join(uploadFolder(settings), name);
      // Only the last extension goes: "film.part1.mkv" becomes "film.part1".
      const title = parse(originalName).name.slice(0, MAX_TITLE_LENGTH);
      const mime = await mediaTypeOfFile(path);
      if (!mime) throw badRequest(`Файл «${originalName.slice(0, MAX_TITLE_LENGTH)}» — не аудио и не видео`);

      // An upload takes long: the party may have closed or changed meanwhile.
      requireRightToUpload(server, params.id, caller);
      // Nothing is awaited between the check above and the insert, so of several uploads that
      // passed the first check, only as many get in as there are places. A rename works only
      // within one file system, so both folders must be on the same one.
      renameSync(path, join(folder, name));
      try {
        flushFolder(folder);
        database.run('INSERT INTO partyFiles VALUES (?, ?, ?, ?)', name, params.id, mime, server.now());
      } catch (error) {
        // Without its row the file could be neither served nor dropped, and would take up space
        // until the next start.
        rmSync(join(folder, name));
        throw error;
      }
      // The first bytes of MP4 and WebM don't tell whether there is a picture.
      const kind = mime.startsWith('audio/') || AUDIO_ONLY_EXT_RE.test(originalName) ? 'audio' : 'video';
      return { url: fileUrl(params.id, name), title, kind, fileName: name } satisfies WatchPartyUpload;
    } finally {
      // Runs after success too, when the file has already left the upload folder.
      await discard(server, received);
    }
  });

  http.get<{ Params: { id: string; name: string } }>(
    fileUrl(':id', ':name'),
    TOKEN_IN_QUERY,
    async (request, reply) => {
      const { id, name } = request.params;
      const listener = requireListener(server, request);
      await takeTurn(listener.id);
      // Checked after the wait for a turn, because the listener may have left the party meanwhile.
      requirePartyMember(server, id, listener.id);
      // Name and party must both match, so a member of one party can't open another's file by its
      // name.
      const file = findPartyFile(server, id, name);
      if (!file) throw notFound('Файл не найден на сервере');
      return send(reply, file.name, file.mime);
    },
  );

  // False at each start, because the demo track has no row and is cleared away with the stray
  // files. The first request writes it again. The flag is set after the write, so a failed write
  // is repeated at the next request.
  let isDemoWritten = false;
  http.get(DEMO_TRACK_PATH, TOKEN_IN_QUERY, async (request, reply) => {
    requireListener(server, request);
    if (!isDemoWritten) writeFileSync(join(folder, DEMO_FILE), synthesizeDemoTrack());
    isDemoWritten = true;
    return send(reply, DEMO_FILE, 'audio/wav');
  });

  function send(reply: FastifyReply, name: string, mime: string): FastifyReply {
    // The address holds a token, which no cache should keep.
    return reply.headers(FILE_HEADERS).header('cache-control', 'no-store').type(mime).sendFile(name, folder, SENDING);
  }
}

export function hasPartyFile(server: Server, partyId: string, url: string): boolean {
  return filesOf(server, partyId).some(({ name }) => fileUrl(partyId, name) === url);
}

/** Spares uploads that were never queued: their "wp:queue:add" may be on its way. */
export function dropFilesOfRemovedTracks(server: Server, before: Party, queue: WatchPartyTrack[]): void {
  // `before` must hold the queue as it was. A file queued twice stays while one of its tracks is
  // left.
  dropFiles(server, before.id, (url) => isQueued(before.timeline.queue, url) && !isQueued(queue, url));
}

export function dropUnqueuedFiles(server: Server, { id, timeline }: Party): void {
  // A file uploaded at 12:00 and not in the queue goes at the first call after 13:00. Age alone
  // removes nothing: a queued file stays however old it is.
  const old = server.now() - UNQUEUED_LIFETIME_MS;
  dropFiles(server, id, (url, { createdAt }) => createdAt < old && !isQueued(timeline.queue, url));
}

export function dropAllFiles(server: Server, partyId: string): void {
  dropFiles(server, partyId, () => true);
}

const isQueued = (queue: WatchPartyTrack[], url: string) => queue.some(({ src }) => src === url);

function dropFiles(server: Server, partyId: string, shouldGo: (url: string, file: PartyFile) => boolean): void {
  for (const file of filesOf(server, partyId)) {
    if (!shouldGo(fileUrl(partyId, file.name), file)) continue;
    // The row goes with the caller's transaction, the file only once that is committed. After a
    // rollback both are still there.
    server.database.run('DELETE FROM partyFiles WHERE name = ?', file.name);
    // A file that stays behind is removed at the next start.
    server.database.afterCommit(() => rm(join(partyFolder(server), file.name), () => {}));
  }
}

/**
 * Called from `onReady`, before the server listens, so no upload is under way. Anything in the
 * folder without a row goes, folders included.
 */
function removeStrayFiles(server: Server): void {
  for (const name of readdirSync(partyFolder(server))) {
    const isKnown = server.database.get('SELECT 1 FROM partyFiles WHERE name = ?', name);
    if (!isKnown) rmSync(join(partyFolder(server), name), { force: true, recursive: true });
  }
}

function filesOf({ database }: Server, partyId: string): PartyFile[] {
  return database.all('SELECT name, mime, createdAt FROM partyFiles WHERE partyId = ?', partyId);
}

function findPartyFile({ database }: Server, partyId: string, name: string): PartyFile | undefined {
  return database.get('SELECT name, mime, createdAt FROM partyFiles WHERE name = ? AND partyId = ?', name, partyId);
}

function requireRightToUpload(server: Server, partyId: string, caller: Caller): void {
  requireControl(partyOfMember(server, partyId, caller.id), caller.id);
  // Counts rows, so files that were never queued take up places too. The 200th file is accepted,
  // the next one refused.
  if (filesOf(server, partyId).length >= MAX_FILES_PER_PARTY) throw clash('В комнате слишком много файлов');
}

function requireListener({ database }: Server, request: FastifyRequest): Caller {
  // The query is read only when the header gives no token.
  const caller = findCaller(database, bearerToken(request) || new Fields(request.query).value('token'));
  if (!caller) throw unauthorized();
  return caller;
}
