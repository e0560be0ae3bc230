import { DISPOSAL, NO_TRANSPARENCY } from './format';
import type { GifFrame, ParsedGif } from './parseGif';

/** Turns the frames of a GIF, which are often only changes, into whole pictures. */
export interface Compositor {
  /** The screen as RGBA. Always the same array, so an `ImageData` made of it follows. */
  readonly rgba: Uint8ClampedArray<ArrayBuffer>;
  /** Brings the screen to that frame. */
  seek(index: number): void;
  /** Draws at most one frame of the way there, for callers that must not block. True once it has arrived. */
  stepTowards(index: number): boolean;
}

export function createCompositor(gif: ParsedGif): Compositor {
  const screen = new Uint32Array(gif.width * gif.height);
  const keyFrames = findKeyFrames(gif);
  let saved: Uint32Array | null = null;
  let shown = -1;

  function stepTowards(index: number): boolean {
    const keyFrame = keyFrames[index];
    if (keyFrame === undefined) throw new RangeError(`The GIF has no frame ${index}`);
    if (index === shown) return true;

    if (index < shown || keyFrame > shown) {
      screen.fill(0);
      shown = keyFrame;
    } else {
      applyDisposal(gif.frames[shown] as GifFrame);
      shown += 1;
    }
    const frame = gif.frames[shown] as GifFrame;
    saved = frame.disposal === DISPOSAL.restore ? screen.slice() : null;
    drawFrame(screen, gif, frame);
    return shown === index;
  }

  function applyDisposal(frame: GifFrame): void {
    if (saved) screen.set(saved);
    if (frame.disposal !== DISPOSAL.clear) return;
    const { columns, rows } = visibleSize(gif, frame);
    for (let row = 0; row < rows; row += 1) {
      const start = (frame.top + row) * gif.width + frame.left;
      screen.fill(0, start, start + columns);
    }
  }

  return {
    rgba: new Uint8ClampedArray(screen.buffer),
    stepTowards,
    seek(index) {
      let hasArrived = false;
      while (!hasArrived) hasArrived = stepTowards(index);
    },
  };
}

/** For each frame, the nearest one up to it that needs none before it: a slow device skips the frames in between. */
function findKeyFrames({ width, height, frames }: ParsedGif): number[] {
  const coversScreen = (frame: GifFrame) =>
    frame.left === 0 && frame.top === 0 && frame.width >= width && frame.height >= height;
  let latest = 0;
  return frames.map((frame, index) => {
    const previous = frames[index - 1];
    const startsEmpty = previous?.disposal === DISPOSAL.clear && coversScreen(previous);
    const isOpaque = coversScreen(frame) && frame.transparentIndex === NO_TRANSPARENCY;
    if (startsEmpty || (isOpaque && frame.disposal !== DISPOSAL.restore)) latest = index;
    return latest;
  });
}

function drawFrame(screen: Uint32Array, gif: ParsedGif, frame: GifFrame): void {
  const { columns, rows } = visibleSize(gif, frame);
  const pixels = frame.decodePixels();
  const colors = drawnColors(frame);
  for (let row = 0; row < rows; row += 1) {
    let from = row * frame.width;
    let to = (frame.top + row) * gif.width + frame.left;
    for (const end = to + columns; to < end; to += 1) {
      const color = colors[pixels[from++] as number] as number;
      if (color !== 0) screen[to] = color;
    }
  }
}

/** An opaque pixel for each index; 0 for those that aren't drawn: the transparent one, and all beyond the palette. */
function drawnColors({ palette, transparentIndex }: GifFrame): Uint32Array {
  const rgba = new Uint8Array(256 * 4);
  for (let index = 0; index < palette.length / 3; index += 1) {
    if (index === transparentIndex) continue;
    for (let channel = 0; channel < 3; channel += 1) rgba[index * 4 + channel] = palette[index * 3 + channel] as number;
    rgba[index * 4 + 3] = 255;
  }
  return new Uint32Array(rgba.buffer);
}

function visibleSize(gif: ParsedGif, { left, top, width, height }: GifFrame) {
  return {
    columns: Math.max(0, Math.min(width, gif.width - left)),
    rows: Math.max(0, Math.min(height, gif.height - top)),
  };
}
