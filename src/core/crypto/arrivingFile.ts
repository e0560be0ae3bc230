import {
  decryptQel2Frame,
  decryptSmallContainer,
  FILE_MAGIC,
  HEAD_BYTES,
  QEL2_MAGIC,
  TAG_BYTES,
} from '../../../protocol/crypto/containers';
import type { Bytes } from '../../../protocol/crypto/platform';
import { QEL2_CHUNK_PLAIN_SIZE } from '../../../protocol/limits';
import { Failure } from '../failure';
import { StreamByteQueue } from './byteQueue';
import { sanitizeDecryptedMime } from './fileTypes';
import { OpenedFile } from './openedFile';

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
    void file.discard();
    throw error;
  }
}

export interface ResponseProgress {
  /** Whole percentages; 100 comes when the file is open. */
  onProgress?: (percent: number) => void;
  /** Bytes have arrived, and the container has at least this size. May throw to stop the download. */
  onBytes?: (knownSize: number) => void;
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
  if (!response.body) {
    const opened = await decryptFileBuffer(roomKey, await response.arrayBuffer(), mimeType);
    onProgress?.(100);
    return opened;
  }
  const file = new ArrivingFile(roomKey);
  const expected = Number(response.headers.get('Content-Length')) || 0;
  const reader = response.body.getReader();
  let received = 0;
  let reported = -1;
  const report = (percent: number) => {
    if (percent === reported) return;
    reported = percent;
    onProgress?.(percent);
  };

  try {
    for (let { value } = await reader.read(); value; { value } = await reader.read()) {
      received += value.length;
      onBytes?.(Math.max(received, expected));
      if (expected > 0) report(Math.min(99, Math.round((received / expected) * 100)));
      await file.push(value);
    }
    const opened = await file.finish(mimeType);
    report(100);
    return opened;
  } catch (error) {
    void file.discard();
    reader.cancel().catch(() => {});
    throw error;
  } finally {
    reader.releaseLock();
  }
}

type Form = 'unknown' | 'small' | 'large' | 'plain';

/** Takes bytes in whatever pieces they come, and keeps only what can't be opened yet. */
class ArrivingFile {
  private readonly queue = new StreamByteQueue();
  private readonly opened = new OpenedFile();
  private form: Form = 'unknown';
  private announcedBytes = 0;
  private frames = 0;
  /** No mutex: after a damaged frame, nothing more may be kept. */
  private lastFrame: Promise<void> = Promise.resolve();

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
    await this.lastFrame;
    if (this.form === 'small') await this.openSmall();
    else if (this.form !== 'large') await this.keepPlain();
    else if (this.queue.total > 0 || this.opened.size !== this.announcedBytes) throw damaged();
    return this.opened.finish(sanitizeDecryptedMime(mimeType));
  }

  async discard(): Promise<void> {
    await this.lastFrame.catch(() => {});
    this.opened.discard();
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
    if (this.form === 'large' || this.form === 'small') this.requireRoomKey();
  }

  private requireRoomKey(): CryptoKey {
    if (!this.roomKey) throw new Failure('Файл недоступен на этом устройстве');
    return this.roomKey;
  }

  /** Whether there was a complete frame. The next one may arrive while it is being opened. */
  private async openFrame(): Promise<boolean> {
    const head = this.queue.peek(HEAD_BYTES);
    if (!head) return false;
    const length = viewOf(head).getUint32(0);
    if (length < TAG_BYTES || length > QEL2_CHUNK_PLAIN_SIZE + TAG_BYTES) throw damaged();
    const frame = this.queue.consume(HEAD_BYTES + length);
    if (!frame) return false;
    const index = this.frames++;
    const [iv, sealed] = [frame.subarray(4, HEAD_BYTES), frame.subarray(HEAD_BYTES)];
    const opening = orDamaged(decryptQel2Frame(this.requireRoomKey(), index, iv, sealed));
    const before = this.lastFrame;
    this.lastFrame = Promise.all([opening, before]).then(([bytes]) => this.keepFrame(bytes));
    this.lastFrame.catch(() => {});
    await before;
    return true;
  }

  private async keepFrame(bytes: ArrayBuffer): Promise<void> {
    await this.opened.append(bytes);
    if (this.opened.size > this.announcedBytes) throw damaged();
  }

  private async openSmall(): Promise<void> {
    const head = this.queue.consume(HEAD_BYTES)?.slice();
    const sealed = this.queue.consume(this.queue.total);
    if (!head || !sealed) throw damaged();
    await this.opened.append(await orDamaged(decryptSmallContainer(this.requireRoomKey(), head, sealed)));
  }

  private async keepPlain(): Promise<void> {
    const bytes = this.queue.consume(this.queue.total);
    if (bytes) await this.opened.append(bytes.slice().buffer);
  }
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
