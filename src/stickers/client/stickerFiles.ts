import type { Sticker, StickerPack } from '../../../protocol/stickers';
import { Failure, ServerRefusal, Unreachable } from '../../core/failure';
import { authHeaders, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { SendMediaRequest } from '../../core/session/session';
import { buildStickerFileName } from '../../core/session/stickerMessage';
import { readWithinLimit } from '../../core/transfer/readWithinLimit';
import { getStickerExtFromMime, getStickerMimeOfFile } from './formats';
import type { StickerCache } from './stickerCache';
import { type StickerUrls, withPackId } from './stickerUrls';

const MAX_BLOB_CACHE = 200;
const PREFETCH_COUNT = 16;
const DOWNLOAD_FAILED = 'Не удалось загрузить стикер';

interface StickerFilesContext {
  server: ServerAccess;
  cache: StickerCache;
  urls: StickerUrls;
  whenIdle(run: () => void): void;
}

/** The bytes of stickers, for sending and editing. */
export function createStickerFiles({ server, cache, urls, whenIdle }: StickerFilesContext) {
  function rememberFile(imageUrl: string, file: Blob): void {
    const { stickerBlobCache } = cache.current();
    stickerBlobCache.set(server.resolveUrl(imageUrl), file);
    const [oldest = ''] = stickerBlobCache.keys();
    if (stickerBlobCache.size > MAX_BLOB_CACHE) stickerBlobCache.delete(oldest);
  }

  async function getStickerBlob(imageUrl: string, packId?: string): Promise<Blob> {
    const account = cache.current();
    const url = server.resolveUrl(imageUrl);
    const cached = account.stickerBlobCache.get(url);
    if (cached) return cached;
    const file = await download(server, withPackId(url, packId), cache.store.getState().limits.maxStickerBytes);
    cache.requireCurrent(account);
    rememberFile(imageUrl, file);
    return file;
  }

  function prefetchStickerPackBlobs(pack: StickerPack, count = PREFETCH_COUNT): void {
    if (pack.stickers.length === 0) return;
    const account = cache.current();
    whenIdle(() => {
      if (cache.current() !== account) return;
      for (const { imageUrl } of pack.stickers.slice(0, count)) {
        void urls.resolveSignedStickerUrl(imageUrl, pack.id);
        // Sending asks again, and reports the failure then.
        getStickerBlob(imageUrl, pack.id).catch(() => undefined);
      }
    });
  }

  /** The file message that carries this sticker, ready for `sendMedia`. */
  async function buildStickerMessage(sticker: Sticker): Promise<SendMediaRequest> {
    const blob = await getStickerBlob(sticker.imageUrl, sticker.packId);
    const fileMime = getStickerMimeOfFile(blob, sticker.mimeType, sticker.imageUrl);
    const fileName = buildStickerFileName(sticker, getStickerExtFromMime(fileMime, sticker.imageUrl));
    return { type: 'file', file: blob.slice(0, blob.size, fileMime), fileName, fileMime };
  }

  return { rememberFile, getStickerBlob, prefetchStickerPackBlobs, buildStickerMessage };
}

async function download(server: ServerAccess, url: string, maxBytes: number): Promise<Blob> {
  try {
    const signal = AbortSignal.timeout(TIME_LIMITS_MS.transfer);
    const response = await server.fetch(url, { headers: getAuthHeaders(server, url), signal });
    if (!response.ok || !response.body) throw new ServerRefusal(DOWNLOAD_FAILED, response.status, false);
    const file = await readWithinLimit(response.body, maxBytes, response.headers.get('Content-Type') ?? '');
    if (!file) throw new Failure(DOWNLOAD_FAILED);
    return file;
  } catch (error) {
    throw error instanceof Failure ? error : new Unreachable();
  }
}

/** The token goes to our server alone, whatever host a record names. */
function getAuthHeaders(server: ServerAccess, url: string): Record<string, string> {
  return server.normalizeUrlInput(url).path ? authHeaders(server) : {};
}
