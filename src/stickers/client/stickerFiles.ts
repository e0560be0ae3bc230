/*
 * Fetches sticker files as blobs and keeps them in the current account's bounded cache.
 * Prefetching and message building both go through `getStickerBlob`, so a file fetched ahead is at
 * hand when the sticker is sent. Work that waits takes the account first and compares it
 * afterwards, because the sign-in can change in between.
 */
import type { Sticker, StickerPack } from '../../../protocol/stickers';
import { tokenFor } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { SendMediaRequest } from '../../core/session/session';
import { buildStickerFileName } from '../../core/session/stickerMessage';
import { fetchFile } from '../../core/transfer/fetchFile';
import { getStickerExtFromMime, getStickerMimeOfFile } from './formats';
import type { StickerCache } from './stickerCache';
import { type StickerUrls, withPackId } from './stickerUrls';

const PREFETCH_COUNT = 16;

interface StickerFilesContext {
  server: ServerAccess;
  cache: StickerCache;
  urls: StickerUrls;
  whenIdle(run: () => void): void;
}

/** The bytes of stickers, for sending and editing. */
export function createStickerFiles({ server, cache, urls, whenIdle }: StickerFilesContext) {
  // The key is the resolved address, the same that `getStickerBlob` looks up, so relative and
  // absolute forms of one address share an entry.
  function rememberFile(imageUrl: string, file: Blob): void {
    cache.current().stickerBlobCache.set(server.resolveUrl(imageUrl), file);
  }

  async function getStickerBlob(imageUrl: string, packId?: string): Promise<Blob> {
    const account = cache.current();
    const url = server.resolveUrl(imageUrl);
    const cached = account.stickerBlobCache.get(url);
    if (cached) return cached;
    const request = {
      token: tokenFor(server, url),
      maxBytes: cache.store.getState().limits.maxStickerBytes,
      failure: 'Не удалось загрузить стикер',
    };
    // The pack id goes only into the requested address, not into the cache key: a sticker fetched
    // for one pack is found again when asked for with another or with none.
    const file = await server.withinSession(() => fetchFile(server.fetch, withPackId(url, packId), request));
    // Must come before `rememberFile`, which writes to whichever account is current and would put
    // this file into the next one's cache.
    cache.requireCurrent(account);
    rememberFile(imageUrl, file);
    return file;
  }

  function prefetchStickerPackBlobs(pack: StickerPack, count = PREFETCH_COUNT): void {
    if (pack.stickers.length === 0) return;
    const account = cache.current();
    whenIdle(() => {
      // The idle callback may run after a sign-out, when these stickers are no longer wanted.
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
    // Slicing the whole blob keeps its bytes and gives it the type found above, so `file.type` and
    // `fileMime` agree.
    return { type: 'file', file: blob.slice(0, blob.size, fileMime), fileName, fileMime };
  }

  return { rememberFile, getStickerBlob, prefetchStickerPackBlobs, buildStickerMessage };
}
