import type { OutgoingHttpHeaders } from 'node:http';
import { pipeline } from 'node:stream/promises';
import type { FastifyReply } from 'fastify';
import { RecentValues } from '../../base/recentValues';
import { Refusal } from '../../base/refusal';
import { TimeLimit } from '../../base/timeLimit';
import { FILE_HEADERS } from '../../files/downloads';
import { mediaTypeOfStream, TYPE_SAMPLE_BYTES } from '../mediaType';
import { type Outbound, type OutsideAnswer, type OutsideRequest, readStart, unreachable } from '../outbound/outbound';

/** Until the type is known. After that a stream may take as long as it likes. */
const START_TIMEOUT_MS = 20_000;
const REMEMBERED_TYPES = 500;
const TYPE_LIFETIME_MS = 60 * 60 * 1000;

const RANGE = /^bytes=(?:\d+-\d*|-\d+)$/;
const CONTENT_RANGE = /^bytes (?:\d+-\d+|\*)\/(?:\d+|\*)$/;

const badRange = () => new Refusal(416, 'Такой части в файле нет');

/** The outside host has answered, with this status instead of the media. Passing on its 401 would sign the user out. */
export class RefusedBySource extends Refusal {
  readonly sourceStatus: number;

  constructor(sourceStatus: number) {
    super(502, unreachable().message);
    this.sourceStatus = sourceStatus;
  }
}

type Source = Omit<OutsideRequest, 'signal'>;

/** Streams outside audio and video to a listener, and nothing else: a page would run as one of ours. */
export class Relay {
  readonly #outbound: Outbound;
  readonly #types: RecentValues<string>;

  constructor(outbound: Outbound, now: () => number) {
    this.#outbound = outbound;
    this.#types = new RecentValues(REMEMBERED_TYPES, { lifetimeMs: TYPE_LIFETIME_MS, now });
  }

  /** Throws only while nothing has been sent. */
  async stream(source: Source, reply: FastifyReply): Promise<void> {
    const { range } = reply.request.headers;
    if (range && !RANGE.test(range)) throw badRange();
    if (reply.raw.destroyed) throw unreachable();

    const limit = new TimeLimit(START_TIMEOUT_MS);
    const request = { ...source, signal: limit.signal };
    reply.raw.once('close', limit.end);
    try {
      const answer = await this.#outbound.get({ ...request, headers: { ...source.headers, ...(range && { range }) } });
      if (answer.status === 416) {
        reply.headers(rangeHeaders(answer));
        throw badRange();
      }
      requireContent(answer);
      const showsStart = answer.status === 200 || range === 'bytes=0-';
      const start = showsStart ? await readStart(answer.body, TYPE_SAMPLE_BYTES) : Buffer.alloc(0);
      const type = showsStart ? await this.#learnType(source.url, start, answer) : await this.#typeOf(request);
      limit.lift();
      await send(reply, answer, type, start);
    } finally {
      limit.end();
    }
  }

  /** A later range shows nothing of the type, so the start is fetched separately. */
  async #typeOf(request: OutsideRequest): Promise<string> {
    const known = this.#types.get(request.url);
    if (known) return known;
    const range = `bytes=0-${TYPE_SAMPLE_BYTES - 1}`;
    const answer = await this.#outbound.get({ ...request, headers: { ...request.headers, range } });
    try {
      requireContent(answer);
      return await this.#learnType(request.url, await readStart(answer.body, TYPE_SAMPLE_BYTES), answer);
    } finally {
      answer.body.destroy();
    }
  }

  async #learnType(url: string, start: Buffer, answer: OutsideAnswer): Promise<string> {
    const type = await mediaTypeOfStream(start, answer.header('content-type'));
    if (!type) throw new Refusal(422, 'Ссылка ведёт не на прямой медиафайл, а на веб-страницу');
    this.#types.set(url, type);
    return type;
  }
}

function requireContent({ status }: OutsideAnswer): void {
  if (status !== 200 && status !== 206) throw new RefusedBySource(status);
}

function rangeHeaders({ status, header }: OutsideAnswer): Record<string, string> {
  const range = header('content-range');
  return {
    ...((status !== 200 || header('accept-ranges') === 'bytes') && { 'accept-ranges': 'bytes' }),
    ...(status !== 200 && CONTENT_RANGE.test(range) && { 'content-range': range }),
  };
}

async function send(reply: FastifyReply, answer: OutsideAnswer, type: string, start: Buffer): Promise<void> {
  const length = answer.header('content-length');
  reply.headers({
    ...FILE_HEADERS,
    ...rangeHeaders(answer),
    ...(/^\d+$/.test(length) && { 'content-length': length }),
    'content-type': type,
    'cache-control': 'no-store',
  });
  reply.hijack();
  const { raw } = reply;
  raw.writeHead(answer.status, reply.getHeaders() as OutgoingHttpHeaders);
  if (reply.request.method === 'HEAD' || answer.body.readableEnded) {
    raw.end(start);
    return;
  }
  raw.write(start);
  // Either side may break off. The other one is then cut too, which is all that can still be said to it.
  await pipeline(answer.body, raw).catch(() => {});
}
