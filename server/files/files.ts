import { randomBytes } from 'node:crypto';
import { closeSync, fsyncSync, mkdirSync, openSync, rm } from 'node:fs';
import { join } from 'node:path';
import type { Caller, Server, ServerSettings } from '../base/context';
import { forbidden, notFound } from '../base/refusal';

const PREFIX = '/uploads/';

export interface FileRow {
  name: string;
  ownerId: string;
  /** By its checked bytes. */
  mime: string;
  /** Pictures, whose random names are their only protection. Attachments belong to messages. */
  isOpen: number;
  createdAt: number;
}

/** What is stored under "/uploads/", and who may read it. */
export function files({ database, settings }: Server): void {
  mkdirSync(uploadFolder(settings), { recursive: true });
  database.migrate('files', [
    `CREATE TABLE files (
       name TEXT PRIMARY KEY,
       ownerId TEXT NOT NULL,
       mime TEXT NOT NULL,
       isOpen INTEGER NOT NULL,
       createdAt INTEGER NOT NULL
     );`,
  ]);
}

export function uploadFolder(settings: Pick<ServerSettings, 'dataFolder'>): string {
  return join(settings.dataFolder, 'uploads');
}

/** A name nobody can guess, with an ending for pictures. */
export function newFileName(prefix = '', ending = ''): string {
  return `${prefix}${randomBytes(16).toString('hex')}${ending}`;
}

export function fileUrl(name: string): string {
  return PREFIX + name;
}

/** Its bytes must be on the disk already. */
export function addFile({ database, settings, now }: Server, file: Omit<FileRow, 'createdAt'>): string {
  const { name, ownerId, mime, isOpen } = file;
  flushFolder(uploadFolder(settings));
  database.run('INSERT INTO files VALUES (?, ?, ?, ?, ?)', name, ownerId, mime, isOpen, now());
  return fileUrl(name);
}

/** The name of a new file is written by itself: a power cut could take it, and leave the bytes. */
export function flushFolder(path: string): void {
  // There a folder can't be opened, and has no need of it.
  if (process.platform === 'win32') return;
  const folder = openSync(path, 'r');
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}

export function findFile({ database }: Server, name: string): FileRow | undefined {
  return database.get<FileRow>('SELECT * FROM files WHERE name = ?', name);
}

/** Its uploader, and the members of rooms with a message that names it. */
export function mayReadAttachment({ database }: Server, file: FileRow, userId: string): boolean {
  if (file.ownerId === userId) return true;
  const sql = `SELECT 1 FROM members WHERE userId = ? AND EXISTS (
                 SELECT 1 FROM messages WHERE fileUrl = ? AND fileUrl <> '' AND roomId = members.roomId
               )`;
  return Boolean(database.get(sql, userId, fileUrl(file.name)));
}

/** For messages: an upload that the sender may read, and hand on. */
export function requireAttachment(server: Server, url: string, caller: Caller): void {
  const file = url.startsWith(PREFIX) && findFile(server, url.slice(PREFIX.length));
  if (!file || file.isOpen) throw notFound('Файл не найден на сервере');
  if (!mayReadAttachment(server, file, caller.id)) throw forbidden('Нет доступа к файлу');
}

/** Voice and video notes are never offered: they are small and must start at once. */
export function offerToColdStorage({ coldStorage }: Server, url: string): void {
  coldStorage?.offer(url.slice(PREFIX.length));
}

/** Called when a message has gone: the file stays while another one names it. */
export function dropAttachment(server: Server, url: string): void {
  if (!url || server.database.get(`SELECT 1 FROM messages WHERE fileUrl = ? AND fileUrl <> ''`, url)) return;
  removeFile(server, url.slice(PREFIX.length));
}

export function dropPicture(server: Server, url: string): void {
  if (url) removeFile(server, url.slice(PREFIX.length));
}

export function removeFile({ database, settings, coldStorage }: Server, name: string): void {
  database.run('DELETE FROM files WHERE name = ?', name);
  // A file that stays behind is cleaned up later.
  database.afterCommit(() => rm(join(uploadFolder(settings), name), () => {}));
  coldStorage?.fileRemoved();
}
