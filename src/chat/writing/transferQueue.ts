import { createStore, type StoreApi } from 'zustand/vanilla';
import { createAbortError } from '../../core/failure';
import type { UploadProgress } from '../../core/transfer/transfer';
import { formatSize } from '../../widgets/format/size';
import type { ChatContext } from '../context';
import type { TransferSubject } from '../policy';

/** One line of the upload banner. */
export interface Transfer {
  id: string;
  /** "Отправка файла", or "[2/3] озеро.jpg": as the layout names it. */
  label: string;
  progress: UploadProgress;
}

type Report = (news: Partial<TransferSubject> & { progress: UploadProgress }) => void;

/** Uploads of one room. Those of one line go one after the other, in the order in which they were asked for. */
export interface TransferQueue {
  readonly store: StoreApi<readonly Transfer[]>;
  /** Fails as `run` does, and with an abort error once it is cancelled. */
  add<Result>(
    line: 'here' | 'elsewhere',
    subject: TransferSubject,
    run: (signal: AbortSignal, report: Report) => Promise<Result>,
  ): Promise<Result>;
  cancel(transferId: string): void;
  end(): void;
}

export function createTransferQueue({ session, getPolicy }: ChatContext): TransferQueue {
  const store = createStore<readonly Transfer[]>(() => []);
  const controllers = new Map<string, AbortController>();
  const lines = { here: Promise.resolve(), elsewhere: Promise.resolve() };
  let count = 0;

  return {
    store,
    add: (line, first, run) => {
      count += 1;
      const id = `${count}`;
      const controller = new AbortController();
      const { signal } = controller;
      let subject = first;
      controllers.set(id, controller);

      const describe = (progress: UploadProgress): Transfer => {
        const isDev = session.store.getState().user?.isDev ?? false;
        return { id, progress, label: getPolicy().texts.upload(subject, progress.phase, isDev) };
      };
      const report: Report = ({ progress, ...news }) => {
        subject = { ...subject, ...news };
        store.setState((transfers) => transfers.map((entry) => (entry.id === id ? describe(progress) : entry)), true);
      };
      let hasStarted = false;
      const start = () => {
        if (signal.aborted) throw createAbortError();
        hasStarted = true;
        return run(signal, report);
      };
      // What has begun says itself how it ended: the last file may have arrived all the same.
      const calledOff = new Promise<never>((_, reject) => {
        signal.addEventListener('abort', () => !hasStarted && reject(createAbortError()));
      });
      const leave = () => {
        controllers.delete(id);
        store.setState((transfers) => transfers.filter((entry) => entry.id !== id), true);
      };

      store.setState((transfers) => [...transfers, describe(beginning(first.fileSize))], true);
      const work = lines[line].then(start);
      lines[line] = work.then(
        () => undefined,
        () => undefined,
      );
      return Promise.race([work, calledOff]).finally(leave);
    },
    cancel: (transferId) => controllers.get(transferId)?.abort(),
    end: () => {
      for (const controller of controllers.values()) controller.abort();
    },
  };
}

export function beginning(totalBytes: number): UploadProgress {
  return { percent: 0, loadedBytes: 0, totalBytes, phase: 'preparing' };
}

const MB = 1024 ** 2;

/** "1.5/12.0 МБ", below that "10 КБ / 300 КБ". */
export function formatTransferBytes({ loadedBytes, totalBytes }: UploadProgress): string {
  if (totalBytes < MB) return `${formatSize(loadedBytes)} / ${formatSize(totalBytes)}`;
  return `${(loadedBytes / MB).toFixed(1)}/${(totalBytes / MB).toFixed(1)} МБ`;
}
