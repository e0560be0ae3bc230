import type { IncomingMessage } from 'node:http';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { OpenCounts } from './openCounts';
import { Refusal } from './refusal';
import { type Share, shareOf } from './shares';

/** In bytes: two of the largest bodies and hundreds of usual ones. */
const MAX_OF_DEVICE = 24 * 1024 * 1024;
const MAX_OF_PERSON = 2 * MAX_OF_DEVICE;
/** Strangers have a part of their own, so that they take nothing from people who have signed in. */
const MAX_TOGETHER = { people: 256 * 1024 * 1024, strangers: 64 * 1024 * 1024 };
/** What a request takes in memory whatever its body. */
const REQUEST_BYTES = 16 * 1024;
/** Files go straight to disk, through a buffer. */
const STREAMED = /^(?:multipart\/form-data|application\/octet-stream)/i;
const STREAM_BYTES = 128 * 1024;

/** A body may share a very slow line with other transfers. */
const SLOWEST_BYTES_PER_MS = 2;

interface Arriving extends Share {
  crowd: keyof typeof MAX_TOGETHER;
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
    // Strangers are only told apart by address, which counts once.
    const counts = [...new Set([one.device, one.person, one.crowd])].map((key) => announced.open(key, one.size));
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

  /** The oldest request of the greediest person's greediest device. None if that is where the newcomer comes from. */
  function findGreediest(newcomer: Arriving): Arriving | undefined {
    const sizeOf = (one: Arriving, by: keyof Share) =>
      announced.of(one[by]) + (one[by] === newcomer[by] ? newcomer.size : 0);
    let greediest = newcomer;
    for (const one of arriving.keys()) {
      const by = one.person === greediest.person ? 'device' : 'person';
      if (one.crowd === newcomer.crowd && sizeOf(one, by) > sizeOf(greediest, by)) greediest = one;
    }
    return greediest === newcomer ? undefined : greediest;
  }

  function makeRoom(newcomer: Arriving): boolean {
    const { crowd, person, device, size } = newcomer;
    while (announced.of(device) + size > MAX_OF_DEVICE) {
      // Strangers behind one address are many people: none of them keeps the others out with requests that never end.
      const halfSent =
        crowd === 'strangers' && [...arriving.keys()].find((one) => one.device === device && !one.request.complete);
      if (!halfSent) return false;
      cut(halfSent);
    }
    if (announced.of(person) + size > MAX_OF_PERSON) return false;
    while (announced.of(crowd) + size > MAX_TOGETHER[crowd]) {
      const greediest = findGreediest(newcomer);
      if (!greediest) return false;
      cut(greediest);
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
      ...shareOf(request),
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
