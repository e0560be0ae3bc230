/*
 * Keeps the accounts: their tables, lookups, checks, and the forms in which an account is sent
 * out. A row leaves through listedUser, publicUser or ownUser, each of which builds on the one
 * before, and none of them passes on the verifier. Lookups by name compare exactly, so names have
 * to go through normalizeUsername first. The functions that begin with "require" throw a refusal,
 * so code after them can rely on what they checked.
 */
import { randomUUID } from 'node:crypto';
import type { OwnUser, User } from '../../protocol/records';
import type { Caller, Server } from '../base/context';
import type { Database } from '../base/database';
import type { Fields } from '../base/fields';
import { badRequest, clash, forbidden, notFound } from '../base/refusal';
import { profileAudience } from './audience';
import { restoreStyle } from './profileStyle';

/** Which of the verifiers an account holds: those of older clients give way at the next sign-in. */
export const VERIFIER_FORMS = ['authHash', 'legacyAuthHash', 'legacyV1Hash'] as const;
export type VerifierForm = (typeof VERIFIER_FORMS)[number];

/**
 * A row as the database holds it: style and media are JSON text, and the flags are 0 or 1. Whether
 * someone is online isn't stored; listedUser asks the connections for it.
 */
export interface UserRow extends Omit<OwnUser, 'profileStyle' | 'profileMedia' | 'online' | 'isDev' | 'isBot'> {
  profileStyle: string;
  /** That of the style. */
  frameId: string;
  profileMedia: string;
  isDev: number;
  isBot: number;
  verifierForm: VerifierForm;
  verifier: string;
}

/** What lists show of an account. Whole rows take several times longer to read. */
export const LISTED_COLUMNS =
  'users.id, username, displayName, avatarUrl, frameId, lastSeen, isDev, isBot, users.publicKeyJwk';

export type ListedUserRow = Pick<
  UserRow,
  'id' | 'username' | 'displayName' | 'avatarUrl' | 'frameId' | 'lastSeen' | 'isDev' | 'isBot' | 'publicKeyJwk'
>;

/**
 * What has to be supplied for a new account. createUser adds the id, the search text and the time,
 * and the remaining columns have defaults.
 */
export type NewUser = Pick<
  UserRow,
  | 'username'
  | 'displayName'
  | 'publicKeyJwk'
  | 'encryptedPrivateKey'
  | 'kdfSalt'
  | 'kdfVersion'
  | 'verifierForm'
  | 'verifier'
>;

const MAX_NAME_LENGTH = 100;
/** It stands in every list that shows its owner. Clients make 150 characters. */
export const MAX_PUBLIC_KEY_LENGTH = 1024;

export function users({ database }: Server): void {
  // The order matters: restoreStyles writes frameId, so it has to come after the step that adds
  // this column.
  database.migrate('users', [
    `CREATE TABLE users (
       id TEXT PRIMARY KEY,
       username TEXT NOT NULL UNIQUE,
       displayName TEXT NOT NULL,
       -- Both names in lower case: the database itself folds only Latin letters.
       searchText TEXT NOT NULL,
       avatarUrl TEXT NOT NULL DEFAULT '',
       avatarOriginalUrl TEXT NOT NULL DEFAULT '',
       bannerUrl TEXT NOT NULL DEFAULT '',
       bgUrl TEXT NOT NULL DEFAULT '',
       statusText TEXT NOT NULL DEFAULT '',
       profileStyle TEXT NOT NULL DEFAULT '{}',
       profileMedia TEXT NOT NULL DEFAULT '[]',
       lastSeen INTEGER NOT NULL,
       isDev INTEGER NOT NULL DEFAULT 0,
       isBot INTEGER NOT NULL DEFAULT 0,
       publicKeyJwk TEXT NOT NULL,
       encryptedPrivateKey TEXT NOT NULL,
       kdfSalt TEXT NOT NULL,
       kdfVersion INTEGER NOT NULL,
       verifierForm TEXT NOT NULL,
       verifier TEXT NOT NULL
     );
     -- Whose messages outlive the account.
     CREATE TABLE formerUsers (
       id TEXT PRIMARY KEY,
       username TEXT NOT NULL,
       displayName TEXT NOT NULL
     );`,
    'ALTER TABLE formerUsers ADD COLUMN isBot INTEGER NOT NULL DEFAULT 0',
    `ALTER TABLE users ADD COLUMN frameId TEXT NOT NULL DEFAULT ''`,
    () => restoreStyles(database),
  ]);
}

