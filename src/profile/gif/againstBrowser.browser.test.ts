/*
 * Compares the GIF code with the browser's own decoder, in both directions. First, built GIFs are
 * decoded by the browser and by the parser and compositor, and the pictures must match. Then
 * pictures go through the writer, and both decoders must give back the exact pixels that went in.
 */
import { describe, expect, it } from 'vitest';
import { createCompositor } from './compositor';
import { createGifWriter } from './gifWriter';
import { type ParsedGif, parseGif } from './parseGif';
import { decodeInBrowser } from './testing/browserFrames';
import { buildGif, type FrameSample, noise } from './testing/buildGif';

const [WIDTH, HEIGHT] = [13, 11];

function decodeOurselves(bytes: Uint8Array, order: number[]): number[][] {
  const compositor = createCompositor(parseGif(bytes) as ParsedGif);
  // One compositor serves the whole order, so a frame is reached from whatever the previous seek
  // left behind.
  return order.map((index) => {
    compositor.seek(index);
    // Copied, because `rgba` is the same array after every seek.
    return [...compositor.rgba];
  });
}

describe('our decoder shows what the browser shows', () => {
  const whole = (seed: number): FrameSample => ({ pixels: noise(WIDTH * HEIGHT, 4, seed) });
  // The seed also sets the position: patch 9 starts at 9, 9, so its 6 by 5 pixels run over the
  // edge of the 13 by 11 screen.
  const patch = (seed: number): FrameSample => ({ pixels: noise(30, 4, seed), rect: [seed, seed, 6, 5] });
  const holes = { transparentIndex: 1 };

  it.each<[string, FrameSample[]]>([
    [
      'interlacing',
      [
        { ...whole(1), interlaced: true },
        { ...patch(2), interlaced: true },
      ],
    ],
    ['local palettes', [{ ...whole(1), palette: [0x102030, 0, 0x405060, 0x708090] }, patch(2)]],
    [
      'transparency',
      [
        { ...whole(1), control: holes },
        { ...whole(2), control: holes },
      ],
    ],
    ['a frame over the edge', [whole(1), { ...patch(9), control: { disposal: 2 } }, patch(1)]],
    ...[0, 1, 2, 3].map((disposal): [string, FrameSample[]] => [
      `disposal ${disposal}`,
      [
        whole(1),
        { ...patch(2), control: { disposal } },
        { ...patch(4), control: { ...holes, disposal } },
        { ...whole(5), control: { disposal } },
        { ...whole(6), control: holes },
        patch(3),
      ],
    ]),
  ])('with %s, in whatever order the frames are asked for', async (_, frames) => {
    const bytes = buildGif({ width: WIDTH, height: HEIGHT, frames });
    const expected = await decodeInBrowser(bytes);
    const forwards = [...frames.keys()];
    expect(decodeOurselves(bytes, forwards)).toEqual(expected);
    // Going backwards, each seek to an earlier frame has to restart from a key frame instead of
    // drawing on.
    expect(decodeOurselves(bytes, forwards.toReversed())).toEqual(expected.toReversed());
  });
});

describe('what we write is read back by the browser and by us', () => {
  /** Shade 0 is a hole. */
  const toRgba = (shades: Iterable<number>) =>
    [...shades].flatMap((shade) => (shade ? [shade, 7, 255 - shade, 255] : [0, 0, 0, 0]));

  // In the last case, frame `length` keeps that many noise pixels and is filled up with shade 1,
  // so the 144 frames of 12 by 12 differ in where the noise stops.
  it.each<[string, number, Iterable<number>[]]>([
    [
      'one colour, then none',
      2,
      [
        [5, 5, 5, 5],
        [0, 0, 0, 0],
      ],
    ],
    [
      'holes after an opaque frame',
      2,
      [
        [1, 2, 3, 4],
        [0, 5, 0, 6],
        [7, 0, 0, 0],
        [1, 1, 2, 2],
      ],
    ],
    ['noise that fills the code table many times', 128, [noise(128 * 128, 256), noise(128 * 128, 3)]],
    [
      'streams that end at every point of a code width',
      12,
      Array.from({ length: 144 }, (_, length) => noise(144, 8).fill(1, length)),
    ],
  ])('%s', async (_, side, shades) => {
    const frames = shades.map(toRgba);
    const writer = createGifWriter(side, side, 0);
    for (const frame of frames) writer.addFrame(Uint8Array.from(frame), 5);
    const bytes = writer.finish();
    // Whole pictures are compared, so a hole must also clear what an earlier frame showed there.
    expect(await decodeInBrowser(bytes)).toEqual(frames);
    expect(decodeOurselves(bytes, [...frames.keys()])).toEqual(frames);
  });
});
