/*
 * Fetches an encrypted file and gives back its decrypted Blob, trying again under withRetries.
 * Each fetchOnce watches its connection from before the request until decryption has ended, and
 * every byte count reported on the way keeps that connection alive and is held against the size
 * limit. A 404 gets a second look after a short wait. The flag for this is shared by all tries, so
 * the second look is spent once per download.
 */
import { QEL2_CHUNK_OVERHEAD, QEL2_CHUNK_PLAIN_SIZE, QEL2_HEADER_BYTES } from '../../../protocol/limits';
import { readRecord } from '../../../protocol/untrusted';
import { decryptFileResponse } from '../crypto/arrivingFile';
import { createAbortError, Failure, ServerRefusal } from '../failure';
import { readReason } from '../server/fetchAnswer';
import { fetchWhenFree } from '../server/fetchWhenFree';
import { sleepAbortable } from '../tools/sleepAbortable';
import { refuseWebPage } from './fetchFile';
import { readWithinLimit } from './readWithinLimit';
import type { DownloadRequest, TransferParts } from './transfer';
import { watchConnection, withRetries } from './watchedConnection';

const DOWNLOAD_RETRY_BACKOFFS_MS = [800, 1600, 3200];
/** A message can arrive before its file can be seen. */
const MISSING_FILE_WAIT_MS = 600;
/**
 * A 503 answer with a longer body is given up unread, and the plain server error is reported
 * instead.
 */
const MAX_REFUSAL_BYTES = 1024;

/** A download has outgrown its limit. `size` is what the file has at least. */
export class FileTooLarge extends Failure {
  constructor(readonly size: number) {
    super('Файл слишком большой для автоматической загрузки');
  }
}

/** A server that keeps its files elsewhere can't reach them. The message is its own explanation. */
export class FileUnavailable extends ServerRefusal {
  constructor(reason: string) {
    super(reason, 503);
  }
}

export async function downloadAndDecryptFile(
  { server, clock }: TransferParts,
  { url, roomKey, mimeType, signal, onProgress, getMaxBytes }: DownloadRequest,
): Promise<Blob> {
  const failureText = 'Не удалось скачать файл';
  let mayAppear = true;

  /** Null when the file isn't there yet. */
  async function fetchOnce(): Promise<Blob | null> {
    if (signal?.aborted) throw createAbortError('Загрузка файла отменена');
    const connection = watchConnection(clock, { signal });
    const onBytes = (knownSize: number) => {
      connection.touch();
      server.signsOfLife.emit('download');
      // The limit speaks of the plain file, the count of the encrypted one, so the limit is
      // converted first. It is asked for anew at each count and may change while the file loads.
      if (getMaxBytes && knownSize > containerSize(getMaxBytes())) throw new FileTooLarge(knownSize);
    };
    try {
      const patience = { clock, onWait: () => connection.touch() };
      const response = await fetchWhenFree(server.fetch, url, { signal: connection.signal }, patience);
      const isMissing = response.status === 404 && mayAppear;
      // A 404 that may still turn into a file skips this check; on the second look its page is
      // examined too.
      if (!isMissing) await refuseWebPage(response);
      if (response.status === 503) throw await unavailable(response);
      if (!response.ok) {
        // Nobody reads this body any more. A failing cancel is swallowed, or it would surface as
        // an unhandled rejection.
        response.body?.cancel().catch(() => {});
        if (isMissing) return null;
        throw refusal(response.status);
      }
      return await decryptFileResponse(roomKey, response, mimeType, { onProgress, onBytes });
    } catch (error) {
      // A Failure, such as FileTooLarge or a refusal, already carries its sentence; anything else
      // is put into words by the connection.
      throw error instanceof Failure ? error : connection.explain(failureText);
    } finally {
      connection.end();
    }
  }

  return withRetries({ clock, waits: DOWNLOAD_RETRY_BACKOFFS_MS, signal }, async () => {
    const early = await fetchOnce();
    if (early) return early;
    // From here on a 404 throws inside fetchOnce, in later retries as well.
    mayAppear = false;
    await sleepAbortable(clock, MISSING_FILE_WAIT_MS, signal);
    const file = await fetchOnce();
    if (!file) throw refusal(404);
    return file;
  });
}

/**
 * Each chunk that is begun costs a full overhead: one byte more than a chunk holds counts two, and
 * an empty file is the header alone.
 */
function containerSize(plainSize: number): number {
  return plainSize + QEL2_HEADER_BYTES + Math.ceil(plainSize / QEL2_CHUNK_PLAIN_SIZE) * QEL2_CHUNK_OVERHEAD;
}

async function unavailable({ body }: Response): Promise<Failure> {
  const answer = body && (await readWithinLimit(body, MAX_REFUSAL_BYTES));
  const reason = readReason(readRecord(await answer?.text()));
  return reason ? new FileUnavailable(reason) : refusal(503);
}

function refusal(status: number): Failure {
  if (status === 401) return new Failure('Требуется авторизация');
  if (status === 403) return new Failure('Нет доступа к файлу');
  if (status === 404) return new Failure('Файл не найден на сервере');
  if (status >= 500) return new ServerRefusal(`Ошибка сервера (${status})`, status, false);
  return new Failure(`Не удалось загрузить файл (${status})`);
}
