/*
 * Sends the requests that find and change sticker packs, and reports a change through `onChange`
 * once the server has accepted it. The requests go through `send`, which checks the account again
 * after the answer. Creating a pack and uploading a sticker also go through the cache's
 * `onlyOnce`, with a `find` that looks for the result in a fresh list by leaving out the ids known
 * before. The two lookups at the end report no change.
 */
import {
  normalizeSticker,
  normalizeStickerPack,
  normalizeStickerPacks,
  type Sticker,
  type StickerPack,
} from '../../../protocol/stickers';
import type { UntrustedRecord } from '../../../protocol/untrusted';
import { ServerRefusal } from '../../core/failure';
import { type ServerRequest, sendRequest, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';
import {
  type PackChange,
  packCreated,
  packRemoved,
  packReplaced,
  packSubscribed,
  stickerAdded,
  stickerRemoved,
} from './packChanges';
import type { StickerCache } from './stickerCache';

interface PackActionsContext {
  server: ServerAccess;
  cache: StickerCache;
  /**
   * Both calls here pass true, because a stored list could be older than the pack or sticker that
   * is looked for.
   */
  fetchStickerPacks(force: boolean): Promise<StickerPack[]>;
  rememberFile(imageUrl: string, file: Blob): void;
  getStickerBlob(imageUrl: string, packId: string): Promise<Blob>;
  onChange(change: PackChange): void;
}

/**
 * Encoding keeps an id in one path segment: "a/b" becomes "a%2Fb".
 */
const packPath = (packId: string) => `/api/stickers/packs/${encodeURIComponent(packId)}`;
const readPack = (answer: UntrustedRecord | null) => normalizeStickerPack(answer?.pack);
const isNotFound = (error: unknown) => error instanceof ServerRefusal && error.status === 404;

/** Finding and changing packs. A change that fails leaves the stored list as it was. */
export function createPackActions(context: PackActionsContext) {
  const { server, cache, fetchStickerPacks, rememberFile, getStickerBlob, onChange } = context;

  async function send<Result>(request: ServerRequest<Result>): Promise<Result> {
    // The account is taken before the request and handed to `requireCurrent` after it. When that
    // throws, the answer of one account can't reach `onChange` under another.
    const account = cache.current();
    const result = await sendRequest(server, request);
    cache.requireCurrent(account);
    return result;
  }

  async function changePack(
    request: Omit<ServerRequest<StickerPack>, 'read'>,
    toChange: (pack: StickerPack) => PackChange,
  ): Promise<StickerPack> {
    const pack = await send({ ...request, read: readPack });
    onChange(toChange(pack));
    return pack;
  }

  // The change is built before the request, unlike in `changePack`, since a removal needs only the
  // id and nothing from the answer.
  async function remove(path: string, failure: string, change: PackChange): Promise<void> {
    await send({ method: 'DELETE', path, read: () => undefined, failure }).catch((error) => {
      // It is gone already: an earlier answer was lost, or another device was faster.
      if (!isNotFound(error)) throw error;
    });
    onChange(change);
  }

  async function upload(
    packId: string,
    file: Blob,
    hasTransparency: boolean,
    texts: { emoji: string; replaces?: string },
  ): Promise<Sticker> {
    const form = new FormData();
    form.append('sticker', file);
    form.append('hasTransparency', hasTransparency ? '1' : '0');
    // An empty emoji or an absent `replaces` is left out, as `append` would turn undefined into
    // the text "undefined".
    for (const [name, text] of Object.entries(texts)) if (text) form.append(name, text);
    const stickersIn = (packs: StickerPack[] | null) => packs?.find(({ id }) => id === packId)?.stickers ?? [];
    // The key holds only the pack and the size, so two different files of equal size share it.
    // That is why `find` goes on to compare bytes.
    const sticker = await cache.current().onlyOnce<Sticker>({
      wanted: JSON.stringify([packId, file.size]),
      trace: stickersIn(cache.store.getState().packs).map(({ id }) => id),
      make: () =>
        send({
          method: 'POST',
          path: `${packPath(packId)}/stickers`,
          body: form,
          timeLimitMs: TIME_LIMITS_MS.transfer,
          read: (answer) => normalizeSticker(answer?.sticker, packId),
          failure: 'Не удалось загрузить стикер',
        }),
      find: async ([before = []]) => {
        // With a and b in the trace and a, b and c in the fresh list, only c is fetched and
        // compared. A file that can't be fetched counts as different.
        const added = stickersIn(await fetchStickerPacks(true)).filter(({ id }) => !before.includes(id));
        // Others may have come into the pack since.
        const isSame = ({ imageUrl }: Sticker) =>
          getStickerBlob(imageUrl, packId).then(
            (stored) => hasSameBytes(stored, file),
            () => false,
          );
        // Without a match `indexOf` gives -1, and the result is undefined: nothing was found.
        return added[(await Promise.all(added.map(isSame))).indexOf(true)];
      },
    });
    // The server has judged the bytes, while a picked file's type only follows its name.
    rememberFile(sticker.imageUrl, file.slice(0, file.size, sticker.mimeType || file.type));
    onChange(stickerAdded(packId, sticker));
    return sticker;
  }

  function deleteSticker(stickerId: string): Promise<void> {
    const path = `/api/stickers/${encodeURIComponent(stickerId)}`;
    return remove(path, 'Не удалось удалить стикер', stickerRemoved(stickerId));
  }

  return {
    async createStickerPack(name: string, isPublic = false): Promise<StickerPack> {
      const failure = 'Не удалось создать стикерпак';
      // The name is sent as typed but matched trimmed, so " Cats " finds a pack named "Cats". A
      // pack that was just created has no stickers yet.
      const isWanted = (pack: StickerPack) =>
        pack.isOwned && pack.name === name.trim() && pack.isPublic === isPublic && pack.stickers.length === 0;
      const pack = await cache.current().onlyOnce({
        wanted: JSON.stringify([name, isPublic]),
        trace: cache.store.getState().packs?.map(({ id }) => id) ?? [],
        make: () =>
          send({ method: 'POST', path: '/api/stickers/packs', body: { name, isPublic }, read: readPack, failure }),
        // Leaving out the ids from before keeps an older empty pack of the same name from being
        // taken for the new one.
        find: async ([before = []]) =>
          (await fetchStickerPacks(true)).find((listed) => isWanted(listed) && !before.includes(listed.id)),
      });
      onChange(packCreated(pack));
      return pack;
    },

    setStickerPackPublic(packId: string, isPublic: boolean): Promise<StickerPack> {
      const failure = 'Не удалось изменить видимость стикерпака';
      return changePack({ method: 'PATCH', path: packPath(packId), body: { isPublic }, failure }, packReplaced);
    },

    deleteStickerPack(packId: string): Promise<void> {
      return remove(packPath(packId), 'Не удалось удалить стикерпак', packRemoved(packId));
    },

    subscribeStickerPack(packId: string): Promise<StickerPack> {
      const failure = 'Не удалось добавить стикерпак';
      return changePack({ method: 'POST', path: `${packPath(packId)}/subscribe`, failure }, packSubscribed);
    },

    // Only the subscription is deleted on the server, but the list changes as for a deleted pack.
    // A 404 counts as success here too.
    unsubscribeStickerPack(packId: string): Promise<void> {
      return remove(`${packPath(packId)}/subscribe`, 'Не удалось убрать стикерпак', packRemoved(packId));
    },

    uploadStickerToPack(packId: string, file: Blob, hasTransparency: boolean, emoji = ''): Promise<Sticker> {
      return upload(packId, file, hasTransparency, { emoji });
    },

    /** The copy goes to the end of the pack, and the old sticker leaves only once the copy is stored. */
    async replaceSticker({ id, packId, emoji }: Sticker, file: Blob, hasTransparency: boolean): Promise<Sticker> {
      // Told what it replaces, our server swaps the two, also in a full pack. Another may ignore the field.
      const copy = await upload(packId, file, hasTransparency, { emoji, replaces: id });
      // After a failure the old sticker stays beside its copy, where it can be deleted by hand.
      await deleteSticker(id).catch(() => undefined);
      // If the server has swapped the two already, the deletion may meet a 404. `remove` accepts
      // that and still reports the old sticker as removed. A failed upload rejects earlier, before
      // the deletion is tried.
      return copy;
    },

    deleteSticker,

    /** Null when there is no such pack. Finds private packs too. */
    async fetchStickerPackById(packId: string): Promise<StickerPack | null> {
      const id = packId.trim();
      // A blank id would leave a path without a pack in it, so no request is sent.
      if (!id) return null;
      try {
        const failure = 'Не удалось загрузить стикерпак';
        return readPack(await send({ method: 'GET', path: packPath(id), read: (answer) => answer ?? {}, failure }));
      } catch (error) {
        // Only a 404 becomes null. Other failures are thrown on, so the caller can tell a missing
        // pack from a failed request.
        if (isNotFound(error)) return null;
        throw error;
      }
    },

    discoverStickerPacks(query = ''): Promise<StickerPack[]> {
      // A blank query asks for the plain list, without a `q` parameter.
      const q = query.trim();
      return send({
        method: 'GET',
        path: q ? `/api/stickers/discover?${new URLSearchParams({ q })}` : '/api/stickers/discover',
        read: (answer) => normalizeStickerPacks(answer?.packs),
        failure: 'Не удалось найти стикерпаки',
      });
    },
  };
}

async function hasSameBytes(one: Blob, other: Blob): Promise<boolean> {
  // Besides saving the reading, this check is needed for the result: `every` walks only the first
  // array, so a file that is merely the beginning of the other would pass as equal.
  if (one.size !== other.size) return false;
  const [bytes, otherBytes] = [new Uint8Array(await one.arrayBuffer()), new Uint8Array(await other.arrayBuffer())];
  return bytes.every((byte, index) => byte === otherBytes[index]);
}
