import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { MessageType, RoomType } from '../../protocol/records';
import type { AppUpdateInfo } from '../../protocol/release';
import { type RunningServer, startServer } from '../app';
import type { ServerSettings } from '../base/context';
import type { Value } from '../base/database';
import { Fields } from '../base/fields';
import { hashVerifier } from '../base/passwords';
import { uploadFolder } from '../files/files';
import { sendMessage } from '../messages/messages';
import { createUser, VERIFIER_FORMS, type VerifierForm } from '../people/users';
import { createRoom } from '../rooms/rooms';
import { updatesFolder } from '../updates/updates';
import { findOwnPort } from './ownPort';

/** An account that was there before the test, as any version of the client may have left it. */
export interface PreparedAccount extends Partial<Record<VerifierForm, string>> {
  username: string;
  displayName?: string;
  publicKeyJwk?: string;
  encryptedPrivateKey?: string;
  kdfSalt?: string;
  kdfVersion?: number;
  isDev?: boolean;
}

export interface PreparedRoom {
  name: string;
  type?: RoomType;
  keyEpoch?: number;
  /** By username; the first one is the owner. */
  members: Record<string, PreparedSecrets>;
  messages?: { from: string; text: string; type?: MessageType; keyEpoch?: number }[];
}

interface PreparedSecrets {
  encryptedCode?: string;
  invitedEncryptedCode?: string;
  inviterPublicKeyJwk?: string;
  encryptedKeyHistory?: string;
}

export interface TestServerOptions extends Partial<ServerSettings> {
  accounts?: PreparedAccount[];
  rooms?: PreparedRoom[];
}

/** No title look-up and no installed program may take a test beyond this machine. */
const OFFLINE: Partial<ServerSettings> = {
  resolveHost: async (host) => (host === 'localhost' ? ['127.0.0.1'] : []),
  ytDlp: 'yt-dlp-is-not-installed',
  cloudDiskApiUrl: 'http://127.0.0.1:1',
  cloudDiskOAuthUrl: 'http://127.0.0.1:1',
};

/** The real server on a free port, with a folder of its own. */
export async function startTestServer({ accounts = [], rooms = [], ...settings }: TestServerOptions = {}) {
  const dataFolder = settings.dataFolder ?? mkdtempSync(join(tmpdir(), 'qel-'));
  let raisedRelease: AppUpdateInfo = {};
  settings.overrideRelease ??= () => raisedRelease;
  // Room bots answer only when asked, unless a test wants otherwise.
  settings.random ??= () => 1;
  const launch = (port?: number) => startServer({ passwordCost: 2, ...OFFLINE, ...settings, dataFolder, port });
  let running = await launch(settings.port ?? (await findOwnPort()));
  const { url, port } = running;
  const ids = new Map<string, string>();
  for (const account of accounts) ids.set(account.username, await prepareAccount(running, account));
  for (const room of rooms) prepareRoom(running, room, ids);

  /** What lies in the upload folder. */
  function uploads(): { name: string; bytes: Buffer }[] {
    const folder = uploadFolder({ dataFolder });
    return readdirSync(folder).flatMap((name) => {
      const bytes = readIfThere(join(folder, name));
      return bytes ? [{ name, bytes }] : [];
    });
  }

  /** What the database holds. */
  function rows<Row = Record<string, unknown>>(sql: string, ...values: Value[]): Row[] {
    return running.database.all<Row>(sql, ...values);
  }

  return {
    url,
    port,
    dataFolder,
    /** Ids of the prepared accounts, by username. */
    ids,
    rows,
    uploads,

    /** So many more of a message, each a moment older. To send them would take minutes. */
    copyMessage(id: string, count: number): void {
      const columns = 'roomId, senderId, type, text, fileUrl, fileName, fileSize, fileMime, duration';
      running.database.run(
        `WITH RECURSIVE copies (number) AS (SELECT 1 UNION ALL SELECT number + 1 FROM copies WHERE number < ?)
         INSERT INTO messages (id, ${columns}, createdAt)
           SELECT id || number, ${columns}, createdAt - number FROM copies JOIN messages ON id = ?`,
        count,
        id,
      );
    },

    /** The tables and files in which somebody with the data folder could read this text. */
    findTraces(text: string): string[] {
      const tables = rows<{ name: string }>(`SELECT name FROM sqlite_schema WHERE type = 'table'`);
      const inTables = tables.filter(({ name }) => JSON.stringify(rows(`SELECT * FROM "${name}"`)).includes(text));
      const inFiles = uploads().filter(({ name, bytes }) => name.includes(text) || bytes.includes(text));
      return [...inTables, ...inFiles].map(({ name }) => name);
    },

    /** The same byte by byte, in the whole folder: also what was deleted, or lies in the database's journal. */
    findRawTraces(text: string): string[] {
      const files = readdirSync(dataFolder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
      return files
        .filter((file) => readIfThere(join(file.parentPath, file.name))?.includes(text))
        .map(({ name }) => name);
    },

    /** From now on the release record has these fields in place of the build's own. */
    raiseRelease(fields: AppUpdateInfo): void {
      raisedRelease = fields;
    },

    /** Puts a file into the folder of updates, as the server's owner does. */
    putUpdateFile(name: string, bytes: Uint8Array | string, signature?: string): void {
      const folder = updatesFolder({ ...settings, dataFolder });
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, name), bytes);
      if (signature) writeFileSync(join(folder, `${name}.sig`), signature);
    },

    /** Cuts the event channel of one person, or of all, as a broken network does. Clients connect again. */
    dropConnections(userId?: string): void {
      for (const socket of running.events.connections(userId)) cut(socket.conn.transport);
    },

    /** The events that the server listens to on an open connection. */
    eventNames(): string[] {
      const names = running.events.connections().flatMap((socket) => socket.eventNames().map(String));
      return [...new Set(names)].filter((name) => name !== 'disconnect' && name !== 'error');
    },

    /** Nobody reaches the server until `start`. */
    stop: () => running.close(),
    async start(): Promise<void> {
      running = await launch(port);
    },
    /** Comes back with the same address and data. */
    async restart(): Promise<void> {
      await running.close();
      running = await launch(port);
    },

    /** Ends it and removes its folder. */
    async close(): Promise<void> {
      await running.close();
      rmSync(dataFolder, { recursive: true, force: true });
    },
  };
}

