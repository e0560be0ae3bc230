import { randomUUID } from 'node:crypto';
import { Resolver, lookup as systemLookup } from 'node:dns/promises';
import { isIP, type LookupFunction } from 'node:net';
import type { Readable } from 'node:stream';
import { Agent, buildConnector, type Dispatcher, interceptors, request } from 'undici';
import type { Server, ServerSettings } from '../../base/context';
import { OpenCounts } from '../../base/openCounts';
import { badRequest, forbidden, Refusal } from '../../base/refusal';
import { hasPublicIPv6, isPublicAddress } from './addressRule';

const MAX_REDIRECTIONS = 5;
/** A paused player keeps its request open, and a person may have several devices. */
const MAX_REQUESTS_PER_PERSON = 32;
const CONNECT_TIMEOUT_MS = 10_000;
/** The second try takes twice as long, so both end before that. */
const DNS_PATIENCE = { timeout: 3000, tries: 2 };
/** Of each kind. A name may have thousands, and each is checked while everybody waits. */
const MAX_ADDRESSES = 8;
/** Doesn't count while the listener isn't reading. */
const SILENCE_TIMEOUT_MS = 60_000;
/** A host may ask for more, and one person's links may lead to thousands of hosts. */
const LONGEST_IDLE_MS = 4000;
/** What may wait in memory for each listener who has stopped reading. With many of them it is less. */
const BUFFER_BYTES = 1024 * 1024;
const SHARED_BUFFER_BYTES = 64 * 1024 * 1024;

const DEFAULT_HEADERS = { accept: '*/*', 'user-agent': 'Mozilla/5.0 (compatible; QEL)' };

export const unreachable = () => new Refusal(502, 'Источник недоступен или отклонил запрос');
const notPublic = () => forbidden('Сервер не открывает адреса локальной сети');

export interface OutsideRequest {
  /** For whom it is made. */
  userId: string;
  url: string;
  /** With names in lower case. */
  headers?: Record<string, string>;
  signal: AbortSignal;
}

export interface OutsideAnswer {
  status: number;
  /** "" when it is missing. */
  header(name: string): string;
  /** To be read to its end or destroyed. */
  body: Readable;
}

/** The one client for addresses that users name. It reaches the public internet and the `mediaHosts`, nothing else. */
export class Outbound {
  readonly #agent: Agent;
  readonly #dispatcher: Dispatcher;
  readonly #openRequests = new OpenCounts();
  #openCount = 0;
  readonly #via = `1.1 ${randomUUID()}`;

  constructor({ http, settings }: Server) {
    this.#agent = new Agent({
      connect: guardedConnector(settings),
      bodyTimeout: SILENCE_TIMEOUT_MS,
      keepAliveMaxTimeout: LONGEST_IDLE_MS,
    });
    this.#dispatcher = this.#agent.compose(interceptors.redirect({ maxRedirections: MAX_REDIRECTIONS }));
    // This server can't know all its public names, but it recognises its own requests.
    http.addHook('onRequest', async ({ headers }) => {
      if (headers.via?.includes(this.#via)) throw forbidden('Ссылка ведёт на этот же сервер');
    });
    http.addHook('onClose', () => this.#agent.destroy());
  }

  /** Gives the answer whatever its status, after redirects. Throws a refusal when there is none. */
  async get({ userId, url, headers, signal }: OutsideRequest): Promise<OutsideAnswer> {
    if (!isWebAddress(url)) throw badRequest('Нужна ссылка, которая начинается с http:// или https://');
    if (this.#openRequests.of(userId) >= MAX_REQUESTS_PER_PERSON)
      throw new Refusal(429, 'Слишком много загрузок сразу. Попробуйте позже.');
    const close = this.#openRequests.open(userId);
    this.#openCount += 1;
    const release = () => {
      close();
      this.#openCount -= 1;
    };
    try {
      // Not `fetch`: it unpacks a compressed body and leaves the old Content-Length.
      const answer = await request(url, {
        dispatcher: this.#dispatcher,
        headers: { ...DEFAULT_HEADERS, ...headers, 'accept-encoding': 'identity', via: this.#via },
        highWaterMark: Math.min(BUFFER_BYTES, Math.floor(SHARED_BUFFER_BYTES / this.#openCount)),
        signal,
      });
      // Readers see an error by themselves. Without a listener, one between two reads would end the process.
      answer.body.on('error', () => {}).once('close', release);
      return { status: answer.statusCode, header: (name) => String(answer.headers[name] ?? ''), body: answer.body };
    } catch (error) {
      release();
      throw error instanceof Refusal ? error : unreachable();
    }
  }
}

export function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url) && URL.canParse(url);
}

/** Reads until it has that many bytes, or a piece more, or the body ends. The rest stays in the body. */
export async function readStart(body: Readable, bytes: number): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  try {
    for await (const piece of body.iterator({ destroyOnReturn: false })) {
      pieces.push(piece);
      size += piece.length;
      if (size >= bytes) break;
    }
  } catch {
    throw unreachable();
  }
  return Buffer.concat(pieces);
}

/** Checks the address where the connection is made, so that redirects and changing DNS answers can't get around it. */
function guardedConnector({ mediaHosts = [], resolveHost }: ServerSettings): buildConnector.connector {
  const isListed = (host: string) => mediaHosts.includes(host);
  const usualResolver = (host: string) => (isListed(host) ? resolveAtHome : resolveByDns);

  async function checkedAddresses(host: string) {
    const addresses = await (resolveHost ?? usualResolver(host))(host);
    if (!isListed(host) && !addresses.every((address) => isPublicAddress(address))) throw notPublic();
    const [first, ...others] = addresses.map((address) => ({ address, family: isIP(address) }));
    if (!first) throw unreachable();
    return [first, ...others] as const;
  }

  const lookup: LookupFunction = (host, { all }, done) => {
    checkedAddresses(host).then(
      (found) => (all ? done(null, [...found]) : done(null, found[0].address, found[0].family)),
      (error) => done(error, []),
    );
  };
  const connect = buildConnector({ lookup, timeout: CONNECT_TIMEOUT_MS });

  return (target, done) => {
    const { hostname } = target;
    // `lookup` is never called for an address written as numbers.
    if (isIP(hostname) && !isListed(hostname) && !isPublicAddress(hostname))
      queueMicrotask(() => done(notPublic(), null));
    else connect(target, done);
  };
}

/** Only the system knows the names of a home network. */
async function resolveAtHome(host: string): Promise<string[]> {
  return (await systemLookup(host, { all: true })).map(({ address }) => address);
}

/**
 * The system looks up two names at a time, for the whole process: a few links whose name servers never answer would keep
 * everybody from every outside service. IPv6 comes first, as with the system: YouTube sends a video only to the address
 * that asked for it, and yt-dlp asks by itself. Some home routers never answer questions about IPv6, so they are asked
 * only by a machine that has it.
 */
async function resolveByDns(host: string): Promise<string[]> {
  const resolver = new Resolver(DNS_PATIENCE);
  const answers = await Promise.allSettled([hasPublicIPv6() ? resolver.resolve6(host) : [], resolver.resolve4(host)]);
  return answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value.slice(0, MAX_ADDRESSES) : []));
}
