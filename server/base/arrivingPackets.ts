import type { Server as HttpServer, IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import type { Server, Socket } from 'socket.io';
import type { WebSocket } from 'ws';
import { answerPing, MAX_PAUSE_MS } from './connectionLimits';
import { OpenCounts } from './openCounts';
import { addressOf } from './shares';
import type { Turns } from './turns';

type Connection = Socket['conn'];
/** As the event channel leaves it. */
type ChannelRequest = IncomingMessage & { _query?: { sid?: string }; websocket?: WebSocket };

/** In bytes, of all devices: hundreds of long letters on slow lines. */
const MAX_TOGETHER = 128 * 1024 * 1024;
/** What each piece takes in memory beside its content. */
const PIECE_BYTES = 512;
/** Before a device has signed in: its token, in a few pieces. */
const MAX_GREETING = 16 * 1024;

interface Arriving {
  /** A person, or the address of somebody who hasn't signed in. */
  who: string;
  size: number;
  request: ChannelRequest;
}

/**
 * What a device sends stays in memory until the last piece of it is here, which may be never. It may come as slowly as
 * it likes. Only where all devices together take too much memory with that, whoever takes most gives way.
 */
export function limitArrivingPackets(
  http: HttpServer,
  { engine }: Server,
  turns: Turns,
  personAt: (connection: Connection) => string | undefined,
): void {
  const { clients } = engine as unknown as { clients: Record<string, Connection> };
  const arriving = new Set<Arriving>();
  let together = 0;

  function forget(one: Arriving): void {
    if (!arriving.delete(one)) return;
    together -= one.size;
    one.size = 0;
  }

  function cut(one: Arriving): void {
    forget(one);
    one.request.socket.destroy();
  }

  function makeRoom(): void {
    const held = new OpenCounts();
    for (const { who, size } of arriving) held.open(who, size);
    const most = Math.max(...[...arriving].map(({ who }) => held.of(who)));
    for (const one of arriving) if (held.of(one.who) === most) cut(one);
  }

  /** Returns what to call when all is here, before it is read, and when nothing of it waits any more. */
  function watch(source: Readable, request: ChannelRequest, connection: Connection) {
    const one: Arriving = { who: '', size: 0, request };
    source.on('data', (piece: Buffer) => {
      if (request.socket.destroyed) return;
      // On a slow line the answer to a ping waits behind a long letter, and photos take their part of the line too.
      answerPing(connection);
      const person = personAt(connection);
      one.who = person ?? addressOf(request);
      one.size += piece.length + PIECE_BYTES;
      together += piece.length + PIECE_BYTES;
      arriving.add(one);
      if (!person && one.size > MAX_GREETING) cut(one);
      else if (together > MAX_TOGETHER) makeRoom();
    });
    const charge = () => {
      const person = personAt(connection);
      const begunAt = performance.now();
      if (person) process.nextTick(() => turns.charge(person, begunAt));
    };
    return { charge, end: () => forget(one) };
  }

  // A polling device sends all that it has saved up in one request.
  engine.use((request: ChannelRequest, response: ServerResponse, next: () => void) => {
    const connection = clients[request._query?.sid ?? ''];
    if (request.method !== 'POST' || !connection) return next();
    const begin = () => {
      if (request.destroyed) return;
      const { charge, end } = watch(request, request, connection);
      // Until it is answered: what has arrived may wait for its turn.
      request.once('close', () => (response.closed ? end() : response.once('close', end)));
      // Not before the event channel listens too.
      request.pause().once('end', charge);
      setImmediate(() => request.resume());
      next();
    };
    const rest = turns.restOf(personAt(connection) ?? '');
    if (rest > 0) setTimeout(begin, Math.min(rest, MAX_PAUSE_MS)).unref();
    else begin();
  });
  http.on('upgrade', (request: ChannelRequest) => {
    // Once the event channel has taken it: nothing may arrive before.
    setImmediate(() => {
      const { socket, websocket, _query } = request;
      const connection = clients[_query?.sid ?? ''] ?? Object.values(clients).find((one) => one.request === request);
      if (!websocket || !connection) return;
      const { charge, end } = watch(socket, request, connection);
      socket.once('close', end);
      websocket.prependListener('message', charge).prependListener('message', end);
    });
  });
}
