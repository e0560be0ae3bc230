/*
 * Starts the whole server and takes it down again. startServer creates and locks the data folder,
 * and serve opens the database, builds the HTTP server and the events on top of it, and collects
 * them in one Server object. Each ability in the list receives that object and adds its part
 * before the port is opened. Failure at any of the later steps closes what was opened, and the
 * lock is released last.
 */
import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { accounts } from './accounts/accounts';
import { developers } from './accounts/developers';
import { gallery } from './accounts/gallery';
import { profiles } from './accounts/profiles';
import { CallList } from './base/callList';
import type { Ability, Server, ServerSettings } from './base/context';
import { Database } from './base/database';
import { Events } from './base/events';
import { lockFolder } from './base/folderLock';
import { Hooks } from './base/hooks';
import { createHttp } from './base/http';
import { redirectPlainHttp } from './base/plainHttp';
import { limitConnections } from './base/requestLimits';
import { SentBytes } from './base/sentBytes';
import { serviceSettings } from './base/serviceSettings';
import { sessions } from './base/sessions';
import { hearRequests } from './base/signsOfLife';
import { Vault } from './base/vault';
import { bots } from './bots/bots';
import { calls } from './calls/calls';
import { cloudDisk } from './cloudDisk/cloudDisk';
import { cleaning } from './files/cleaning';
import { downloads } from './files/downloads';
import { files } from './files/files';
import { uploads } from './files/uploads';
import { media } from './media/media';
import { messages } from './messages/messages';
import { polls } from './messages/polls';
import { reactions } from './messages/reactions';
import { receipts } from './messages/receipts';
import { typing } from './messages/typing';
import { page } from './page';
import { friends } from './people/friends';
import { presence } from './people/presence';
import { users } from './people/users';
import { membership } from './rooms/joiningAndLeaving';
import { neededEpochs } from './rooms/neededEpochs';
import { roomSettings } from './rooms/roomSettings';
import { rooms } from './rooms/rooms';
import { secrets } from './rooms/secrets';
import { importSettings } from './stickers/importSettings';
import { stickerImports } from './stickers/imports';
import { stickerPacks } from './stickers/packs';
import { stickers } from './stickers/stickers';
import { updates } from './updates/updates';

/** Everything this server can do. Each brings its own tables, routes and events. */
const ABILITIES: Ability[] = [
  serviceSettings,
  users,
  sessions,
  accounts,
  developers,
  profiles,
  gallery,
  friends,
  presence,
  rooms,
  roomSettings,
  membership,
  secrets,
  messages,
  neededEpochs,
  polls,
  reactions,
  receipts,
  typing,
  calls,
  files,
  uploads,
  downloads,
  cleaning,
  cloudDisk,
  media,
  stickerPacks,
  stickers,
  importSettings,
  stickerImports,
  bots,
  updates,
  page,
];

/**
 * The shared server object together with where it can be reached. Its owner has to call close,
 * which also gives the data folder free.
 */
export interface RunningServer extends Server {
  url: string;
  port: number;
  close(): Promise<void>;
}

export async function startServer(settings: ServerSettings): Promise<RunningServer> {
  // With recursive, a folder that exists is no error. The mode gives access to the owner alone,
  // but applies only to folders created here.
  mkdirSync(settings.dataFolder, { recursive: true, mode: 0o700 });
  const unlock = lockFolder(settings.dataFolder);
  try {
    const server = await serve(settings);
    // The lock is held until everything is closed, and finally releases it even when closing
    // fails. The spread copies the server, so only this outer close knows of the lock.
    return { ...server, close: () => server.close().finally(unlock) };
  } catch (error) {
    unlock();
    throw error;
  }
}

/**
 * The order follows from what each part needs: createHttp takes the database, and Events takes the
 * HTTP server. Both get the same sentBytes, so they share one count.
 */
async function serve(settings: ServerSettings): Promise<RunningServer> {
  const vault = new Vault(settings.dataFolder);
  const database = new Database(join(settings.dataFolder, 'qel.db'));
  const sentBytes = new SentBytes();
  const http = createHttp(settings, database, sentBytes);
  if (settings.tls) redirectPlainHttp(http);
  const events = new Events(http.server, database, sentBytes, settings.maxUnsentBytes);
  limitConnections(http);
  hearRequests(http, events);
  const server: Server = {
    settings,
    database,
    http,
    events,
    vault,
    calls: new CallList(),
    hooks: new Hooks(),
    sentBytes,
    now: settings.now ?? Date.now,
  };

  // Closing the events begins first but is awaited only after the HTTP server has closed, so the
  // two go on side by side. The database comes last, when neither of them is running any more.
  async function close(): Promise<void> {
    const disconnected = events.close();
    await http.close();
    await disconnected;
    database.close();
  }

  try {
    http.get('/api/health', { config: { open: true } }, async () => ({ ok: true }));
    // Abilities run in the order of the list and before listening, because Fastify accepts no new
    // routes afterwards. So no request can meet a half-built server.
    for (const ability of ABILITIES) ability(server);
    // Port 0 lets the system choose a free port, which is why the real one is read from the
    // address below.
    await listen(http, settings.port ?? 0);
  } catch (error) {
    // An ability that throws, or a port that can't be opened, ends here: the database is closed
    // before startServer unlocks the folder and passes the error on.
    await close();
    throw error;
  }
  // The cast holds because listening on a TCP port has succeeded; address() would be null before
  // that.
  const { port } = http.server.address() as AddressInfo;
  return { ...server, url: `${settings.tls ? 'https' : 'http'}://localhost:${port}`, port, close };
}

/** On every address of this machine, also where it knows no IPv6. */
async function listen(http: FastifyInstance, port: number): Promise<void> {
  try {
    await http.listen({ port, host: '::' });
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // Only these two codes speak of a missing IPv6. Others, such as EADDRINUSE for a port in use,
    // would not go away with an IPv4 address and are thrown on.
    if (code !== 'EAFNOSUPPORT' && code !== 'EADDRNOTAVAIL') throw error;
    await http.listen({ port, host: '0.0.0.0' });
  }
}
