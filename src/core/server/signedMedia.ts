import { readText } from '../../../protocol/untrusted';
import type { Clock } from '../platform';
import { BoundedCache } from '../tools/boundedCache';
import { fetchAnswer } from './fetchAnswer';
import type { ServerAccess } from './serverAccess';

/**
 * Addresses for pictures, sound and film that the page's elements load themselves. They can't send the
 * token, and it must not stand in an address: so the server signs each file for a short time.
 */
export interface SignedMedia {
  /** Never fails: without a signature the plain address comes back, and the server decides. */
  getSignedMediaUrl(url: string): Promise<string>;
  /** What is already signed, for screens that can't wait. */
  getCachedSignedMediaUrl(url: string): string | null;
  clearSignedMediaCache(): void;
}

interface ServerMediaResource {
  pathname: string;
  searchParams: URLSearchParams;
  /** Path and query without signatures: names the file in the cache, and works as an unsigned address. */
  cleanRelative: string;
}

interface SignedUrl {
  url: string;
  /** Seconds since the epoch. */
  exp: number;
}

const MAX_SIGNED_CACHE_ENTRIES = 500;
const EXPIRY_MARGIN_SEC = 45;
const DEFAULT_LIFE_SEC = 120;
/** Only serves to read relative addresses. */
const PLACEHOLDER_ORIGIN = 'https://page.invalid';

export function createSignedMedia(server: ServerAccess, clock: Pick<Clock, 'now'>, pageOrigin = ''): SignedMedia {
  const signedUrlCache = new BoundedCache<string, SignedUrl>({ maxEntries: MAX_SIGNED_CACHE_ENTRIES });
  const inflightRequests = new Map<string, Promise<string>>();
  let lastCachedAuthToken = '';

  const nowInSeconds = () => Math.floor(clock.now() / 1000);
  const isFresh = (entry: SignedUrl) => entry.exp - nowInSeconds() > EXPIRY_MARGIN_SEC;

  function clearSignedMediaCache(): void {
    signedUrlCache.clear();
    inflightRequests.clear();
    lastCachedAuthToken = '';
  }

  function syncCacheWithAuthToken(): string {
    const token = server.getAuthToken();
    if (token !== lastCachedAuthToken) {
      clearSignedMediaCache();
      lastCachedAuthToken = token;
    }
    return token;
  }

  function getKnownServerOrigins(): string[] {
    return [parseUrl(server.getServerUrl())?.origin, pageOrigin].filter((origin) => origin !== undefined);
  }

  function getCachedSignedMediaUrl(url: string): string | null {
    const token = syncCacheWithAuthToken();
    const resource = token && parseServerMediaResource(url, getKnownServerOrigins());
    const entry = resource && signedUrlCache.get(resource.cleanRelative);
    if (!entry) return null;
    if (isFresh(entry)) return entry.url;
    signedUrlCache.delete(resource.cleanRelative);
    return null;
  }

  async function getSignedMediaUrl(url: string): Promise<string> {
    const text = url.trim();
    if (!text || isLocal(text)) return text;

    const resource = parseServerMediaResource(text, getKnownServerOrigins());
    if (!resource) {
      const clean = stripLegacyTokenParam(text);
      return /^https?:\/\//i.test(clean) ? clean : server.resolveUrl(clean);
    }
    const token = syncCacheWithAuthToken();
    const key = resource.cleanRelative;
    if (!token) return server.resolveUrl(key);

    const entry = signedUrlCache.get(key);
    if (entry && isFresh(entry)) return entry.url;

    const running = inflightRequests.get(key);
    if (running) return running;
    const signing = sign(resource, token).finally(() => {
      if (inflightRequests.get(key) === signing) inflightRequests.delete(key);
    });
    inflightRequests.set(key, signing);
    return signing;
  }

  async function sign({ pathname, searchParams, cleanRelative }: ServerMediaResource, token: string): Promise<string> {
    const request = { body: { resource: pathname }, token };
    const answer = await fetchAnswer(server.fetch, '/api/media/sign', request).catch(() => null);
    const mt = answer?.ok && (readText(answer.record?.mt) || readText(answer.record?.token));
    // The plain address is the best there is.
    if (!mt) return server.resolveUrl(cleanRelative);
    const query = new URLSearchParams(searchParams);
    query.set('mt', mt);
    const signed = { url: server.resolveUrl(`${pathname}?${query}`), exp: readExpiry(answer.record?.exp) };
    // Somebody else may have signed in meanwhile: the signature is not theirs.
    if (token === lastCachedAuthToken) signedUrlCache.set(cleanRelative, signed);
    return signed.url;
  }

  function readExpiry(exp: unknown): number {
    const value = Number(exp ?? 0);
    const seconds = value > 1e12 ? Math.floor(value / 1000) : value;
    return Number.isFinite(seconds) && seconds > 0 ? seconds : nowInSeconds() + DEFAULT_LIFE_SEC;
  }

  return { getSignedMediaUrl, getCachedSignedMediaUrl, clearSignedMediaCache };
}

export function parseServerMediaResource(url: string, knownOrigins: string[]): ServerMediaResource | null {
  const text = url.trim();
  const parsed = text && !isLocal(text) ? parseUrl(text) : null;
  if (!parsed) return null;

  const isRelative = text.startsWith('/') && !text.startsWith('//');
  if (!isRelative && !knownOrigins.includes(parsed.origin)) return null;
  if (!/^\/(uploads|api\/media)\//.test(parsed.pathname)) return null;

  const { pathname, searchParams } = parsed;
  removeTokens(searchParams);
  return { pathname, searchParams, cleanRelative: withQuery(pathname, searchParams) };
}

/** Addresses from older versions carry tokens that must not travel any further. */
export function stripLegacyTokenParam(url: string): string {
  const text = url.trim();
  const parsed = text && !isLocal(text) ? parseUrl(text) : null;
  if (!parsed || !(parsed.searchParams.has('token') || parsed.searchParams.has('mt'))) return text;

  removeTokens(parsed.searchParams);
  const origin = parsed.origin === PLACEHOLDER_ORIGIN ? '' : parsed.origin;
  return origin + withQuery(parsed.pathname, parsed.searchParams) + parsed.hash;
}

function isLocal(text: string): boolean {
  return /^(blob|data):/.test(text);
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text, PLACEHOLDER_ORIGIN);
  } catch {
    return null;
  }
}

function removeTokens(query: URLSearchParams): void {
  query.delete('mt');
  query.delete('token');
}

function withQuery(pathname: string, query: URLSearchParams): string {
  return query.size > 0 ? `${pathname}?${query}` : pathname;
}
