import { createStore, type StoreApi } from 'zustand/vanilla';
import { createMutex } from '../../core/tools/mutex';
import type { UploadProgress } from '../../core/transfer/transfer';
import type { ChatContext } from '../chatContext';
import type { TransferSubject } from '../chatPolicy';

/** One entry of the upload bar. */
export interface Transfer {
  /** Unique over all rooms. */
  id: string;
  /** "Отправка файла", or "[2/3] озеро.jpg": as the layout names it. */
  label: string;
  progress: UploadProgress;
}

type ReportProgress = (update: Partial<TransferSubject> & { progress: UploadProgress }) => void;

/** What the upload bar needs. */
export interface Uploads {
  /** Running and waiting uploads, oldest first. */
  readonly store: StoreApi<readonly Transfer[]>;
  cancel(transferId: string): void;
}

/**
 * The uploads started in one room. The room's own files and forwarded ones have a queue each, so that neither waits for
 * the other; within a queue they run one at a time, in order.
 */
export interface TransferQueue extends Uploads {
  /** Settles as `run` does. Rejects with an abort error when it is cancelled while still waiting. */
  add<Result>(
    queue: 'own' | 'forwarded',
    subject: TransferSubject,
    run: (signal: AbortSignal, report: ReportProgress) => Promise<Result>,
  ): Promise<Result>;
  /** The room is gone. What was forwarded from it belongs to others. */
  end(): void;
}

export function createTransferQueue({ session, getPolicy }: ChatContext, roomId: string): TransferQueue {
  const store = createStore<readonly Transfer[]>(() => []);
  const controllers = { own: new Map<string, AbortController>(), forwarded: new Map<string, AbortController>() };
  const queues = { own: createMutex(), forwarded: createMutex() };
  let count = 0;

  return {
    store,
    add: (queue, first, run) => {
      count += 1;
      const id = `${roomId}/${count}`;
      const controller = new AbortController();
      const { signal } = controller;
      let subject = first;
      controllers[queue].set(id, controller);

      const describe = (progress: UploadProgress): Transfer => {
        const isDev = session.store.getState().user?.isDev ?? false;
        return { id, progress, label: getPolicy().texts.upload(subject, progress.phase, isDev) };
      };
      const report: ReportProgress = ({ progress, ...update }) => {
        subject = { ...subject, ...update };
        store.setState((transfers) => transfers.map((entry) => (entry.id === id ? describe(progress) : entry)), true);
      };
      const remove = () => {
        controllers[queue].delete(id);
        store.setState((transfers) => transfers.filter((entry) => entry.id !== id), true);
      };

      store.setState((transfers) => [...transfers, describe(initialProgress(first.fileSize))], true);
      // Once started, only `run` knows the outcome: the last file may have been delivered despite the cancel.
      return queues[queue](() => run(signal, report), { signal }).finally(remove);
    },
    cancel: (id) => (controllers.own.get(id) ?? controllers.forwarded.get(id))?.abort(),
    end: () => {
      for (const controller of controllers.own.values()) controller.abort();
    },
  };
}

/** The uploads of several rooms as one list. */
export function combineUploads(): Uploads & { include(uploads: Uploads): void } {
  const store = createStore<readonly Transfer[]>(() => []);
  const busy = new Set<Uploads>();

  return {
    store,
    include: (uploads) => {
      uploads.store.subscribe((transfers) => {
        if (transfers.length > 0) busy.add(uploads);
        else busy.delete(uploads);
        const all = [...busy].flatMap((queue) => queue.store.getState());
        store.setState(all, true);
      });
    },
    cancel: (transferId) => {
      for (const uploads of busy) uploads.cancel(transferId);
    },
  };
}

export function initialProgress(totalBytes: number): UploadProgress {
  return { percent: 0, loadedBytes: 0, totalBytes, phase: 'preparing' };
}
