import type { IncomingMessage } from 'node:http';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { OpenCounts } from './openCounts';
import { Refusal } from './refusal';
import { shareOf } from './shares';

/** In bytes: two of the largest bodies and hundreds of usual ones. */
const MAX_OF_PERSON = 24 * 1024 * 1024;
/** Strangers have a part of their own, so that they take nothing from people who have signed in. */
const MAX_TOGETHER = { people: 256 * 1024 * 1024, strangers: 64 * 1024 * 1024 };
/** What a request takes in memory whatever its body. */
const REQUEST_BYTES = 16 * 1024;
/** Files go straight to disk, through a buffer. */
const STREAMED = /^(?:multipart\/form-data|application\/octet-stream)/i;
const STREAM_BYTES = 128 * 1024;

/** A body may share a very slow line with other transfers. */
const SLOWEST_BYTES_PER_MS = 2;

interface Arriving {
  crowd: keyof typeof MAX_TOGETHER;
  /** A person's device, or the address of strangers. */
  who: string;
  size: number;
  request: IncomingMessage;
}

/**
 * Nobody fills the memory with requests that never end: what is announced counts before it is read. Where all together
 * announce too much, whoever has announced most gives way.
 */
export function limitArrivingBodies(http: FastifyInstance, patienceMs: number): void {
  const announced = new OpenCounts();
  /** The oldest first. */
  const arriving = new Map<Arriving, () => void>();

  function add(one: Arriving): () => void {
    const counts = [one.who, one.crowd].map((key) => announced.open(key, one.size));
    const remove = () => {
      if (arriving.delete(one)) for (const close of counts) close();
    };
    arriving.set(one, remove);
    return remove;
  }

  function cut(one: Arriving): void {
    arriving.get(one)?.();
    one.request.socket.destroy();
  }

  function makeRoom({ crowd, who, size }: Arriving): boolean {
    while (announced.of(who) + size > MAX_OF_PERSON) {
      // Strangers behind one address are many people: none of them keeps the others out with requests that never end.
      const halfSent =
        crowd === 'strangers' && [...arriving.keys()].find((one) => one.who === who && !one.request.complete);
      if (!halfSent) return false;
      cut(halfSent);
    }
    const own = announced.of(who) + size;
    while (announced.of(crowd) + size > MAX_TOGETHER[crowd]) {
      const others = [...arriving.keys()].filter((one) => one.crowd === crowd);
      const most = Math.max(...others.map((one) => announced.of(one.who)));
      const greedy = others.find((one) => announced.of(one.who) === most);
      if (!greedy || most <= own) return false;
      cut(greedy);
    }
    return true;
  }

  http.addHook('preParsing', (request, reply, _payload, done) => {
    const length = announcedLength(request);
    // Whoever has left already holds nothing.
    if (length === 0 || reply.raw.closed) return done();
    const isStreamed = STREAMED.test(request.headers['content-type'] ?? '');
    const one: Arriving = {
      crowd: request.caller ? 'people' : 'strangers',
      who: shareOf(request),
      size: REQUEST_BYTES + (isStreamed ? STREAM_BYTES : length),
      request: request.raw,
    };
    if (!makeRoom(one)) return done(new Refusal(429, 'Слишком много запросов сразу. Подождите немного.'));
    // Until it is answered: a whole body may wait for its turn.
    reply.raw.once('close', add(one));
    if (!isStreamed) endAfter(request, patienceMs + length / SLOWEST_BYTES_PER_MS);
    done();
  });
}

/** The longest that it can be where it isn't said. The route refuses what is longer. */
function announcedLength({ headers, routeOptions }: FastifyRequest): number {
  const longest = routeOptions.bodyLimit;
  return headers['transfer-encoding'] ? longest : Math.min(Number(headers['content-length'] ?? 0), longest);
}

function endAfter({ raw }: FastifyRequest, ms: number): void {
  const timer = setTimeout(() => raw.socket.destroy(), ms);
  raw.once('close', () => clearTimeout(timer));
}
