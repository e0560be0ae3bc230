import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { FileLease } from '../../core/session/files';
import { createLatest } from '../../core/tools/latest';
import { autoDecryptLimit } from '../../core/transfer/mediaTypes';
import { createKept, type Kept } from '../../widgets/overlays/keptState';
import type { ChatContext } from '../chatContext';

interface OfferedSticker {
  message: Message;
  /** Held apart from the message's row, which may scroll away or be deleted while the dialog is open. */
  file: FileLease;
  /** What was typed as the name of a new pack. */
  packName: Kept<string>;
}

/** The sticker of a message that is offered for the user's own packs. */
export interface StickerOffer {
  readonly store: StoreApi<OfferedSticker | null>;
  show(message: Message): Promise<void>;
  close(): void;
  /** The room's screen goes away: it closes unless something was typed. */
  leave(): void;
}

export function createStickerOffer(context: ChatContext): StickerOffer {
  const { session } = context;
  const store = createStore<OfferedSticker | null>(() => null);
  const offers = createLatest();

  const close = () => {
    offers.cancel();
    store.getState()?.file.release();
    store.setState(null, true);
  };

  return {
    store,
    close,
    leave: () => {
      offers.cancel();
      if (!store.getState()?.packName.getState()) close();
    },
    show: async (message) => {
      const { isLatest } = offers.begin();
      try {
        const file =
          session.openCachedFile(message) ?? (await session.openFile(message, { maxBytes: autoDecryptLimit(message) }));
        if (!isLatest()) return file.release();
        close();
        store.setState({ message, file, packName: createKept() }, true);
      } catch (error) {
        if (isLatest()) context.showFailure(error, 'Не удалось открыть стикер');
      }
    },
  };
}
