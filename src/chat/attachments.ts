import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../protocol/records';
import type { FileLease } from '../core/session/files';
import { attachmentKind, nameForSaving } from './attachmentKind';
import type { ChatContext } from './context';
import type { LoadOrder } from './loadOrder';

export interface AttachmentsState {
  /** Percent by message id, while a file loads that somebody asked for. */
  loading: Readonly<Record<string, number>>;
  /** Files that don't load by themselves, but were asked for. */
  wanted: ReadonlySet<string>;
}

export type OpenedFile =
  | { phase: 'loading'; percent: number }
  | { phase: 'ready'; url: string }
  /** With a button "Повторить". */
  | { phase: 'failed' };

/** In px of the file itself. */
export interface PictureSize {
  width: number;
  height: number;
}

/** The files of the room's messages. */
export interface Attachments {
  readonly store: StoreApi<AttachmentsState>;
  /** How large pictures and films turned out to be, by message id: their rows keep the place while the file is away. */
  readonly sizes: Map<string, PictureSize>;
  /** For `useAttachment`: tells how opening goes until the returned function closes the file. */
  open(message: Message, tell: (file: OpenedFile) => void): () => void;
  /** The tap on a file that doesn't load by itself. */
  load(message: Message): Promise<void>;
  /** Puts the file on the device, loading it first where needed. */
  save(message: Message): Promise<void>;
}

/** The browser copies large files from their address for a while. */
const SAVING_MS = 10 * 60_000;

export function createAttachments(context: ChatContext, order: LoadOrder): Attachments {
  const { session, device, getPolicy } = context;
  const { clock } = session.surroundings;
  const store = createStore<AttachmentsState>(() => ({ loading: {}, wanted: new Set() }));
  const isDev = () => session.store.getState().user?.isDev ?? false;

  const showPercent = (messageId: string, percent: number | null) =>
    store.setState(({ loading: { [messageId]: _, ...others } }) => ({
      loading: percent === null ? others : { ...others, [messageId]: percent },
    }));

  /** One tap, one load: further ones do nothing. */
  const fetchFile = async (message: Message, use: (lease: FileLease) => Promise<void> | void) => {
    if (message.id in store.getState().loading) return;
    showPercent(message.id, 0);
    try {
      const lease = await session.openFile(message, { onProgress: (percent) => showPercent(message.id, percent) });
      await use(lease);
    } catch (error) {
      context.tellFailure(error, isDev() ? 'Ошибка расшифровки файла' : 'Не удалось загрузить файл');
    } finally {
      showPercent(message.id, null);
    }
  };

  const saveOpened = async (message: Message, lease: FileLease) => {
    try {
      context.tell(await device.saveFile(lease.url, nameForSaving(message, clock.now())), 'success');
    } catch (error) {
      context.tellFailure(error, getPolicy().texts.notSaved);
    } finally {
      clock.after(SAVING_MS, lease.release);
    }
  };

  return {
    store,
    sizes: new Map(),

    open: (message, tell) => {
      let lease = session.openCachedFile(message);
      let isClosed = false;
      const load = async () => {
        try {
          const onProgress = (percent: number) => !isClosed && tell({ phase: 'loading', percent });
          const opened = await session.openFile(message, { onProgress });
          if (isClosed) return opened.release();
          lease = opened;
          tell({ phase: 'ready', url: opened.url });
        } catch {
          if (!isClosed) tell({ phase: 'failed' });
        }
      };
      tell(lease ? { phase: 'ready', url: lease.url } : { phase: 'loading', percent: 0 });
      const callOff = lease ? undefined : order.add(message.createdAt, load);
      return () => {
        isClosed = true;
        callOff?.();
        lease?.release();
      };
    },

    load: (message) =>
      fetchFile(message, async (lease) => {
        store.setState(({ wanted }) => ({ wanted: new Set([...wanted, message.id]) }));
        if (getPolicy().loadAlsoSaves.includes(attachmentKind(message))) await saveOpened(message, lease);
        else lease.release();
      }),

    save: async (message) => {
      const cached = session.openCachedFile(message);
      if (cached) return saveOpened(message, cached);
      context.tell(getPolicy().texts.saving?.(isDev()));
      await fetchFile(message, (lease) => saveOpened(message, lease));
    },
  };
}
