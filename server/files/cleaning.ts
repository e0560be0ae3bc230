import { readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Server } from '../base/context';
import { runGuarded } from '../base/guarded';
import { removeFile, uploadFolder } from './files';

const DAY_MS = 24 * 60 * 60 * 1000;
const INTERVAL_MS = 60 * 60 * 1000;

/** After a day nobody comes back for an unfinished upload or an attachment that was never sent. */
export function cleaning(server: Server): void {
  const { database, http, settings, now } = server;

  const old = () => now() - DAY_MS;

  function forgetUploads(): void {
    database.run('DELETE FROM uploads WHERE changedAt < ?', old());
  }

  function removeUnsent(): void {
    const unsent = database.all<{ name: string }>(
      `SELECT name FROM files WHERE NOT isOpen AND createdAt < ?
         AND NOT EXISTS (SELECT 1 FROM messages WHERE fileUrl = '/uploads/' || name AND fileUrl <> '')`,
      old(),
    );
    for (const { name } of unsent) removeFile(server, name);
  }

  function removeStrays(): void {
    const folder = uploadFolder(settings);
    for (const name of readdirSync(folder)) {
      if (database.get('SELECT 1 FROM files WHERE name = ?', name)) continue;
      const changedAt = statSync(join(folder, name), { throwIfNoEntry: false })?.mtimeMs ?? now();
      if (changedAt < old()) rmSync(join(folder, name), { force: true });
    }
  }

  /** On a full disk the database refuses changes: strays must go all the same, and the server must start. */
  function clean(): void {
    for (const step of [forgetUploads, removeUnsent, removeStrays]) runGuarded('cleaning', step);
  }

  const timer = setInterval(clean, INTERVAL_MS).unref();
  http.addHook('onReady', async () => clean());
  http.addHook('onClose', async () => clearInterval(timer));
}
