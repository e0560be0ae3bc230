import { CHUNKED_UPLOAD_THRESHOLD, MAX_NON_DEV_FILE_BYTES } from '../../../protocol/limits';
import type { UploadResult } from '../../../protocol/records';
import { releaseDecryptedFile } from '../crypto/openedFile';
import { createCancelError, Failure, ServerRefusal, WebPageInstead } from '../failure';
import type { Clock } from '../platform';
import type { ServerAccess } from '../server/serverAccess';
import { type SendUpload, withToken } from './answers';
import { uploadLargeChunkedFile } from './chunkedUpload';
import { downloadAndDecryptFile } from './download';
import { type SendOnce, sendXhrOnce } from './send';
import { uploadSmallEncryptedFile } from './smallUpload';
import type { Line } from './watchedConnection';

export interface UploadProgress {
  percent: number;
  loadedBytes: number;
  totalBytes: number;
  /** `waiting`: for the network, or for a server that is down. */
  phase: 'preparing' | 'uploading' | 'waiting' | 'retrying' | 'finalizing';
  /** Only while retrying: which retry is about to start, from 1. */
  retryAttempt?: number;
}

export interface UploadRequest extends Line {
  file: Blob;
  /** What the server may know: never the real name. */
  fileName: string;
  roomKey: CryptoKey;
  userId: string;
  isDev: boolean;
  onProgress?: (progress: UploadProgress) => void;
}

export interface DownloadRequest {
  url: string;
  roomKey: CryptoKey | null;
  mimeType: string;
  signal?: AbortSignal;
  onProgress?: (percent: number) => void;
  /** The download stops with `FileTooLarge` beyond this size. Asked again and again: a tap may lift the limit. */
  getMaxBytes?: () => number;
}

/** Moves files between this device and the server, encrypted on the way. */
export interface FileTransfer {
  uploadEncryptedFile(request: UploadRequest): Promise<UploadResult>;
  downloadAndDecryptFile(request: DownloadRequest): Promise<Blob>;
  /** Frees the space of a downloaded file that nobody will read again. */
  releaseDecryptedFile(file: Blob): void;
}

export interface TransferParts {
  server: ServerAccess;
  clock: Clock;
  send: SendUpload;
}

export interface UploadParts extends TransferParts {
  line: Line;
}

interface TransferEnvironment extends Omit<TransferParts, 'send'> {
  /** `sendFetchOnce` outside a browser. */
  send?: SendOnce;
}

const STOPPED_ON_ITS_WAY = 'Прокси на пути к серверу не пропускает этот файл: похоже, он слишком большой.';

export function createFileTransfer({ server, clock, send = sendXhrOnce }: TransferEnvironment): FileTransfer {
  const parts: TransferParts = { server, clock, send: withToken(server, send) };
  return {
    async uploadEncryptedFile(request) {
      const { file, isDev, signal, onReconnect, isConnected } = request;
      if (signal?.aborted) throw createCancelError();
      if (!file?.size) throw new Failure('Нельзя отправить пустой файл (0 байт)');
      if (!isDev && file.size > MAX_NON_DEV_FILE_BYTES) {
        throw new Failure('Для обычных пользователей максимальный размер файла — 5 ГБ');
      }
      const isSmall = file.size < CHUNKED_UPLOAD_THRESHOLD;
      const upload = isSmall ? uploadSmallEncryptedFile : uploadLargeChunkedFile;
      try {
        const line = { signal, onReconnect, isConnected };
        return await upload({ ...parts, line }, { ...request, fileName: request.fileName.trim() || 'file' });
      } catch (error) {
        if (isStoppedOnItsWay(error)) throw new Failure(STOPPED_ON_ITS_WAY);
        if (error instanceof Failure) throw error;
        throw new Failure(isSmall ? 'Ошибка загрузки файла' : 'Ошибка передачи фрагмента файла', { cause: error });
      }
    },
    downloadAndDecryptFile: (request) => downloadAndDecryptFile(parts, request),
    releaseDecryptedFile,
  };
}

/** Our server says itself what it refuses, so this came from a proxy. Texts are small enough for it. */
function isStoppedOnItsWay(error: unknown): boolean {
  return (
    error instanceof WebPageInstead || (error instanceof ServerRefusal && error.status === 413 && !error.hasReason)
  );
}
