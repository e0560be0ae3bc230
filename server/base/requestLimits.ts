import type { RequestListener, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { FastifyInstance } from 'fastify';
import { Refusal } from './refusal';
import { UsedTime } from './usedTime';

/** Enough to open hundreds of sticker packs in many windows, again and again. Others have their turn in between. */
const ALLOWANCE_MS = 5000;
/** Browsers send the next request once the answer is here. */
const MAX_UNANSWERED_PER_CONNECTION = 16;
/** Far more than the devices of one person send at once. */
const MAX_WAITING = 200;
/** In bytes: several lists of the largest kind, for each of a person's devices. */
const MAX_UNREAD = 64 * 1024 * 1024;
/** A page of long messages holds some megabytes until the last of them is read. */
const STREAM_BYTES = 4 * 1024 * 1024;

interface Person {
  time: UsedTime;
  waiting: (() => void)[];
  unread: number;
}

/** Nobody's requests, however many, hold up the others' or fill the memory. */
export function limitRequests(http: FastifyInstance, maxUnread = MAX_UNREAD): void {
  answerOneByOne(http);
  const people = new Map<string, Person>();

  function personOf(userId: string): Person {
    const person = people.get(userId) ?? { time: new UsedTime(ALLOWANCE_MS), waiting: [], unread: 0 };
    people.set(userId, person);
    return person;
  }

  // Once the body is here: everything costly comes after that.
  http.addHook('preHandler', (request, _reply, done) => {
    if (!request.caller) return done();
    const person = personOf(request.caller.id);
    if (person.waiting.length >= MAX_WAITING) return done(tooManyRequests());
    takeTurn(person, () => (person.unread > maxUnread ? done(tooManyRequests()) : done()));
  });

  http.addHook('onSend', (request, reply, payload, done) => {
    // Counting the bytes of a text takes far longer than turning it into bytes.
    const answer = typeof payload === 'string' ? Buffer.from(payload) : payload;
    // For a connection that is closed already nothing is kept.
    if (request.caller && !reply.raw.closed) {
      const person = personOf(request.caller.id);
      const size = answer instanceof Uint8Array ? answer.length : STREAM_BYTES;
      person.unread += size;
      reply.raw.once('close', () => {
        person.unread -= size;
      });
    }
    done(null, answer);
  });
}

/** One request of a person begins after the other, and whoever's take long waits between them. */
function takeTurn(person: Person, begin: () => void): void {
  person.waiting.push(begin);
  if (person.waiting.length === 1) beginNext(person, 0);
}

/** Pauses for as long as the last request took: new connections are only accepted in between, one at a time. */
function beginNext(person: Person, pauseMs: number): void {
  const { time, waiting } = person;
  const restMs = Math.max(time.restMs(), pauseMs);
  if (restMs >= 1) {
    setTimeout(beginNext, restMs, person, 0);
    return;
  }
  let begunAt = 0;
  setImmediate(() => {
    begunAt = performance.now();
    waiting[0]?.();
  });
  // Between the two only the promises of the first one run, and in them the answer is made.
  setImmediate(() => {
    time.add(begunAt);
    waiting.shift();
    if (waiting.length > 0) beginNext(person, performance.now() - begunAt);
  });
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
      if (!socket.destroyed) for (const handle of handlers) handle(request, response);
    };
    if (open.length > MAX_UNANSWERED_PER_CONNECTION) socket.destroy();
    else if (earlier) earlier.once('close', begin);
    else begin();
  });
}

const tooManyRequests = () => new Refusal(429, 'Слишком много действий сразу. Подождите немного.');
