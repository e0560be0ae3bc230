/*
 * Sends a session's texts and files through one outbox. A text is checked for length and handed
 * over at once. A file is handed over with a run function, which waits for its turn, loads the
 * file if only a loader was given, uploads it and gives the finished message. Uploads share one
 * abort controller, which stopUploads aborts and replaces, so that those begun afterwards can run.
 */
import { withRetries } from '../../transfer/watchedConnection';
import { onReconnect } from '../onReconnect';
import type { Session } from '../session';
import type { SessionContext } from '../sessionContext';
import { isFilm, type ReportProgress } from '../upload';
import type { Outbox } from './outbox';
import { directKeysOf, needsSealing } from './outdatedKeys';
import { refuseTooLong } from './sealing';
import type { UploadFile } from './uploadFile';

export interface Sending extends Pick<Session, 'sendText' | 'sendMedia'> {
  /** Logout ends every upload. */
  stopUploads(): void;
}

export function createSending(
  context: SessionContext,
  outbox: Pick<Outbox, 'send' | 'whenRoomsKnown'>,
  uploadFile: UploadFile,
): Sending {
  const { environment, store } = context;
  let running = new AbortController();

  const sendText: Session['sendText'] = async (roomId, text, { signal, ...options } = {}) => {
    refuseTooLong(text);
    await outbox.send({ roomId, text, options }, { signal });
  };

  const sendMedia: Session['sendMedia'] = async (roomId, media, { signal: cancelled, turn, batch } = {}) => {
    // Either the caller's signal or the shared one ends the upload. The shared controller is read
    // once, here, so an upload stays tied to the one it began with.
    const signal = AbortSignal.any([running.signal, ...(cancelled ? [cancelled] : [])]);
    const line = {
      signal,
      onReconnect: (goOn: () => void) => onReconnect(context, goOn),
      isConnected: () => store.getState().connected,
    };
    const load = async (onRetry: ReportProgress) =>
      'load' in media ? withRetries({ ...line, clock: environment.clock, waits: [], onRetry }, media.load) : media;

    const run = async (report: ReportProgress) => {
      await turn;
      // Waiting for the turn doesn't listen to the signal, so an abort during it shows only here.
      signal.throwIfAborted();
      const request = await load(report);
      signal.throwIfAborted();
      for (;;) {
        if (!line.isConnected()) report({ phase: 'waiting' });
        // Members may have come and gone during an outage: what was sent then is for those of now, as the texts are.
        await outbox.whenRoomsKnown();
        // Noted before the upload, so that the check after it can compare. If that check asks for
        // sealing, the loop uploads the same request again, without loading it anew.
        const directKeys = directKeysOf(context, roomId);
        const message = await uploadFile(roomId, request, { ...line, report });
        await outbox.whenRoomsKnown();
        // In a group, most can still read what has an old key: a film isn't uploaded again for the others.
        if (!needsSealing(context, { roomId, message, directKeys }, isFilm(request.file.size))) return message;
      }
    };
    const size = 'load' in media ? media.size : media.file.size;
    return outbox.send({ roomId, upload: { fileName: media.fileName, size, batch, run } }, { signal });
  };

  return {
    sendText,
    sendMedia,
    stopUploads: () => {
      running.abort();
      running = new AbortController();
    },
  };
}
