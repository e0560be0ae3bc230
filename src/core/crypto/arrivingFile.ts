import { QEL2_CHUNK_PLAIN_SIZE } from '../../../protocol/limits';
import { Failure } from '../failure';
import { StreamByteQueue } from './byteQueue';
import { decryptQel2Frame, FILE_MAGIC, HEAD_BYTES, QEL2_MAGIC, TAG_BYTES } from './containers';
import { createDiskFile, createNoSpaceError, type DiskFile } from './diskFile';
import { sanitizeDecryptedMime } from './fileTypes';
import { type Bytes, subtle } from './platform';

/**
 * Files sealed in one piece are opened in one piece. Ours are below 2 MiB, those of older clients larger;
 * beyond this size such a file only serves to exhaust the page.
 */
const MAX_SMALL_CONTAINER = 256 * 1024 * 1024;

const damaged = () => new Failure('Файл повреждён или загружен не полностью');

/** Opens a file that is here already. */
export async function decryptFileBuffer(
  roomKey: CryptoKey | null,
  buffer: ArrayBuffer,
  mimeType: string,
): Promise<Blob> {
  const file = new ArrivingFile(roomKey);
  try {
    await file.push(new Uint8Array(buffer));
    return await file.finish(mimeType);
  } catch (error) {
    file.discard();
    throw error;
  }
}

const onDisk = new WeakMap<Blob, DiskFile>();

/** Frees the space of a file that nobody will read again. Otherwise that happens when the page ends. */
export function releaseDecryptedFile(file: Blob): void {
  onDisk.get(file)?.remove();
  onDisk.delete(file);
}

export interface ResponseProgress {
  /** Whole percentages; 100 comes when the file is open. */
  onProgress?: (percent: number) => void;
  /** Bytes have arrived. */
  onBytes?: () => void;
}

/**
 * Opens a file while it arrives. What is wrong with the file is a `Failure`;
 * any other error comes from the connection, and another try may help.
 */
export async function decryptFileResponse(
  roomKey: CryptoKey | null,
  response: Response,
  mimeType: string,
  { onProgress, onBytes }: ResponseProgress = {},
): Promise<Blob> {
  const file = new ArrivingFile(roomKey);
  const expected = Number(response.headers.get('Content-Length')) || 0;
  const reader = response.body?.getReader();
  let received = 0;
  let reported = -1;
  const report = (percent: number) => {
    if (percent === reported) return;
    reported = percent;
    onProgress?.(percent);
  };

  try {
    if (!reader) await file.push(new Uint8Array(await response.arrayBuffer()));
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
      onBytes?.();
      received += piece.value.length;
      if (expected > 0) report(Math.min(99, Math.round((received / expected) * 100)));
      await file.push(piece.value);
    }
    const opened = await file.finish(mimeType);
    report(100);
    return opened;
  } catch (error) {
    file.discard();
    reader?.cancel().catch(() => {});
    throw error;
  } finally {
    reader?.releaseLock();
  }
}

type Form = 'unknown' | 'small' | 'large' | 'plain';

/** Takes bytes in whatever pieces they come, and keeps only what can't be opened yet. */
class ArrivingFile {
  private readonly queue = new StreamByteQueue();
  /** What has been opened: the beginning, and the rest if it goes to disk. */
  private readonly opened: Blob[] = [];
  private disk: DiskFile | null | undefined;
  private openedBytes = 0;
  private announcedBytes = 0;
  private frames = 0;
  private form: Form = 'unknown';

  constructor(private readonly roomKey: CryptoKey | null) {}

  async push(bytes: Uint8Array): Promise<void> {
    for (let start = 0; start < bytes.length; start += QEL2_CHUNK_PLAIN_SIZE) {
      this.queue.push(bytes.subarray(start, start + QEL2_CHUNK_PLAIN_SIZE));
      if (this.form === 'unknown') this.recognise();
      if (this.form === 'large') while (await this.openFrame());
      if (this.form === 'plain' && this.queue.total >= QEL2_CHUNK_PLAIN_SIZE) await this.keepPlain();
      if (this.form === 'small' && this.queue.total > MAX_SMALL_CONTAINER) throw damaged();
    }
  }

