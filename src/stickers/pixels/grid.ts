/** RGBA bytes, four for each pixel, in rows from the top. A pixel is addressed by its index, y × width + x. */
export type Pixels = Uint8ClampedArray;

export interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** From this alpha on a pixel belongs to the figure. */
export const SOLID_ALPHA = 32;

export const alphaAt = (pixels: Pixels, index: number) => pixels[index * 4 + 3] ?? 0;

export function setAlpha(pixels: Pixels, index: number, alpha: number): void {
  pixels[index * 4 + 3] = Math.round(alpha);
}

/** Never raises the alpha. Returns whether it changed. */
export function lowerAlpha(pixels: Pixels, index: number, alpha: number): boolean {
  if (Math.round(alpha) >= alphaAt(pixels, index)) return false;
  setAlpha(pixels, index, alpha);
  return true;
}

export function colorAt(pixels: Pixels, index: number): Rgb {
  return { r: pixels[index * 4] ?? 0, g: pixels[index * 4 + 1] ?? 0, b: pixels[index * 4 + 2] ?? 0 };
}

export function setColor(pixels: Pixels, index: number, { r, g, b }: Rgb): void {
  pixels[index * 4] = r;
  pixels[index * 4 + 1] = g;
  pixels[index * 4 + 2] = b;
}

/** Not rounded. */
export function meanColor(pixels: Pixels, indices: Int32Array | readonly number[]): Rgb {
  const sum = { r: 0, g: 0, b: 0 };
  for (const index of indices) {
    const { r, g, b } = colorAt(pixels, index);
    sum.r += r;
    sum.g += g;
    sum.b += b;
  }
  return { r: sum.r / indices.length, g: sum.g / indices.length, b: sum.b / indices.length };
}

export const roundColor = ({ r, g, b }: Rgb): Rgb => ({ r: Math.round(r), g: Math.round(g), b: Math.round(b) });

export function isSamePicture(one: Pixels, other: Pixels): boolean {
  const wholePixels = ({ buffer, byteOffset, length }: Pixels) => new Uint32Array(buffer, byteOffset, length / 4);
  const expected = wholePixels(other);
  return wholePixels(one).every((pixel, index) => pixel === expected[index]);
}

/** The neighbourhoods of a picture's pixels. */
export class Grid {
  readonly area: number;

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.area = width * height;
  }

  /** The other pixels of the square around one, row by row: its eight neighbours, unless the radius is larger. */
  around(index: number, visit: (neighbour: number) => void, radius = 1): void {
    const x = index % this.width;
    const y = (index - x) / this.width;
    const right = Math.min(this.width - 1, x + radius);
    const bottom = Math.min(this.height - 1, y + radius);
    for (let row = Math.max(0, y - radius); row <= bottom; row++) {
      for (let column = Math.max(0, x - radius); column <= right; column++) {
        if (row !== y || column !== x) visit(row * this.width + column);
      }
    }
  }

  /** The four neighbours that share a side with the pixel. */
  beside(index: number, visit: (neighbour: number) => void): void {
    const x = index % this.width;
    if (x > 0) visit(index - 1);
    if (x < this.width - 1) visit(index + 1);
    if (index >= this.width) visit(index - this.width);
    if (index + this.width < this.area) visit(index + this.width);
  }
}

/** A breadth-first search that takes each pixel at most once, however often it is run. */
export class Flood {
  private readonly visited: Uint8Array;
  private readonly queue: Int32Array;
  private head = 0;
  private tail = 0;

  constructor(area: number) {
    this.visited = new Uint8Array(area);
    this.queue = new Int32Array(area);
  }

  hasVisited(index: number): boolean {
    return this.visited[index] === 1;
  }

  /** Keeps a pixel out of the queue for good. */
  exclude(index: number): void {
    this.visited[index] = 1;
  }

  add(index: number): void {
    if (this.hasVisited(index)) return;
    this.visited[index] = 1;
    this.queue[this.tail++] = index;
  }

  /** Works through the queue, to which `visit` may add. Returns the pixels of this run in their order. */
  run(visit: (index: number) => void): Int32Array {
    const start = this.head;
    while (this.head < this.tail) visit(this.queue[this.head++] ?? 0);
    return this.queue.subarray(start, this.tail);
  }
}
