import { readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { LONGEST_ABSENCE_MS } from '../../protocol/limits';
import type { Server } from '../base/context';
import { removeDeletedRoom } from '../rooms/rooms';
import { removeFile, uploadFolder } from './files';

const DAY_MS = 24 * 60 * 60 * 1000;
const INTERVAL_MS = 60 * 60 * 1000;
/** Between these the others have their turn: there may be hundreds of thousands. */
const FILES_AT_ONCE = 500;
const MARKS_AT_ONCE = 5000;

/** After a day nobody comes back for an unfinished upload. The message of a finished one may still wait on its device. */
export function cleaning(server: Server): void {
  const { database, hooks, http, settings, now } = server;
  let isClosed = false;

  const old = () => now() - DAY_MS;

  async function forgetOld(): Promise<void> {
    database.run('DELETE FROM uploads WHERE changedAt < ?', old());
    const sql = 'DELETE FROM received WHERE mark IN (SELECT mark FROM received WHERE receivedAt < ? LIMIT ?)';
    while (database.run(sql, now() - LONGEST_ABSENCE_MS, MARKS_AT_ONCE) === MARKS_AT_ONCE) {
      await nextTurn();
      if (isClosed) return;
    }
  }

  async function removeUnsent(): Promise<void> {
    let last: string | undefined = '';
    while (last !== undefined && !isClosed) {
      const files: { name: string; isUnsent: number }[] = database.all(
        `SELECT name, NOT isOpen AND createdAt < ? AND NOT EXISTS (
             SELECT 1 FROM messages WHERE fileUrl = '/uploads/' || name AND fileUrl <> ''
           ) AS isUnsent
           FROM files WHERE name > ? ORDER BY name LIMIT ?`,
        now() - LONGEST_ABSENCE_MS,
        last,
        FILES_AT_ONCE,
      );
      database.transaction(() => {
        for (const { name, isUnsent } of files) if (isUnsent) removeFile(server, name);
      });
      last = files[FILES_AT_ONCE - 1]?.name;
      if (last) await nextTurn();
    }
  }

  async function removeStrays(): Promise<void> {
    const folder = uploadFolder(settings);
    for (const [index, name] of readdirSync(folder).entries()) {
      if (index % FILES_AT_ONCE === FILES_AT_ONCE - 1) await nextTurn();
      if (isClosed) return;
      if (database.get('SELECT 1 FROM files WHERE name = ?', name)) continue;
      const changedAt = statSync(join(folder, name), { throwIfNoEntry: false })?.mtimeMs ?? now();
      if (changedAt < old()) rmSync(join(folder, name), { force: true });
    }
  }

  /** What deleted rooms have left. */
  async function removeRooms(): Promise<void> {
    const deleted = database.all<{ id: string }>('SELECT id FROM rooms WHERE id NOT IN (SELECT roomId FROM members)');
    for (const { id } of deleted) while (!isClosed && !removeDeletedRoom(server, id)) await nextTurn();
  }
  hooks.on('roomDeleted', () => void removeRooms().catch((error) => console.error('deleted rooms:', error)));

  /** On a full disk the database refuses changes: strays must go all the same, and the server must start. */
  async function clean(): Promise<void> {
    for (const step of [removeRooms, forgetOld, removeUnsent, removeStrays]) {
      if (isClosed) return;
      await step().catch((error) => console.error('cleaning:', error));
    }
  }

  const timer = setInterval(clean, INTERVAL_MS).unref();
  // The server doesn't wait for it to start.
  http.addHook('onReady', async () => void clean());
  http.addHook('onClose', async () => {
    isClosed = true;
    clearInterval(timer);
  });
}
