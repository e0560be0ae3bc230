import type { Message } from '../../../protocol/records';
import { createSvgAddress, UNKNOWN_TYPE } from '../crypto/fileTypes';
import { createAbortError } from '../failure';
import { BoundedCache } from '../tools/boundedCache';
import { inferMediaMime, shouldAutoDecryptAttachment } from '../transfer/mediaTypes';
import type { SendMediaRequest } from './session';
import { missingKeyFailure, type SessionContext } from './sessionContext';
import { findRoom } from './sessionState';

/** A readable file of a message. Its address is good until `release`, whatever else is opened meanwhile. */
export interface FileLease {
  /** An object URL, a "data:" address for plain SVG pictures, or the plain address of unencrypted media. */
  readonly url: string;
  /** Absent for unencrypted media. */
  readonly blob?: Blob;
  release(): void;
}

export interface OpenFileOptions {
  onProgress?: (percent: number) => void;
  /** For loads without a tap: a larger file fails with `FileTooLarge`, unless somebody else has asked for it. */
  maxBytes?: number;
}

/** Decrypted files of messages. */
export interface FileStore {
  /** Callers who want the same file share one download. Their `onProgress` must not throw. */
  openFile(message: Message, options?: OpenFileOptions): Promise<FileLease>;
  openCachedFile(message: Message): FileLease | null;
  /** Whoever sends a file sees it in its message without a download. What wouldn't load by itself isn't kept. */
  keepSentFile(path: string, sent: SendMediaRequest): Promise<void>;
  /** At logout: ends downloads and revokes every address. */
  reset(): void;
}

/** Files without a lease that stay here in case they are looked at again. */
const MAX_FREE_FILES = 80;
/** Large ones lie on disk, where each site has only so much room. The newest stays in any case. */
const MAX_FREE_BYTES = 1024 ** 3;

interface OpenedFile {
  url: string;
  blob: Blob;
  leases: number;
}

interface Download {
  done: Promise<void>;
  /** Everybody who waits for it. The highest of their limits counts. */
  callers: OpenFileOptions[];
}

export function createFileStore(context: SessionContext): FileStore {
  const { keyring, store, environment } = context;
  const { objectUrls, server, transfer } = environment;
  /** By server path, like the free ones and the downloads. */
  const leased = new Map<string, OpenedFile>();
  const free = new BoundedCache<string, OpenedFile>({
    maxEntries: MAX_FREE_FILES,
    maxWeight: MAX_FREE_BYTES,
    weigh: ({ blob }) => blob.size,
    release: revoke,
  });
  const downloads = new Map<string, Download>();
  let session = new AbortController();

  function lease(path: string, file: OpenedFile): FileLease {
    file.leases += 1;
    leased.set(path, file);
    let isHeld = true;
    const release = () => {
      if (!isHeld) return;
      isHeld = false;
      file.leases -= 1;
      // After a sign-out, another file may lie there.
      if (file.leases > 0 || leased.get(path) !== file) return;
      leased.delete(path);
      free.set(path, file);
    };
    return { url: file.url, blob: file.blob, release };
  }

  function revoke({ url, blob }: OpenedFile) {
    if (url.startsWith('blob:')) objectUrls.revoke(url);
    transfer.releaseDecryptedFile(blob);
  }

  async function download(message: Message, signal: AbortSignal, callers: readonly OpenFileOptions[]) {
    const room = findRoom(store.getState(), message.roomId);
    const found = room && (await keyring.roomKey(room, message.keyEpoch));
    if (!found) throw missingKeyFailure(context);

    const mimeType = mediaTypeOf(message);
    const blob = await transfer.downloadAndDecryptFile({
      url: message.fileUrl,
      roomKey: found.key,
      mimeType,
      signal,
      onProgress: (percent) => {
        for (const { onProgress } of callers) onProgress?.(percent);
      },
      getMaxBytes: () => Math.max(...callers.map(({ maxBytes = Number.POSITIVE_INFINITY }) => maxBytes)),
    });
    // The callers take their leases at once.
    await open(blob, mimeType, signal, (file) => leased.set(message.fileUrl, file));
  }

  /** Gives it an address, unless the session has ended meanwhile. */
  async function open(blob: Blob, mimeType: string, signal: AbortSignal, keep: (file: OpenedFile) => void) {
    const svgAddress = await createSvgAddress(blob, mimeType);
    if (signal.aborted) {
      transfer.releaseDecryptedFile(blob);
      throw createAbortError();
    }
    keep({ url: svgAddress ?? objectUrls.create(blob), blob, leases: 0 });
  }

  async function keepSentFile(path: string, { file, type, fileName, fileMime = '' }: SendMediaRequest) {
    const message = { type, fileName, fileMime, fileSize: file.size };
    if (!shouldAutoDecryptAttachment(message)) return;
    const { signal } = session;
    const mimeType = mediaTypeOf(message);
    try {
      // A copy: somebody may change or delete the chosen file, and its message would show nothing.
      const copy = new Blob([await file.arrayBuffer()], { type: mimeType });
      await open(copy, mimeType, signal, (opened) => free.set(path, opened));
    } catch {
      // It is downloaded like any other.
    }
  }

  function startDownload(message: Message): Download {
    const path = message.fileUrl;
    const callers: OpenFileOptions[] = [];
    const { signal } = session;
    const done = download(message, signal, callers).finally(() => {
      if (!signal.aborted) downloads.delete(path);
    });
    const started = { done, callers };
    downloads.set(path, started);
    return started;
  }

  async function openFile(message: Message, options: OpenFileOptions = {}) {
    const opened = openCachedFile(message);
    if (opened) {
      options.onProgress?.(100);
      return opened;
    }
    const { done, callers } = downloads.get(message.fileUrl) ?? startDownload(message);
    callers.push(options);
    await done;
    const downloaded = openCachedFile(message);
    // Signed out in this very moment.
    if (!downloaded) throw createAbortError();
    return downloaded;
  }

  function openCachedFile(message: Message): FileLease | null {
    const path = message.fileUrl;
    // Anything else was never encrypted.
    if (!path.startsWith('/uploads/')) return { url: server.resolveUrl(path), release: () => undefined };
    const file = leased.get(path) ?? free.take(path);
    return file ? lease(path, file) : null;
  }

  function reset() {
    session.abort();
    session = new AbortController();
    downloads.clear();
    for (const file of leased.values()) revoke(file);
    leased.clear();
    free.clear();
  }

  return { openFile, openCachedFile, keepSentFile, reset };
}

/** The type that players and pictures need. Names and types come from the sender and may be missing. */
function mediaTypeOf({ type, fileName, fileMime }: Pick<Message, 'type' | 'fileName' | 'fileMime'>): string {
  const known = inferMediaMime(type === 'file' ? fileName : '', fileMime);
  if (known !== UNKNOWN_TYPE) return known;
  if (type === 'voice') return 'audio/webm';
  if (type === 'video_note') return 'video/mp4';
  return fileName.toLowerCase().endsWith('.tgs') ? 'application/x-tgsticker' : UNKNOWN_TYPE;
}
