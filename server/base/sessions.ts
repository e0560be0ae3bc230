/*
 * Keeps sign-ins as rows keyed by the hash of a random token. The token itself goes out once, when
 * a session opens; a later lookup hashes what it is given and yields a caller whose `session` is
 * that hash. Ending a session takes this hash too, not the token, to delete the row and disconnect
 * the event channel.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { Caller, Server } from './context';
import type { Database } from './database';

export function sessions({ database }: Server): void {
  database.migrate('sessions', [
    `CREATE TABLE sessions (
       tokenHash TEXT PRIMARY KEY,
       userId TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
       createdAt INTEGER NOT NULL
     ) WITHOUT ROWID;
     CREATE INDEX sessionsByUser ON sessions (userId);`,
  ]);
}

/** Gives the token, of which only a hash is kept. */
export function openSession({ database, now }: Server, userId: string): string {
  const token = randomBytes(32).toString('base64url');
  database.run('INSERT INTO sessions VALUES (?, ?, ?)', hashToken(token), userId, now());
  return token;
}

export function findCaller(database: Database, token: unknown): Caller | null {
  if (typeof token !== 'string' || token === '') return null;
  const session = hashToken(token);
  const found = database.get<{ userId: string }>('SELECT userId FROM sessions WHERE tokenHash = ?', session);
  return found ? { id: found.userId, session } : null;
}

export function endSession({ database, events }: Server, session: string): void {
  database.run('DELETE FROM sessions WHERE tokenHash = ?', session);
  events.disconnect(session);
}

/** Ends an account's sessions, except the caller's, and tells them why. */
export function endSessions(
  server: Server,
  userId: string,
  reason: 'auth:deleted' | 'auth:password-changed' | 'auth:password-reset' | null,
  except?: Caller,
): void {
  const open = server.database.all<{ tokenHash: string }>('SELECT tokenHash FROM sessions WHERE userId = ?', userId);
  // Told before the loop, since a channel that is already disconnected could no longer hear the
  // reason.
  if (reason) server.events.sendExcept(except, [userId], reason);
  for (const { tokenHash } of open) {
    if (tokenHash !== except?.session) endSession(server, tokenHash);
  }
}

/**
 * Without a salt, since the row is looked up by this value: the same token has to give the same
 * hash.
 */
function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('base64url');
}
