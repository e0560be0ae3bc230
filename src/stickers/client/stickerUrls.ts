/*
 * Turns a stored sticker address into one that an element can load. Each address is first cleaned
 * and classed; only the server's own stickers go on to be signed, either awaited or, for a first
 * drawing, taken from what is already cached.
 */
import type { ServerAccess } from '../../core/server/serverAccess';
import { type SignedMedia, stripLegacyTokenParam } from '../../core/server/signedMedia';

export type StickerUrls = ReturnType<typeof createStickerUrls>;

/** The addresses from which elements load stickers. */
export function createStickerUrls(server: Pick<ServerAccess, 'resolveUrl'>, signedMedia: SignedMedia) {
  function buildCleanStickerUrl(url: string, packId?: string): { clean: string; isServerSticker: boolean } {
    if (!url || /^(blob|data):/.test(url)) return { clean: url, isServerSticker: false };
    const stripped = stripLegacyTokenParam(url);
    // Matches in the path only: `/a?next=/uploads/stk-1` is not a server sticker, because `[^?]*`
    // can't pass the question mark.
    const isServerSticker = /^[^?]*\/uploads\/stk-/i.test(stripped);
    return { clean: isServerSticker ? withPackId(stripped, packId) : server.resolveUrl(stripped), isServerSticker };
  }

  async function resolveSignedStickerUrl(url: string, packId?: string): Promise<string> {
    const { clean, isServerSticker } = buildCleanStickerUrl(url, packId);
    return isServerSticker ? signedMedia.getSignedMediaUrl(clean) : clean;
  }

  /** For the first drawing: without a signature yet, it asks for one and gives the plain address. */
  function resolveStickerUrl(url: string, packId?: string): string {
    const { clean, isServerSticker } = buildCleanStickerUrl(url, packId);
    if (!isServerSticker) return clean;
    const signed = signedMedia.getCachedSignedMediaUrl(clean);
    if (!signed) void signedMedia.getSignedMediaUrl(clean);
    return signed ?? server.resolveUrl(clean);
  }

  return { buildCleanStickerUrl, resolveSignedStickerUrl, resolveStickerUrl };
}

/**
 * An address that already names a pack keeps it. Otherwise `/uploads/stk-1?v=2` with pack `a b`
 * becomes `/uploads/stk-1?v=2&pack=a%20b`.
 */
export function withPackId(url: string, packId?: string): string {
  if (!packId || /(^|[?&])pack=/.test(url)) return url;
  return `${url}${url.includes('?') ? '&' : '?'}pack=${encodeURIComponent(packId)}`;
}
