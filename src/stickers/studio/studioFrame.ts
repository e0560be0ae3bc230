import { createStore } from 'zustand/vanilla';
import { describeError, isAbortError } from '../../core/failure';
import { type NoticeTone, showNotice } from '../../widgets/notices/notices';
import type { StickerClient } from '../client/stickerClient';

export type StudioTab = 'mine' | 'telegram' | 'discover';

export interface StudioUploadProgress {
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
  removeBg: boolean;
}

export type StudioFrame = ReturnType<typeof createStudioFrame>;

/** What the tabs of the studio share. */
export function createStudioFrame(client: StickerClient) {
  const store = createStore<StudioState>(() => ({
    tab: 'mine',
    loading: true,
    selectedPackId: null,
    notice: '',
    error: '',
    progress: null,
    newPackName: '',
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

  async function reloadStudioPacks(preferredId?: string): Promise<void> {
    if (preferredId) store.setState({ selectedPackId: preferredId });
    try {
      await client.fetchStickerPacks(true);
    } catch (error) {
      // The failure of an action tells more than that of the reload after it.
      if (isOpen && !store.getState().error) showFailure(error, 'Не удалось загрузить стикерпаки');
    }
    store.setState({ loading: false });
  }

  return {
    client,
    store,
    showError,
    showFailure,
    reloadStudioPacks,
    clearError: () => store.setState({ error: '' }),
    clearBanners: () => store.setState({ error: '', notice: '' }),
    showTab: (tab: StudioTab) => store.setState({ tab }),
    selectPack: (selectedPackId: string) => store.setState({ selectedPackId }),
    showImported: (notice: string) => report({ notice, tab: 'mine' }, notice, 'success'),
    /** Returns what closes it. */
    open(): () => void {
      isOpen = true;
      void reloadStudioPacks();
      const unsubscribe = client.onStickersUpdated(() => void reloadStudioPacks());
      return () => {
        isOpen = false;
        unsubscribe();
      };
    },
  };
}
