/*
 * Loads the pack list and edits the stored copy, so that neither undoes the other. Each request
 * keeps a log of the changes made while it is pending, and they are replayed over its answer
 * before that is stored. Pending requests belong to one account, so every entry point goes through
 * `cache.current()`, which first drops what another sign-in left.
 */
import { normalizeStickerLimits, normalizeStickerPacks, type StickerPack } from '../../../protocol/stickers';
import { sendRequest } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';
import type { PackChange } from './packChanges';
import type { AccountCache, PackListRequest, StickerCache } from './stickerCache';

/** Keeps the stored list right while loads and changes overlap. */
export function createPackList(server: ServerAccess, cache: StickerCache) {
  const { store } = cache;

  function getCachedStickerPacks(): StickerPack[] | null {
    // Called for its effect: after a change of token it empties the store, so the read below can't
    // give the previous account's packs.
    cache.current();
    return store.getState().packs;
  }

  /** Joins a pending request unless forced. */
  function fetchStickerPacks(force = false): Promise<StickerPack[]> {
    const account = cache.current();
    const pending = account.packsInflight.at(-1);
    if (pending && !force) return pending.packs;

    const request: PackListRequest = {
      changes: [],
      packs: requestList()
        .then((answer) => storeAnswer(account, request, answer))
        .finally(() => {
          // Needed for failures, which would otherwise stay pending and be joined by later calls.
          // After an answer the request is already gone.
          account.packsInflight = account.packsInflight.filter((other) => other !== request);
        }),
    };
    account.packsInflight.push(request);
    return request.packs;
  }

  function requestList() {
    return sendRequest(server, {
      method: 'GET',
      path: '/api/stickers/packs',
      read: (answer) => ({
        packs: normalizeStickerPacks(answer?.packs),
        limits: normalizeStickerLimits(answer?.limits),
      }),
      failure: 'Не удалось загрузить стикерпаки',
    });
  }

  function storeAnswer(
    account: AccountCache,
    request: PackListRequest,
    answer: Awaited<ReturnType<typeof requestList>>,
  ) {
    cache.requireCurrent(account);
    const place = account.packsInflight.indexOf(request);
    // A newer request has been answered first.
    if (place < 0) return store.getState().packs ?? answer.packs;
    // Drops the older requests too: when B of [A, B, C] is answered, [C] remains, and a later
    // answer to A finds no place.
    account.packsInflight = account.packsInflight.slice(place + 1);
    // The answer may already contain some of these changes, which is why each must bear repeating.
    const packs = request.changes.reduce((list, change) => change(list), answer.packs);
    store.setState({ packs, limits: answer.limits ?? store.getState().limits });
    return packs;
  }

  function applyChange(change: PackChange): void {
    // Logged even while no list is stored, since the change then shows only through the replay.
    for (const request of cache.current().packsInflight) request.changes.push(change);
    const { packs } = store.getState();
    if (packs) store.setState({ packs: change(packs) });
  }

  return { getCachedStickerPacks, fetchStickerPacks, applyChange };
}
