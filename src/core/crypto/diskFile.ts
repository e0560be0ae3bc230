import { Failure } from '../failure';
import type { DiskFileOrder } from './diskFile.worker';

/**
 * A file in the browser's private folder, for what would be too much for the page's memory. Browsers hold only
 * some hundred megabytes of Blobs, and the rest of them silently turn unreadable.
 */
export interface DiskFile {
  /** Takes over the buffer. Resolves when there is room for the next one. */
  write(bytes: ArrayBuffer): Promise<void>;
  /** The finished file, readable until it is removed. */
  close(): Promise<File>;
  remove(): void;
}

const FOLDER = 'open-files';

/** Null where the browser has no such folder. */
export async function createDiskFile(): Promise<DiskFile | null> {
  try {
    const folder = await ownFolder();
    const name = crypto.randomUUID();
    const file = await folder.getFileHandle(name, { create: true });
    const { port1: port, port2 } = new MessageChannel();
    const opened = answerOn(port);
    writer ??= startWriter();
    writer.worker.postMessage({ file, port: port2 } satisfies DiskFileOrder, [port2]);
    await Promise.race([opened, writer.broken]);
    return assembleDiskFile(port, file, () => folder.removeEntry(name));
  } catch {
    return null;
  }
}

function assembleDiskFile(port: MessagePort, file: FileSystemFileHandle, removeEntry: () => Promise<void>): DiskFile {
  /** No mutex: after a failed write, those behind it must fail too. */
  let lastWrite: Promise<void> = Promise.resolve();

  async function send(bytes: ArrayBuffer | null) {
    await lastWrite;
    const written = answerOn(port);
    port.postMessage(bytes, bytes ? [bytes] : []);
    lastWrite = written;
    // The next write or close throws it.
    written.catch(() => {});
  }

  let closing: Promise<void> | undefined;
  const close = () => {
    closing ??= send(null).then(() => lastWrite);
    return closing;
  };

  return {
    write: send,
    async close() {
      await close();
      return file.getFile();
    },
    remove() {
      close()
        .catch(() => {})
        .then(removeEntry)
        .catch(() => {});
    },
  };
}

function answerOn(port: MessagePort): Promise<void> {
  return new Promise((resolve, reject) => {
    port.onmessage = ({ data: isDone }) => (isDone ? resolve() : reject(createNoSpaceError()));
  });
}

export function createNoSpaceError(): Failure {
  return new Failure('На устройстве не хватает места для этого файла');
}

interface Writer {
  worker: Worker;
  /** Never resolves: it rejects when the worker could not be loaded. */
  broken: Promise<never>;
}

let writer: Writer | null = null;

/** A worker writes several times faster than a page can, and doesn't disturb it. */
function startWriter(): Writer {
  const worker = new Worker(new URL('./diskFile.worker.ts', import.meta.url), { type: 'module' });
  const broken = new Promise<never>((_, reject) => {
    worker.onerror = () => {
      writer = null;
      reject(new Error('The file writer could not be loaded'));
    };
  });
  broken.catch(() => {});
  return { worker, broken };
}

let folderOfPage: Promise<FileSystemDirectoryHandle> | null = null;

/** Each page has its own, and a lock that lasts as long as the page tells others that it is in use. */
function ownFolder(): Promise<FileSystemDirectoryHandle> {
  folderOfPage ??= (async () => {
    const name = crypto.randomUUID();
    await new Promise<void>((resolve, reject) => {
      const lock = navigator.locks.request(name, () => {
        resolve();
        return new Promise(() => {});
      });
      // Where the browser blocks site data, it refuses locks too.
      lock.catch(reject);
    });
    const folders = await allFolders({ create: true });
    addEventListener('pagehide', ({ persisted }) => {
      if (!persisted) folders.removeEntry(name, { recursive: true }).catch(() => {});
    });
    return folders.getDirectoryHandle(name, { create: true });
  })();
  return folderOfPage;
}

async function allFolders(options?: FileSystemGetDirectoryOptions): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(FOLDER, options);
}

/** Readable files of pages that ended before they could clean up. */
export async function removeForgottenFiles(): Promise<void> {
  try {
    const folders = await allFolders();
    for await (const name of folders.keys()) {
      await navigator.locks.request(name, { ifAvailable: true }, async (lock) => {
        if (lock) await folders.removeEntry(name, { recursive: true });
      });
    }
  } catch {
    // There are none.
  }
}