/** Some at a time: all of them may not fit into memory. */
function restoreStyles(database: Database, after = 0): void {
  // Goes on from the last rowid instead of skipping a number of rows: those reset to '{}' drop out
  // of the condition, which would shift such a count and pass over others. With 2500 styled rows,
  // the batches hold 1000, 1000 and 500, and an empty one ends the work.
  const some = database.all<{ place: number; stored: string }>(
    `SELECT rowid AS place, profileStyle AS stored FROM users
       WHERE rowid > ? AND profileStyle <> '{}' ORDER BY rowid LIMIT 1000`,
    after,
  );
  for (const { place, stored } of some) {
    const { profileStyle, frameId } = restoreStyle(stored);
    // If the text stays as it is and names no frame, the row is already right, since the new
    // column starts out empty.
    if (profileStyle !== stored || frameId)
      database.run('UPDATE users SET profileStyle = ?, frameId = ? WHERE rowid = ?', profileStyle, frameId, place);
  }
  const last = some.at(-1);
  if (last) restoreStyles(database, last.place);
}

export function findUser({ database }: Server, id: string): UserRow | undefined {
  return database.get<UserRow>('SELECT * FROM users WHERE id = ?', id);
}

export function findUserByName({ database }: Server, username: string): UserRow | undefined {
  return database.get<UserRow>('SELECT * FROM users WHERE username = ?', username);
}

export function requireUser(server: Server, id: string): UserRow {
  const user = findUser(server, id);
  if (!user) throw notFound('Пользователь не найден');
  return user;
}

/** For all that can't be done with a bot: its account exists only as a member of its one room. */
export function requirePerson(server: Server, id: string): UserRow {
  const user = requireUser(server, id);
  if (user.isBot) throw forbidden('Это AI-бот: он общается только в своей беседе');
  return user;
}

export function requireSelf(caller: Caller, userId: string): void {
  if (caller.id !== userId) throw forbidden();
}

/**
 * Reads the account anew at each call instead of relying on the caller's record, so a changed flag
 * counts from the next check. An account that no longer exists is no developer's.
 */
export function isDeveloper(server: Server, caller: Caller): boolean {
  return findUser(server, caller.id)?.isDev === 1;
}

export function requireDeveloper(server: Server, caller: Caller): void {
  if (!isDeveloper(server, caller)) throw forbidden('Это могут только разработчики');
}

/**
 * JSON.parse throws on broken text, so both columns must hold valid JSON; one bad row would fail
 * the whole list it is in.
 */
export function publicUser(server: Server, row: UserRow): User {
  const { avatarOriginalUrl, bannerUrl, bgUrl, statusText } = row;
  const profileStyle = JSON.parse(row.profileStyle);
  const profileMedia = JSON.parse(row.profileMedia);
  // The spread has to come first: listedUser leaves these fields blank, and the values after it
  // replace the blanks.
  return { ...listedUser(server, row), avatarOriginalUrl, bannerUrl, bgUrl, statusText, profileStyle, profileMedia };
}

