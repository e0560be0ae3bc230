import { createStore } from 'zustand/vanilla';
import { DEFAULT_STICKER_LIMITS, type StickerLimits, type StickerPack } from '../../../protocol/stickers';
import { createAbortError } from '../../core/failure';
import type { ServerAccess } from '../../core/server/serverAccess';
import { BoundedCache } from '../../core/tools/boundedCache';
import { createIdempotent, type Idempotent } from '../../core/tools/idempotent';
import type { PackChange } from './packChanges';

const MAX_BLOB_CACHE = 200;

export interface StickerState {
  /** Own and subscribed packs; null until they are loaded. */
  packs: StickerPack[] | null;
  limits: StickerLimits;
}

export interface PackListRequest {
  packs: Promise<StickerPack[]>;
  /** Made since the request was sent, so its answer may lack them. */
  changes: PackChange[];
}

/** What is kept for one sign-in. It is replaced as a whole, so a late answer can't reach the next account's. */
export interface AccountCache {
  readonly token: string;
  /** By absolute address. */
  readonly stickerBlobCache: BoundedCache<string, Blob>;
  /** Oldest first. A request leaves when it ends, or when a newer one has been answered. */
  packsInflight: PackListRequest[];
  /** For new packs and stickers. Their traces are those that were there before. */
  readonly onlyOnce: Idempotent<readonly string[]>;
}

export type StickerCache = ReturnType<typeof createStickerCache>;

export function createStickerCache(server: ServerAccess) {
  const store = createStore<StickerState>(() => ({ packs: null, limits: DEFAULT_STICKER_LIMITS }));
  const emptyCache = (): AccountCache => ({
    token: server.getAuthToken(),
    stickerBlobCache: new BoundedCache({ maxEntries: MAX_BLOB_CACHE, isFirstInFirstOut: true }),
    packsInflight: [],
    onlyOnce: createIdempotent(),
  });
  let account = emptyCache();

  function clear(): void {
    account = emptyCache();
    if (store.getState().packs) store.setState({ packs: null });
  }

  function current(): AccountCache {
    if (account.token !== server.getAuthToken()) clear();
    return account;
  }

  return {
    store,
    clear,
    current,
    /** After a wait: cancels the operation if its account has signed out meanwhile. */
    requireCurrent(expected: AccountCache): void {
      if (current() !== expected) throw createAbortError();
    },
  };
}
