import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import type { FileLease } from '../../core/session/files';
import { FileTooLarge, FileUnavailable } from '../../core/transfer/download';
import { autoDecryptLimit } from '../../core/transfer/mediaTypes';
import { attachmentKind } from '../attachmentKind';
import type { ChatContext } from '../chatContext';
import type { FileOrigin } from '../chatPolicy';
import type { LoadQueue } from './loadQueue';
import type { PictureSizes } from './pictureSizes';

export interface AttachmentsState {
  /** Percent by message id, while a file is loading after a tap. */
  loading: Readonly<Record<string, number>>;
  /** Files that don't load by themselves, but were asked for during this visit. */
  wanted: ReadonlySet<string>;
  /** Files that turned out too large to load by themselves, whatever their sender declared: bytes by message id. */
  oversized: ReadonlyMap<string, number>;
}

export type OpenedFile =
  | { phase: 'loading'; percent: number }
  | { phase: 'ready'; url: string }
  /** Shown with the button "Повторить". `reason` is the server's own sentence, where it gave one. */
  | { phase: 'failed'; reason?: string };

/** The files of the room's messages. */
export interface Attachments {
  readonly store: StoreApi<AttachmentsState>;
  readonly sizes: PictureSizes;
  /** For `useAttachment`: reports each phase until the returned function closes the file. */
  open(message: Message, onChange: (file: OpenedFile) => void): () => void;
  /** The tap on a file that doesn't load by itself. */
  loadAttachmentOnTap(message: Message, origin?: FileOrigin): Promise<void>;
  /** Puts the file on the device, loading it first where needed. */
  downloadAttachment(message: Message, origin?: FileOrigin): Promise<void>;
}

export interface OwnedAttachments extends Attachments {
  leave(): void;
}

/** What to do with a file once it is loaded. */
interface FileRequest {
  origin: FileOrigin;
  shows: boolean;
  saves: boolean;
}

/** A large file's URL must stay valid while the browser is still saving it. */
const SAVING_MS = 10 * 60_000;

export function createAttachments(context: ChatContext, queue: LoadQueue, sizes: PictureSizes): OwnedAttachments {
  const { session, device, getPolicy } = context;
  const { clock } = session.environment;
  const store = createStore<AttachmentsState>(() => ({ loading: {}, wanted: new Set(), oversized: new Map() }));
  /** By message id, while the file loads. */
  const pending = new Map<string, FileRequest>();
  const isDev = () => session.store.getState().user?.isDev ?? false;

  const showPercent = (messageId: string, percent: number | null) =>
    store.setState(({ loading: { [messageId]: _, ...others } }) => ({
      loading: percent === null ? others : { ...others, [messageId]: percent },
    }));

  const setWanted = (messageId: string, isWanted: boolean) => {
    const wanted = new Set(store.getState().wanted);
    if (isWanted) wanted.add(messageId);
    else wanted.delete(messageId);
    store.setState({ wanted });
  };

  /** A file loads once: a second tap is merged into the pending request. */
  const fetchFile = async (message: Message, request: FileRequest) => {
    const running = pending.get(message.id);
    if (running) {
      running.shows ||= request.shows;
      running.saves ||= request.saves;
      return;
    }
    pending.set(message.id, request);
    showPercent(message.id, 0);
    try {
      const lease = await session.openFile(message, { onProgress: (percent) => showPercent(message.id, percent) });
      const isRoomOpen = session.store.getState().open?.roomId === message.roomId;
      if (request.shows && isRoomOpen) setWanted(message.id, true);
      if (request.saves) await saveOpened(message, lease, request.origin);
      else lease.release();
    } catch (error) {
      context.showFailure(error, getPolicy().texts.fileNotLoaded(request, isDev()));
    } finally {
      pending.delete(message.id);
      showPercent(message.id, null);
    }
  };

  const saveOpened = async (message: Message, lease: FileLease, origin: FileOrigin) => {
    try {
      const name = message.fileName || getPolicy().nameForSaving(attachmentKind(message), origin, clock.now());
      const savedText = await device.saveFile(lease.url, name);
      if (getPolicy().announcesSavedFile) context.showNotice(savedText, 'success');
    } catch (error) {
      context.showFailure(error, getPolicy().texts.notSaved(origin));
    } finally {
      clock.after(SAVING_MS, lease.release);
    }
  };

  return {
    store,
    sizes,

    open: (message, onChange) => {
      let lease = session.openCachedFile(message);
      if (!lease && store.getState().wanted.has(message.id)) {
        // The cache has dropped it: a file this large isn't downloaded again without another tap.
        setWanted(message.id, false);
        return () => undefined;
      }
      let isClosed = false;
      const load = async () => {
        try {
          const onProgress = (percent: number) => !isClosed && onChange({ phase: 'loading', percent });
          const opened = await session.openFile(message, { onProgress, maxBytes: autoDecryptLimit(message) });
          if (isClosed) return opened.release();
          lease = opened;
          onChange({ phase: 'ready', url: opened.url });
        } catch (error) {
          if (error instanceof FileTooLarge) {
            store.setState(({ oversized }) => ({ oversized: new Map(oversized).set(message.id, error.size) }));
          } else if (!isClosed) {
            onChange({ phase: 'failed', reason: error instanceof FileUnavailable ? error.message : undefined });
          }
        }
      };
      onChange(lease ? { phase: 'ready', url: lease.url } : { phase: 'loading', percent: 0 });
      const cancelLoad = lease ? undefined : queue.add(message.createdAt, load);
      return () => {
        isClosed = true;
        cancelLoad?.();
        lease?.release();
      };
    },

    loadAttachmentOnTap: (message, origin = 'message') => {
      const { loadAlsoSaves, detailsSaveVideo } = getPolicy();
      const kind = attachmentKind(message);
      const saves = loadAlsoSaves.includes(kind) || (detailsSaveVideo && origin === 'details' && kind === 'video');
      return fetchFile(message, { origin, shows: true, saves });
    },

    downloadAttachment: async (message, origin = 'message') => {
      const cached = session.openCachedFile(message);
      const shows = getPolicy().saveAlsoShows;
      if (cached && shows) setWanted(message.id, true);
      if (cached) return saveOpened(message, cached, origin);
      context.showNotice(getPolicy().texts.saving?.(isDev()));
      await fetchFile(message, { origin, shows, saves: true });
    },

    leave: () => store.setState({ wanted: new Set() }),
  };
}
