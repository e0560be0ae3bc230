/*
 * Sends files through an outbox. Each becomes an entry whose run function waits for what goes
 * before it, loads the file if only a loader was given, uploads it once and gives the resulting
 * message. Uploads share one abort controller, which stopUploads aborts and replaces.
 */
import { type RetryStep, withRetries } from '../../transfer/watchedConnection';
import { onReconnect } from '../onReconnect';
import type { Session } from '../session';
import type { SessionContext } from '../sessionContext';
import type { ReportProgress } from '../upload';
import type { Outbox } from './outbox';
import type { UploadFile } from './uploadFile';

export interface FileSending extends Pick<Session, 'sendMedia'> {
  /** Logout ends every upload. */
  stopUploads(): void;
}

export function createFileSending(
  context: Pick<SessionContext, 'environment' | 'store'>,
  outbox: Pick<Outbox, 'send'>,
  uploadFile: UploadFile,
): FileSending {
  const { environment, store } = context;
  let running = new AbortController();

  const sendMedia: Session['sendMedia'] = async (roomId, media, { signal: cancelled, after, batch } = {}) => {
    const signal = AbortSignal.any([running.signal, ...(cancelled ? [cancelled] : [])]);
    const { fileName, size } = 'load' in media ? media : { fileName: media.fileName, size: media.file.size };
    const started = { percent: 0, loadedBytes: 0, totalBytes: size, phase: 'preparing' } as const;

    const run = async (report: ReportProgress) => {
      // An abort during this wait shows only at the check below. If the wait rejects, nothing is
      // loaded or uploaded.
      await after;
      signal.throwIfAborted();
      const line = {
        signal,
        onReconnect: (goOn: () => void) => onReconnect(context, goOn),
        isConnected: () => store.getState().connected,
      };
      // The step is laid over the starting values, so a report made while loading still has
      // percent and byte counts.
      const onRetry = (step: RetryStep) => report({ ...started, ...step });
      const plan = { ...line, clock: environment.clock, waits: [], onRetry };
      const request = 'load' in media ? await withRetries(plan, media.load) : media;
      signal.throwIfAborted();
      return uploadFile(roomId, request, { ...line, report });
    };
    return outbox.send({ roomId, upload: { fileName, batch, progress: started, run } }, { signal });
  };

  return {
    sendMedia,
    stopUploads: () => {
      // Abort comes before the replacement: the other way round, the new controller would be
      // aborted and the running uploads would go on.
      running.abort();
      running = new AbortController();
    },
  };
}