/** For lists that strangers can fill. The rest is loaded when the profile is opened. */
export function listedUser({ events }: Server, row: ListedUserRow): User {
  // Fields that are left out are blank rather than missing, so the result has the same shape as a
  // full profile. Of the style only the frame remains: a frameId of 'gold' gives { frameId: 'gold'
  // }.
  return {
    id: row.id,
    username: row.username,
    displayName: row.displayName,
    avatarUrl: row.avatarUrl,
    avatarOriginalUrl: '',
    bannerUrl: '',
    bgUrl: '',
    statusText: '',
    profileStyle: row.frameId ? { frameId: row.frameId } : {},
    profileMedia: [],
    online: events.isOnline(row.id),
    lastSeen: row.lastSeen,
    isDev: row.isDev === 1,
    isBot: row.isBot === 1,
    publicKeyJwk: row.publicKeyJwk,
  };
}

/** Only for the person itself. */
export function ownUser(server: Server, id: string): OwnUser {
  const row = requireUser(server, id);
  const { encryptedPrivateKey, kdfSalt, kdfVersion } = row;
  return { ...publicUser(server, row), encryptedPrivateKey, kdfSalt, kdfVersion };
}

/** Tells everybody who sees this person about the changed record. */
export function announceProfile(server: Server, userId: string): void {
  // One public record goes to the whole audience, the person's own devices included, so it must
  // not carry the key fields of ownUser. If the account is gone, requireUser throws before
  // anything is sent.
  server.events.send(profileAudience(server, userId), 'user:updated', publicUser(server, requireUser(server, userId)));
}

/**
 * Expects a normalized username that requireFreeName has let through. The UNIQUE column would stop
 * a duplicate too, but with a database error instead of a refusal that people can read.
 */
export function createUser(server: Server, user: NewUser): string {
  const id = randomUUID();
  server.database.run(
    `INSERT INTO users (id, username, displayName, searchText, lastSeen, publicKeyJwk, encryptedPrivateKey,
       kdfSalt, kdfVersion, verifierForm, verifier) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    user.username,
    user.displayName,
    searchText(user.username, user.displayName),
    server.now(),
    user.publicKeyJwk,
    user.encryptedPrivateKey,
    user.kdfSalt,
    user.kdfVersion,
    user.verifierForm,
    user.verifier,
  );
  return id;
}

/** Keeps what the account's messages show of their sender. */
export function deleteUser({ database }: Server, id: string): void {
  // The copy has to come before the DELETE, as it reads the row that goes. Values are matched by
  // position: isBot is last because a later migration added it to formerUsers.
  database.run('INSERT INTO formerUsers SELECT id, username, displayName, isBot FROM users WHERE id = ?', id);
  database.run('DELETE FROM users WHERE id = ?', id);
}

export function renameUser(server: Server, id: string, username: string, displayName: string): void {
  // Passing the person's own id lets them change just the display name and keep the username. The
  // search text is written in the same statement, or searches would still go by the old names.
  requireFreeName(server, username, id);
  server.database.run(
    'UPDATE users SET username = ?, displayName = ?, searchText = ? WHERE id = ?',
    username,
    displayName,
    searchText(username, displayName),
    id,
  );
}

export function requireFreeName(server: Server, username: string, exceptId = ''): void {
  const holder = findUserByName(server, username);
  if (holder && holder.id !== exceptId) throw clash('Этот username уже занят');
}

/** As people type it: " @Name " is "name". */
export function normalizeUsername(typed: string): string {
  return typed.normalize('NFKC').trim().replace(/^@/, '').toLowerCase();
}

export function readUsername(body: Fields): string {
  const username = normalizeUsername(body.text('username', MAX_NAME_LENGTH));
  if (!/^[\p{L}\p{N}_.-]{2,32}$/u.test(username)) {
    throw badRequest('Username: от 2 до 32 букв, цифр и знаков «_», «.», «-»');
  }
  return username;
}

export function readDisplayName(body: Fields): string {
  return body.text('displayName', MAX_NAME_LENGTH, 'Слишком длинное имя').trim();
}

/**
 * Only the display name is lowered here, as the username already is. The line break keeps the two
 * apart: "anna" and "Bell" don't contain "annabell".
 */
function searchText(username: string, displayName: string): string {
  return `${username}\n${displayName.toLowerCase()}`;
}
