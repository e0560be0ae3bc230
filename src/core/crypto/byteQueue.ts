import type { Bytes } from '../../../protocol/crypto/platform';

/**
 * Bytes that wait until enough of them have arrived. They lie in one buffer that is used again and again,
 * so that neither many tiny pieces nor many large ones cost more than one copy.
 * What `peek` and `consume` give is good until the next `push`.
 */
export class StreamByteQueue {
  private buffer: Bytes = new Uint8Array(0);
  private start = 0;
  private end = 0;

  get total(): number {
    return this.end - this.start;
  }

  push(bytes: Uint8Array): void {
    if (this.end + bytes.length > this.buffer.length) this.makeRoom(bytes.length);
    this.buffer.set(bytes, this.end);
    this.end += bytes.length;
  }

  peek(length: number): Bytes | null {
    return length > this.total ? null : this.buffer.subarray(this.start, this.start + length);
  }

  consume(length: number): Bytes | null {
    const bytes = this.peek(length);
    if (bytes) this.start += length;
    return bytes;
  }

  private makeRoom(length: number): void {
    const waiting = this.buffer.subarray(this.start, this.end);
    // Moving the bytes to the front pays only when it frees at least as much as it moves.
    const fits = waiting.length + length <= this.buffer.length && waiting.length <= this.start;
    if (!fits) this.buffer = new Uint8Array(Math.max(2 * this.buffer.length, waiting.length + length));
    this.buffer.set(waiting);
    this.start = 0;
    this.end = waiting.length;
  }
}
