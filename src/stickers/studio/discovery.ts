import { createStore } from 'zustand/vanilla';
import type { StickerPack } from '../../../protocol/stickers';
import { createLatest } from '../../core/tools/latest';
import type { StudioFrame } from './studioFrame';

const DEBOUNCE_MS = 220;
const PACK_CODE = /^[\da-f-]{8,}$/i;

interface DiscoveryState {
  query: string;
  results: StickerPack[];
  searching: boolean;
  /** The pack that is being added or removed. */
  busyId: string | null;
}

export type Discovery = ReturnType<typeof createDiscovery>;

/** The search for other people's packs. */
export function createDiscovery(frame: StudioFrame) {
  const { client } = frame;
  const store = createStore<DiscoveryState>(() => ({ query: '', results: [], searching: false, busyId: null }));
  let timer: ReturnType<typeof setTimeout> | undefined;
  const searches = createLatest();

  /** A private pack is in no search, but whoever has its code may see it. */
  async function findPacks(query: string): Promise<StickerPack[]> {
    const found = await client.discoverStickerPacks(query);
    if (found.length > 0 || !PACK_CODE.test(query)) return found;
    const pack = await client.fetchStickerPackById(query);
    return pack ? [pack] : [];
  }

  /** Leaves the cards on the screen meanwhile. Only the newest search counts. */
  async function refresh(): Promise<void> {
    const { isLatest } = searches.begin();
    try {
      const results = await findPacks(store.getState().query.trim());
      if (isLatest()) store.setState({ results });
    } catch (error) {
      if (isLatest()) frame.showFailure(error, 'Не удалось выполнить поиск паков');
    }
    if (isLatest()) store.setState({ searching: false });
  }

  function searchDiscoverPacks(): Promise<void> {
    clearTimeout(timer);
    store.setState({ searching: true });
    return refresh();
  }

  function setQuery(query: string): void {
    store.setState({ query });
    clearTimeout(timer);
    if (query.trim()) timer = setTimeout(searchDiscoverPacks, DEBOUNCE_MS);
    else void searchDiscoverPacks();
  }

  async function toggleDiscoverSubscription({ id, isOwned, isSubscribed }: StickerPack): Promise<void> {
    if (isOwned || store.getState().busyId) return;
    frame.clearError();
    store.setState({ busyId: id });
    try {
      if (isSubscribed) await client.unsubscribeStickerPack(id);
      else frame.offerPack((await client.subscribeStickerPack(id)).id);
      // The search that the change has started may be slow, or fail.
      store.setState(({ results }) => ({
        results: results.map((pack) => (pack.id === id ? { ...pack, isSubscribed: !isSubscribed } : pack)),
      }));
    } catch (error) {
      frame.showFailure(error, 'Не удалось обновить подписку на пак');
    }
    store.setState({ busyId: null });
  }

  /** For as long as the tab shows. Returns what closes it. */
  function open(): () => void {
    setQuery(store.getState().query);
    const unsubscribe = client.onStickersUpdated(() => void refresh());
    return () => {
      clearTimeout(timer);
      searches.cancel();
      unsubscribe();
    };
  }

  return { store, setQuery, searchDiscoverPacks, toggleDiscoverSubscription, open };
}