  async finish(mimeType: string): Promise<Blob> {
    if (this.form === 'small') await this.openSmall();
    else if (this.form !== 'large') await this.keepPlain();
    else if (this.queue.total > 0 || this.openedBytes !== this.announcedBytes) throw damaged();
    const rest = this.disk ? [await this.disk.close()] : [];
    const file = new Blob([...this.opened, ...rest], { type: sanitizeDecryptedMime(mimeType) });
    if (this.disk) onDisk.set(file, this.disk);
    else if (this.opened.length > 1) await requireReadable(file);
    return file;
  }

  discard(): void {
    this.disk?.remove();
  }

  private recognise(): void {
    const head = this.queue.peek(HEAD_BYTES);
    if (!head) return;
    const magic = String.fromCharCode(...head.subarray(0, 4));
    if (magic === QEL2_MAGIC) {
      this.form = 'large';
      this.announcedBytes = Number(viewOf(head).getBigUint64(8));
      this.queue.consume(HEAD_BYTES);
    } else if (magic !== FILE_MAGIC) {
      this.form = 'plain';
    } else if (this.queue.total > HEAD_BYTES) {
      this.form = 'small';
    }
    if (this.form === 'large' || this.form === 'small') this.requireKey();
  }

  private requireKey(): CryptoKey {
    if (!this.roomKey) throw new Failure('Файл недоступен на этом устройстве');
    return this.roomKey;
  }

  /** Whether there was a complete frame. */
  private async openFrame(): Promise<boolean> {
    const head = this.queue.peek(HEAD_BYTES);
    if (!head) return false;
    const length = viewOf(head).getUint32(0);
    if (length < TAG_BYTES || length > QEL2_CHUNK_PLAIN_SIZE + TAG_BYTES) throw damaged();
    const frame = this.queue.consume(HEAD_BYTES + length);
    if (!frame) return false;
    const index = this.frames++;
    const [iv, sealed] = [frame.subarray(4, HEAD_BYTES), frame.subarray(HEAD_BYTES)];
    await this.keep(await orDamaged(decryptQel2Frame(this.requireKey(), index, iv, sealed)));
    if (this.openedBytes > this.announcedBytes) throw damaged();
    return true;
  }

  private async openSmall(): Promise<void> {
    const iv = this.queue.consume(HEAD_BYTES)?.slice(4);
    const sealed = this.queue.consume(this.queue.total);
    if (!iv || !sealed) throw damaged();
    await this.keep(await orDamaged(subtle().decrypt({ name: 'AES-GCM', iv }, this.requireKey(), sealed)));
  }

  private async keepPlain(): Promise<void> {
    const bytes = this.queue.consume(this.queue.total);
    if (bytes) await this.keep(bytes.slice().buffer);
  }

  private async keep(bytes: ArrayBuffer): Promise<void> {
    this.openedBytes += bytes.byteLength;
    // Most files end with their first piece, and for those a Blob is the quickest.
    if (this.opened.length > 0 && this.disk === undefined) this.disk = await createDiskFile();
    if (this.disk) await this.disk.write(bytes);
    else this.opened.push(new Blob([bytes]));
  }
}

/** A browser that runs out of room for Blobs says so only when they are read. */
async function requireReadable(file: Blob): Promise<void> {
  await file
    .slice(-1)
    .arrayBuffer()
    .catch(() => {
      throw createNoSpaceError();
    });
}

function viewOf(bytes: Bytes): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/** A wrong key, a changed byte and a moved frame all fail to decrypt. */
async function orDamaged(opening: Promise<ArrayBuffer>): Promise<ArrayBuffer> {
  try {
    return await opening;
  } catch {
    throw damaged();
  }
}
