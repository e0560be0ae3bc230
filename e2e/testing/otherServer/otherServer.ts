/*
 * Starts a chat server on a free local port and returns its address, a log of requests, its rooms
 * and a way to close it. HTTP routes and socket events share one Context, on which each subject
 * registers its handlers. Known accounts are added before it listens, so their tokens can be
 * looked up from the first connection on.
 */
import type { AddressInfo } from 'node:net';
import fastify from 'fastify';
import { Server as SocketServer } from 'socket.io';
import { accounts } from './accounts';
import { Context, type Habits, type NewAccount, type Refusal } from './context';
import { files } from './files';
import { friends } from './friends';
import { keys } from './keys';
import { messages } from './messages';
import { rooms } from './rooms';

const USUAL: Habits = {
  now: Date.now,
  nameDirectChat: (one, other) => `${one}-${other}`,
  health: { ok: true },
  busyTimes: 0,
};

interface OtherServerOptions extends Partial<Habits> {
  /** Accounts that were there before. */
  accounts?: NewAccount[];
}

/**
 * An honest server that isn't ours: it promises only what every client may expect, and has none of our additions.
 * It keeps everything in memory, and checks few rights.
 */
export async function startOtherServer({ accounts: known = [], ...habits }: OtherServerOptions = {}) {
  const http = fastify({ forceCloseConnections: true });
  // The spread makes a new object, so counting busyTimes down leaves USUAL as it was for the next
  // server.
  const context = new Context(http, new SocketServer(http.server), { ...USUAL, ...habits });
  /** Everything that was asked for, such as "GET /api/rooms". */
  const requests: string[] = [];

  // The hook runs before the route's handler, so requests that are refused later are logged too.
  http.addHook('onRequest', async ({ method, url }) => void requests.push(`${method} ${url}`));
  // Details stand beside the error: a chunk out of order is answered with both error and
  // expectedChunkIndex.
  http.setErrorHandler<Refusal>(({ statusCode = 500, message, details }, _, reply) =>
    reply.code(statusCode).send({ error: message, ...details }),
  );
  http.get('/api/health', async () => context.habits.health);
  for (const subject of [accounts, friends, rooms, keys, messages, files]) subject(context);

  context.channel.use((socket, next) => {
    const { token } = socket.handshake.auth;
    const account = context.accountsByToken.get(token);
    if (!account) return next(new Error('Unauthorized'));
    // Only connections with a known token count: with busyTimes at 2, two of them are turned away
    // and the third gets in.
    if (context.habits.busyTimes > 0) {
      context.habits.busyTimes -= 1;
      return next(new Error('Сервер занят'));
    }
    socket.data.account = account;
    socket.join([account.id, token]);
    next();
  });
  for (const account of known) context.addAccount(account);
  // Port 0 lets the system choose, so the address can be read only after this.
  await http.listen({ port: 0, host: '127.0.0.1' });
  return {
    url: `http://127.0.0.1:${(http.server.address() as AddressInfo).port}`,
    requests,
    rooms: context.rooms,
    async close(): Promise<void> {
      await context.channel.close();
      await http.close();
    },
  };
}

export type OtherServer = Awaited<ReturnType<typeof startOtherServer>>;
