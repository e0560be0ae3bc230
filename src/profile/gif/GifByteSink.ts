/** A byte buffer that doubles when it is full. */
export class GifByteSink {
  private buf: Uint8Array<ArrayBuffer>;
  private len = 0;

  constructor(capacity = 16384) {
    // At least 1, because doubling a capacity of 0 would never end.
    this.buf = new Uint8Array(Math.max(1, capacity));
  }

  get size(): number {
    return this.len;
  }

  pushByte(value: number): void {
    this.ensure(1);
    // The array keeps only the low 8 bits, which `pushU16` relies on: 0x1234 is stored as 0x34,
    // 0x12.
    this.buf[this.len++] = value;
  }

  /** Little-endian, as all numbers in a GIF. */
  pushU16(value: number): void {
    this.pushByte(value);
    this.pushByte(value >> 8);
  }

  pushAscii(text: string): void {
    for (const sign of text) this.pushByte(sign.charCodeAt(0));
  }

  pushBytes(bytes: ArrayLike<number>): void {
    this.ensure(bytes.length);
    this.buf.set(bytes, this.len);
    this.len += bytes.length;
  }

  replaceByte(position: number, value: number): void {
    // Only for bytes already written; this neither grows the buffer nor moves its end.
    this.buf[position] = value;
  }

  toUint8Array(): Uint8Array<ArrayBuffer> {
    return this.buf.slice(0, this.len);
  }

  private ensure(count: number): void {
    let capacity = this.buf.length;
    if (this.len + count <= capacity) return;
    // One doubling may not be enough for a long run of bytes.
    while (this.len + count > capacity) capacity *= 2;
    const grown = new Uint8Array(capacity);
    grown.set(this.buf);
    this.buf = grown;
  }
}
