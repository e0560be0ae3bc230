import { createStore } from 'zustand/vanilla';
import { describeError, isAbortError } from '../../core/failure';
import { type NoticeTone, showNotice } from '../../widgets/notices/notices';
import { markPlace } from '../../widgets/overlays/markPlace';
import type { StickerClient } from '../client/stickerClient';

export type StudioTab = 'mine' | 'telegram' | 'discover';

export interface StudioUploadProgress {
  /** Null until the pack for imported files exists. */
  packId: string | null;
  current: number;
  total: number;
  status: string;
}

export interface StudioState {
  tab: StudioTab;
  /** Until the first load of the pack list has ended. The list itself is in the client's store. */
  loading: boolean;
  /** Where no listed pack has this id, the first one is selected. */
  selectedPackId: string | null;
  notice: string;
  error: string;
  /** The one batch of files that runs, whichever tab started it. */
  progress: StudioUploadProgress | null;
  newPackName: string;
  creating: boolean;
  removeBg: boolean;
}

/** What each visit begins with. The rest of the state lasts until the sign-out. */
const NEW_VISIT = { tab: 'mine', loading: true, notice: '', error: '' } satisfies Partial<StudioState>;

export type StudioFrame = ReturnType<typeof createStudioFrame>;

/** What the tabs of the studio share. */
export function createStudioFrame(client: StickerClient) {
  const store = createStore<StudioState>(() => ({
    ...NEW_VISIT,
    selectedPackId: null,
    progress: null,
    newPackName: '',
    creating: false,
    removeBg: true,
  }));
  let isOpen = false;
  const isSameAccount = client.watchAccount();

  /** Uploads go on when the studio closes, and their outcome still has to reach the person, but not the next one. */
  function report(banner: Partial<StudioState>, text: string, tone: NoticeTone): void {
    if (isOpen) store.setState(banner);
    else if (isSameAccount()) showNotice(text, tone);
  }

  const showError = (error: string) => report({ error }, error, 'error');

  function showFailure(error: unknown, fallback: string): void {
    if (!isAbortError(error)) showError(describeError(error, fallback));
  }

  /** Selects a pack that has just arrived, but not under the eyes of somebody who works on another one. */
  function offerPack(selectedPackId: string): void {
    if (!isOpen || store.getState().tab !== 'mine') store.setState({ selectedPackId });
  }

  async function reloadStudioPacks(preferredId?: string): Promise<void> {
    if (preferredId) offerPack(preferredId);
    try {
      await client.fetchStickerPacks(true);
    } catch (error) {
      // The failure of an action tells more than that of the reload after it.
      if (isOpen && !store.getState().error) showFailure(error, 'Не удалось загрузить стикерпаки');
    }
    store.setState({ loading: false });
  }

  async function createPack(): Promise<void> {
    const { newPackName, selectedPackId, creating } = store.getState();
    if (!newPackName.trim() || creating) return;
    store.setState({ creating: true, error: '' });
    try {
      const { id } = await client.createStickerPack(newPackName.trim());
      // Meanwhile the name of the next pack may have been typed, or another pack chosen.
      store.setState((now) => ({
        newPackName: now.newPackName === newPackName ? '' : now.newPackName,
        selectedPackId: now.selectedPackId === selectedPackId ? id : now.selectedPackId,
      }));
    } catch (error) {
      showFailure(error, 'Не удалось создать стикерпак');
    }
    store.setState({ creating: false });
  }

  return {
    client,
    store,
    showError,
    showFailure,
    reloadStudioPacks,
    offerPack,
    createPack,
    clearError: () => store.setState({ error: '' }),
    clearBanners: () => store.setState({ error: '', notice: '' }),
    showTab: (tab: StudioTab) => store.setState({ tab }),
    selectPack: (selectedPackId: string) => store.setState({ selectedPackId }),
    /** The returned function tells whether the person is still on this tab, and has opened or typed nothing since. */
    markTab(): () => boolean {
      const { tab } = store.getState();
      const isSamePlace = markPlace();
      return () => isOpen && store.getState().tab === tab && isSamePlace();
    },
    showImported: (notice: string, mayChangeTab: boolean) =>
      report({ notice, ...(mayChangeTab && { tab: 'mine' }) }, notice, 'success'),
    /** Returns what closes it. */
    open(): () => void {
      isOpen = true;
      void reloadStudioPacks();
      const unsubscribe = client.onStickersUpdated(() => void reloadStudioPacks());
      return () => {
        isOpen = false;
        unsubscribe();
        store.setState(NEW_VISIT);
      };
    },
  };
}
