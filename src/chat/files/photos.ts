/*
 * Keeps the state of the photo viewer for one list of messages. `show` picks the list's available
 * photos and opens at the tapped one, `turnTo` moves among them, and `close` empties the state.
 * The items are fixed when the viewer opens, but each photo's file is requested only through its
 * own `open`.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { autoDecryptLimit, shouldAutoDecryptAttachment } from '../../core/transfer/mediaTypes';
import type { LightboxItem } from '../../widgets/lightbox/MediaLightbox';
import { attachmentKind } from '../attachmentKind';
import type { ChatContext } from '../chatContext';

export interface ShownPhotos {
  /** None while the viewer is closed. */
  items: readonly LightboxItem[];
  index: number;
}

/** The photos of a list, for the viewer. */
export interface Photos {
  readonly store: StoreApi<ShownPhotos>;
  show(message: Message): void;
  turnTo(index: number): void;
  close(): void;
  save(item: LightboxItem): Promise<void>;
}

const CLOSED: ShownPhotos = { items: [], index: 0 };

export function createPhotos(context: ChatContext, getMessages: () => readonly Message[]): Photos {
  const { session, device, getPolicy } = context;
  const store = createStore<ShownPhotos>(() => CLOSED);

  /** Swiping in the viewer must not download a photo that is too large to load without a tap. */
  const isAvailable = (photo: Message) => {
    // The lease only answers whether a cached copy exists, so it is given back at once. The viewer
    // gets its own through `open`.
    if (shouldAutoDecryptAttachment(photo)) return true;
    const cached = session.openCachedFile(photo);
    cached?.release();
    return cached !== null;
  };

  return {
    store,
    show: ({ id }) => {
      const photos = getMessages().filter(
        (message) => message.fileUrl && attachmentKind(message) === 'picture' && isAvailable(message),
      );
      const items = photos.map((message) => ({
        url: message.fileUrl,
        fileName: message.fileName || getPolicy().unnamedPhoto(session.environment.clock.now()),
        caption: message.text || undefined,
        open: () => session.openFile(message, { maxBytes: autoDecryptLimit(message) }),
      }));
      // The index counts within the filtered photos, not the messages. A tapped photo that was
      // filtered out gives -1, and the viewer stays as it was.
      const index = photos.findIndex((photo) => photo.id === id);
      if (index >= 0) store.setState({ items, index });
    },
    // `setState` merges, so the items stay. The index has to lie within them, as nothing is
    // checked here.
    turnTo: (index) => store.setState({ index }),
    close: () => store.setState(CLOSED),
    save: async ({ url, fileName }) => {
      try {
        const savedText = await device.saveFile(url, fileName ?? `photo_${session.environment.clock.now()}.png`);
        if (getPolicy().announcesSavedFile) context.showNotice(savedText, 'success');
      } catch (error) {
        context.showFailure(error, getPolicy().texts.notSaved('message'));
      }
    },
  };
}
