import { statSync } from 'node:fs';
import { join } from 'node:path';
import type { Server } from '../base/context';
import { uploadFolder } from '../files/files';

export interface MovedFile {
  /** The whole path on the disk: folder and root may be changed later. */
  path: string;
  size: number;
}

export interface LocalFile {
  name: string;
  size: number;
}

/**
 * `cloudFiles` has a row for everything that may lie on the disk, written before the first byte is sent. A row loses
 * its name in the same transaction that deletes its file here, and then stands for a pending deletion.
 * `cloudQueue` holds the files that are still to be moved.
 */
export function migrateCloudFiles({ database }: Server): void {
  database.migrate('cloudDisk', [
    `CREATE TABLE cloudFiles (
       path TEXT PRIMARY KEY,
       name TEXT UNIQUE REFERENCES files ON DELETE SET NULL,
       size INTEGER NOT NULL,
       isConfirmed INTEGER NOT NULL DEFAULT 0,
       dueAt INTEGER NOT NULL DEFAULT 0,
       failures INTEGER NOT NULL DEFAULT 0,
       error TEXT
     );
     CREATE TABLE cloudQueue (
       name TEXT PRIMARY KEY REFERENCES files ON DELETE CASCADE,
       dueAt INTEGER NOT NULL DEFAULT 0,
       failures INTEGER NOT NULL DEFAULT 0,
       error TEXT
     );
     CREATE INDEX cloudQueueByTime ON cloudQueue (dueAt);`,
  ]);
}

export function findMovedFile({ database }: Server, name: string): MovedFile | undefined {
  return database.get<MovedFile>('SELECT path, size FROM cloudFiles WHERE name = ? AND isConfirmed', name);
}

export function movedTotals({ database }: Server): { cloudCount: number; cloudBytes: number } {
  const sql = 'SELECT count(*) AS count, total(size) AS bytes FROM cloudFiles WHERE name IS NOT NULL AND isConfirmed';
  const totals = database.get<{ count: number; bytes: number }>(sql);
  return { cloudCount: totals?.count ?? 0, cloudBytes: totals?.bytes ?? 0 };
}

/** The attachments of messages of the type "file" that haven't been moved. */
export function localOrdinaryFiles(server: Server): LocalFile[] {
  const rows = server.database.all<{ name: string }>(
    `SELECT name FROM files WHERE NOT isOpen
       AND EXISTS (SELECT 1 FROM messages WHERE fileUrl = '/uploads/' || name AND fileUrl <> '' AND type = 'file')
       AND NOT EXISTS (SELECT 1 FROM cloudFiles WHERE cloudFiles.name = files.name AND isConfirmed)`,
  );
  return rows.flatMap(({ name }) => findLocalFile(server, name) ?? []);
}

export function findLocalFile(server: Server, name: string): LocalFile | undefined {
  const stats = statSync(localPath(server, name), { throwIfNoEntry: false });
  return stats && { name, size: stats.size };
}

export function localPath({ settings }: Server, name: string): string {
  return join(uploadFolder(settings), name);
}

export function totalSize(files: LocalFile[]): number {
  return files.reduce((sum, { size }) => sum + size, 0);
}
