/*
 * Loads a pack by id and keeps the answer together with that id, so loading can be derived instead
 * of stored.
 */
import { useEffect, useState } from 'react';
import type { StickerPack } from '../../../protocol/stickers';
import type { StickerClient } from '../client/stickerClient';

/** The pack that a sticker came from. Null when there is none, or the server doesn't tell. */
export function useSourcePack(stickers: StickerClient, packId: string | null) {
  const [found, setFound] = useState<{ packId: string; pack: StickerPack | null } | null>(null);

  useEffect(() => {
    if (!packId) return undefined;
    // Cleared on a change of id or on unmount, so a late answer cannot overwrite a newer one.
    let isCurrent = true;
    void stickers
      .fetchStickerPackById(packId)
      .catch(() => null)
      .then((pack) => isCurrent && setFound({ packId, pack }));
    return () => {
      isCurrent = false;
    };
  }, [stickers, packId]);

  // An answer for the previous id counts as none, from the first render on.
  const answer = found?.packId === packId ? found : null;
  return {
    pack: answer?.pack ?? null,
    isLoading: Boolean(packId) && !answer,
    markUnsubscribed: () =>
      setFound((now) => (now?.pack ? { ...now, pack: { ...now.pack, isSubscribed: false } } : now)),
  };
}
