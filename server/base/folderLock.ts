import { accessSync, constants, readdirSync } from 'node:fs';
import { join } from 'node:path';
import Libsql from 'libsql';

/** What the server writes itself. Update files and certificates may be another user's. */
const WRITTEN = /^(?:qel\..*|uploads|parties)$/;

/**
 * Keeps a second server out of the data folder, until the returned function is called. The lock is an open
 * transaction on an empty database: the system releases it however the process ends, so it is never stale.
 */
export function lockFolder(folder: string): () => void {
  const names = readdirSync(folder).filter((name) => WRITTEN.test(name));
  // A file that can only be read can't be locked either, and the database wouldn't complain.
  for (const name of ['.', ...names]) accessSync(join(folder, name), constants.R_OK | constants.W_OK);
  const lock = new Libsql(join(folder, 'qel.lock'));
  try {
    lock.exec('PRAGMA busy_timeout = 0; PRAGMA journal_mode = OFF; BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    throw new Error(`The data folder ${folder} is in use by another server: stop it, or choose another with --data.`);
  }
  return () => void lock.close();
}
