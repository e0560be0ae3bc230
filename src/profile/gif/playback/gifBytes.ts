import { MAX_PICTURE_BYTES } from '../../../../protocol/limits';
import { Unreachable } from '../../../core/failure';
import { BoundedCache } from '../../../core/tools/boundedCache';
import { fetchFile } from '../../../core/transfer/fetchFile';
import { MIN_GIF_BYTES } from '../parseGif';

export const MAX_CACHE_ENTRIES = 36;
export const MAX_CACHE_ENTRY_BYTES = 18 * 1024 * 1024;

/** Lives as long as the page, so a profile that is opened again plays at once. */
const gifByteCache = new BoundedCache<string, Uint8Array>({ maxEntries: MAX_CACHE_ENTRIES });
const inFlightGifFetches = new Map<string, Promise<Uint8Array | null>>();

export function isGifUrl(url: string | null | undefined): boolean {
  return typeof url === 'string' && /^[^?#]*\.gif\s*([?#]|$)/i.test(url);
}

/** Null when the download fails; the next call tries again. The bytes are shared and must not be changed. */
export async function fetchGifBytes(url: string): Promise<Uint8Array | null> {
  const cached = gifByteCache.get(url);
  if (cached) return cached;
  const pending = inFlightGifFetches.get(url) ?? download(url).finally(() => inFlightGifFetches.delete(url));
  inFlightGifFetches.set(url, pending);
  return pending;
}

async function download(url: string): Promise<Uint8Array | null> {
  const request = { maxBytes: MAX_PICTURE_BYTES };
  try {
    const file = await fetchFile(fetch, url, { ...request, cache: 'force-cache' }).catch((error) => {
      // The copy that a picture element left in the browser's cache may lack the headers that a script needs.
      if (error instanceof Unreachable) return fetchFile(fetch, url, request);
      throw error;
    });
    const bytes = new Uint8Array(await file.arrayBuffer());
    if (bytes.length < MIN_GIF_BYTES) return null;
    if (bytes.length <= MAX_CACHE_ENTRY_BYTES) gifByteCache.set(url, bytes);
    return bytes;
  } catch {
    return null;
  }
}
