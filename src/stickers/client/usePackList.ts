import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { StickerPack } from '../../../protocol/stickers';
import type { StickerClient } from './stickerClient';

const NO_PACKS: StickerPack[] = [];

/** The cached packs at once, and the server's when they arrive. A failed load leaves the list as it was. */
export function usePackList(stickers: StickerClient): { packs: StickerPack[]; isKnown: boolean; isLoading: boolean } {
  const packs = useStore(stickers.store, (state) => state.packs);
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    stickers.fetchStickerPacks().catch(() => setFailed(true));
  }, [stickers]);
  return { packs: packs ?? NO_PACKS, isKnown: packs !== null, isLoading: !packs && !hasFailed };
}
