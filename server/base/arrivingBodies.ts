import type { FastifyInstance, FastifyRequest } from 'fastify';
import { OpenCounts } from './openCounts';
import { networkOf } from './rateLimiter';
import { Refusal } from './refusal';

/** In bytes: two of the largest bodies and hundreds of usual ones. */
const MAX_OF_PERSON = 24 * 1024 * 1024;
/** Whoever has many accounts is many people. */
const MAX_OF_ADDRESS = 64 * 1024 * 1024;
/** So much everybody may send, whatever others behind the same address do: several photos at once, or a long letter. */
const ALWAYS_FREE = 1024 * 1024;
/** What a request takes in memory whatever its body. */
const REQUEST_BYTES = 16 * 1024;
/** Files go straight to disk, through a buffer. */
const STREAMED = /^(?:multipart\/form-data|application\/octet-stream)/i;
const STREAM_BYTES = 128 * 1024;

/** A body may share a very slow line with other transfers. */
const SLOWEST_BYTES_PER_MS = 2;

/** Nobody fills the memory with requests that never end: what is announced counts before it is read. */
export function limitArrivingBodies(http: FastifyInstance, patienceMs: number): void {
  const announced = new OpenCounts();

  http.addHook('preParsing', (request, reply, _payload, done) => {
    const length = announcedLength(request);
    // Whoever has left already holds nothing.
    if (length === 0 || reply.raw.closed) return done();
    const isStreamed = STREAMED.test(request.headers['content-type'] ?? '');
    const size = REQUEST_BYTES + (isStreamed ? STREAM_BYTES : length);
    const address = networkOf(request.ip);
    const person = request.caller?.id ?? `without account ${address}`;
    const own = announced.of(person) + size;
    if (own > MAX_OF_PERSON || (own > ALWAYS_FREE && announced.of(address) + size > MAX_OF_ADDRESS)) {
      return done(new Refusal(429, 'Слишком много запросов сразу. Подождите немного.'));
    }
    // Until it is answered: a whole body may wait for its turn.
    for (const key of [person, address]) reply.raw.once('close', announced.open(key, size));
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
