/** Codes of the only pixel of a frame. */
export const BLACK = 0x44;
export const WHITE = 0x4c;
/** The browser opens such a file, and can't decode it. */
export const DAMAGED = 0xff;
const ENDLESS = [0x21, 0xff, 11, ...new TextEncoder().encode('NETSCAPE2.0'), 3, 1, 0, 0, 0];

/** The one pixel of its frames lies on a screen of this size. */
export function sampleGif(side: number, colours = [BLACK], isEndless = false): Blob {
  const size = [side & 255, side >> 8];
  const screen = [...size, ...size, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const frames = colours.flatMap((colour) => [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, colour, 1, 0]);
  const loop = isEndless ? ENDLESS : [];
  return new Blob(['GIF89a', new Uint8Array([...screen, ...loop, ...frames, 0x3b])], { type: 'image/gif' });
}
