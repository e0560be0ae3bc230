import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { Readable } from 'node:stream';
import type { FastifyInstance } from 'fastify';
import { OpenCounts } from './openCounts';
import { originOf } from './plainHttp';
import { type Refusal, tooManyAtOnce } from './refusal';
import type { SentBytes } from './sentBytes';
import { addressOf, networkOf } from './shares';
import { Turns } from './turns';

/** Enough to open hundreds of sticker packs in many windows, again and again. Others have their turn in between. */
const ALLOWANCE_MS = 5000;
/** From one address, which may be a whole school's. */
const MAX_CONNECTIONS = 2000;
/** Browsers send the next request once the answer is here. */
const MAX_UNANSWERED_PER_CONNECTION = 16;
/** Far more than a device sends at once. */
const MAX_WAITING = 200;
/** In bytes, of one device: several lists of the largest kind. All of a person's together may leave twice as much. */
const MAX_UNREAD = 64 * 1024 * 1024;
/** Of files that are being sent. Only a crowd, or somebody who reads none of them, has as many. */
const MANY_FILES = 100;
const TOO_MANY_FILES = 1000;
/** Players stop while somebody has paused them, and ask again if their connection has ended. */
const MAX_STOPPED_FILES = 300;

let openFiles = 0;

/** Large pieces of a file are twice as fast. But two of them stay in memory while the reader stops. */
export function filePieceBytes(): number {
  if (openFiles < MANY_FILES) return 512 * 1024;
  return openFiles < TOO_MANY_FILES ? 64 * 1024 : 16 * 1024;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Goes on for somebody who has sent others too much: it may be a thief with their token. */
    evenInFlood?: boolean;
  }
}

/** Nobody's requests, however many, hold up the others' or fill the memory. */
export function limitRequests(http: FastifyInstance, sentBytes: SentBytes, maxUnread = MAX_UNREAD): void {
  const turns = new Turns(ALLOWANCE_MS, MAX_WAITING);
  const unread = new OpenCounts();
  /** Files of which nothing has left for long, the longest first. */
  const stopped = new Set<ServerResponse>();

  function watchFile(answer: ServerResponse): void {
    openFiles += 1;
    answer.on('timeout', () => {
      const [longest] = stopped.add(answer);
      if (!longest || stopped.size <= MAX_STOPPED_FILES) return;
      stopped.delete(longest);
      longest.destroy();
    });
    answer.on('drain', () => stopped.delete(answer));
    answer.once('close', () => {
      openFiles -= 1;
      stopped.delete(answer);
    });
  }

  // Once the body is here: everything costly comes after that.
  http.addHook('preHandler', (request, _reply, done) => {
    const { caller, method, routeOptions } = request;
    if (!caller) return done();
    const onlyReads = method === 'GET' || method === 'HEAD';
    const begin = () => {
      if (unread.of(caller.session) > maxUnread || unread.of(caller.id) > 2 * maxUnread) return done(tooManyAtOnce());
      try {
        if (!onlyReads && !routeOptions.config.evenInFlood) sentBytes.requireRest(caller.id);
      } catch (error) {
        return done(error as Refusal);
      }
      sentBytes.actAs(caller.id, done);
    };
    if (!turns.enqueue(caller.id, begin, 1, caller.session)) done(tooManyAtOnce());
  });

  http.addHook('onSend', (request, reply, payload, done) => {
    // Counting the bytes of a text takes far longer than turning it into bytes.
    const answer = typeof payload === 'string' ? Buffer.from(payload) : payload;
    // For a connection that is closed already nothing is kept.
    if (reply.raw.closed) return done(null, answer);
    if (payload instanceof Readable) watchFile(reply.raw);
    else if (request.caller && answer instanceof Uint8Array) {
      const { id, session } = request.caller;
      for (const key of [id, session]) reply.raw.once('close', unread.open(key, answer.length));
    }
    done(null, answer);
  });
}

/** What comes before all other limits. It must be called once the event channel listens too, to count for both. */
export function limitConnections(http: FastifyInstance): void {
  countConnections(http);
  answerOneByOne(http);
}

/**
 * The system gives this process only so many, and each takes some memory before it has asked for anything. Those of a
 * proxy count for whomever it serves with them just then.
 */
function countConnections({ server }: FastifyInstance): void {
  const open = new OpenCounts();
  /** By where they come from: with https, a request has another socket than the one that was accepted. */
  const counters = new Map<string, (address: string) => void>();
  server.on('connection', (socket: Socket) => {
    const origin = originOf(socket);
    let counted = '';
    let close = () => {};
    const countFor = (address: string) => {
      if (address === counted) return;
      if (open.of(address) >= MAX_CONNECTIONS) return void socket.destroy();
      close();
      close = open.open(address);
      counted = address;
    };
    counters.set(origin, countFor);
    socket.once('close', () => {
      close();
      if (counters.get(origin) === countFor) counters.delete(origin);
    });
    countFor(networkOf(socket.remoteAddress ?? ''));
  });
  const countRequest = (request: IncomingMessage) => counters.get(originOf(request.socket))?.(addressOf(request));
  server.prependListener('request', countRequest).prependListener('upgrade', countRequest);
}

/**
 * Hundreds of requests fit into one packet, and nothing else runs until all of them are taken apart. For each that had
 * begun, the start of its answer would wait in memory until those before it are read.
 */
function answerOneByOne({ server }: FastifyInstance): void {
  const unanswered = new WeakMap<Socket, ServerResponse[]>();
  const handlers = server.listeners('request') as RequestListener[];
  server.removeAllListeners('request');
  server.on('request', (request, response) => {
    const { socket } = request;
    // What had come before it was closed arrives all the same.
    if (socket.destroyed) return;
    const open = unanswered.get(socket) ?? [];
    const earlier = open.at(-1);
    open.push(response);
    unanswered.set(socket, open);
    response.once('close', () => open.shift());
    const begin = () => {
      for (const handle of handlers) if (!socket.destroyed) handle(request, response);
    };
    if (open.length > MAX_UNANSWERED_PER_CONNECTION) socket.destroy();
    else if (earlier) earlier.once('close', begin);
    else begin();
  });
}