export type TestServer = Awaited<ReturnType<typeof startTestServer>>;

/** The server removes files in the background: one may go between a look into its folder and one into the file. */
function readIfThere(path: string): Buffer | null {
  try {
    return readFileSync(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** Without a goodbye: the client sees a lost connection and tries again. */
function cut(transport: object): void {
  const { socket, close } = transport as { socket?: { terminate(): void }; close(): void };
  if (socket) socket.terminate();
  else close.call(transport);
}

async function prepareAccount(server: RunningServer, account: PreparedAccount): Promise<string> {
  const verifierForm = VERIFIER_FORMS.find((form) => account[form]) ?? 'authHash';
  const id = createUser(server, {
    username: account.username,
    displayName: account.displayName ?? account.username,
    publicKeyJwk: account.publicKeyJwk ?? '',
    encryptedPrivateKey: account.encryptedPrivateKey ?? '',
    kdfSalt: account.kdfSalt ?? '',
    kdfVersion: account.kdfVersion ?? 4,
    verifierForm,
    verifier: await hashVerifier(account[verifierForm] ?? '', 2),
  });
  server.database.run('UPDATE users SET isDev = ? WHERE id = ?', account.isDev ?? false, id);
  return id;
}

function prepareRoom(server: RunningServer, room: PreparedRoom, ids: Map<string, string>): void {
  const { database } = server;
  const idOf = (username: string) => ids.get(username) ?? '';
  const people = Object.entries(room.members);
  const createdBy = idOf(people[0]?.[0] ?? '');
  const { name, type = 'text', keyEpoch = 1 } = room;
  const roomId = createRoom(
    server,
    { type, name, createdBy },
    people.map(([username]) => idOf(username)),
  );
  database.run('UPDATE rooms SET keyEpoch = ? WHERE id = ?', keyEpoch, roomId);
  for (const [username, secrets] of people) {
    database.run(
      `UPDATE members SET encryptedCode = ?, invitedEncryptedCode = ?, inviterPublicKeyJwk = ?, encryptedKeyHistory = ?
         WHERE roomId = ? AND userId = ?`,
      secrets.encryptedCode ?? '',
      secrets.invitedEncryptedCode ?? '',
      secrets.inviterPublicKeyJwk ?? '',
      secrets.encryptedKeyHistory ?? '',
      roomId,
      idOf(username),
    );
  }
  for (const { from, ...message } of room.messages ?? []) {
    sendMessage(server, { id: idOf(from), session: '' }, new Fields({ type: 'text', keyEpoch, ...message, roomId }));
  }
}
