import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { Events } from './events';

const LOOK_EVERY_MS = 1000;
/** A lost packet comes again behind all that waits on a slow line. Nothing pauses for longer there. */
const MAX_PAUSE_MS = 10_000;

interface Progress {
  bytesRead: number;
  movedAt: number;
}

/**
 * On a slow line the answer to a ping waits behind whatever else the device sends, and a photo may take minutes. So
 * everything that comes from a device, by any connection, counts as that answer.
 */
export function hearRequests(http: FastifyInstance, events: Events): void {
  const arriving = new Map<FastifyRequest, Progress>();
  /** Devices that have just connected again while something of theirs was arriving. */
  const waiting = new Map<string, () => void>();

  http.addHook('onRequest', (request, reply, done) => {
    const { caller, method, socket } = request;
    if (caller) events.hear(caller.session);
    if (!caller || method === 'GET') return done();
    arriving.set(request, { bytesRead: socket.bytesRead, movedAt: Date.now() });
    reply.raw.once('close', () => arriving.delete(request));
    done();
  });

  // Counted now and then: whoever listens to a connection's data takes part in its reading, and slows it down.
  const look = setInterval(() => {
    for (const [{ caller, socket }, progress] of arriving) {
      if (socket.bytesRead === progress.bytesRead) continue;
      Object.assign(progress, { bytesRead: socket.bytesRead, movedAt: Date.now() });
      events.hear(caller.session);
      waiting.get(caller.session)?.();
      waiting.delete(caller.session);
    }
  }, LOOK_EVERY_MS).unref();
  http.addHook('onClose', async () => clearInterval(look));

  // A client can't tell by itself whether what has left it is still on a slow line, or lost on a dead one. So it hears at
  // once if something came a moment ago, and again as soon as more has come.
  events.onConnection((socket, { session }) => {
    const isOwn = ([{ caller }, { movedAt }]: [FastifyRequest, Progress]) =>
      caller.session === session && Date.now() - movedAt < MAX_PAUSE_MS;
    const tell = () => events.sendTo([socket], 'upload:arriving');
    if (![...arriving].some(isOwn)) return;
    tell();
    waiting.set(session, tell);
    socket.once('disconnect', () => waiting.get(session) === tell && waiting.delete(session));
  });
}
