/*
 * Feeds built GIFs to the parser, whole, extended, cut off or with wrong bytes, and checks what it
 * reads, keeps or refuses. As parsing reads only the structure, some tests go on to decode the
 * pixels or to draw them with a compositor.
 */
import { expect, it } from 'vitest';
import { createCompositor } from './compositor';
import { type ParsedGif, parseGif } from './parseGif';
import { buildGif, type GifSample, noise } from './testing/buildGif';

const small: GifSample = { width: 2, height: 2, frames: [{ pixels: 1 }, { pixels: 2 }] };
/**
 * One byte for each sign, so \x89 stays the single byte 0x89, where UTF-8 would make two of it.
 */
const ascii = (text: string) => Uint8Array.from(text, (sign) => sign.charCodeAt(0));

it('a graphic control counts for the next frame only', () => {
  const control = { delayCs: 300, disposal: 2, transparentIndex: 0 };
  expect(parseGif(buildGif({ ...small, frames: [{ pixels: 1, control }, { pixels: 2 }] }))).toMatchObject({
    loopCount: 0,
    frames: [control, { delayCs: 10, disposal: 0, transparentIndex: -1 }],
  });
});

it('reads past comments and stray zeros, and the last loop count holds', () => {
  const bytes = buildGif({ ...small, loopCount: 3 });
  // The comment block holds the bytes of a trailer and of an image opener, which end or derail a
  // reader that doesn't skip by length. The loop count 01 01 is 257 and replaces the 3.
  const extras = ascii('\x00\x21\xfe\x02;,\x00\x21\xff\x0bANIMEXTS1.0\x03\x01\x01\x01\x00');
  const gif = parseGif(Uint8Array.from([...bytes.subarray(0, -1), ...extras, 0x3b]));
  expect([gif?.loopCount, gif?.frames.length]).toEqual([257, 2]);
});

// The first sample is 16 bytes long, so it gets past the minimum length and is refused for its
// signature.
it.each([
  ['another format', ascii('\x89PNG\r\n\x1a\n........')],
  ['a screen without width', buildGif({ ...small, width: 0 })],
  ['a palette that is cut off', buildGif(small).subarray(0, 20)],
])('%s is no GIF', (_, bytes) => {
  expect(parseGif(bytes)).toBeNull();
});

// Each sample breaks another limit of the budget. The 600 dots cost a whole screen each, 600 ×
// 4,000,000 = 2.4 billion pixels, which is more than 2 ** 31, while a single one would pass.
it.each<[string, GifSample]>([
  ['a huge screen', { width: 65535, height: 65535, frames: [{ pixels: 0, rect: [0, 0, 1, 1] }] }],
  ['a huge frame on a small screen', { ...small, frames: [{ pixels: [0], rect: [0, 0, 20000, 20000] }] }],
  [
    'many dots on a large screen',
    { width: 2000, height: 2000, frames: Array(600).fill({ pixels: 0, rect: [0, 0, 1, 1] }) },
  ],
  ['countless frames', { ...small, frames: Array(5001).fill({ pixels: 0 }) }],
])('refuses %s', (_, sample) => {
  expect(parseGif(buildGif(sample))).toBeNull();
});

it('a file that is cut off keeps its frames, the last one as far as it goes', () => {
  const bytes = buildGif({
    width: 40,
    height: 40,
    frames: [{ pixels: 1 }, { pixels: noise(1600, 3).map((n) => n + 1) }],
  });
  const [first, second] = parseGif(bytes.subarray(0, -100))?.frames ?? [];
  expect(first?.decodePixels().every((index) => index === 1)).toBe(true);
  // The first 0 shows where the stream ran out and the filling began. If the cut had cost no
  // pixels, `indexOf` would give -1 and fail as well.
  expect(second?.decodePixels().indexOf(0)).toBeGreaterThan(1000);
});

it('no cut and no wrong byte makes reading or drawing throw', () => {
  const bytes = buildGif({
    ...small,
    loopCount: 1,
    frames: [
      { pixels: 1, control: { disposal: 3 }, interlaced: true },
      { pixels: 2, control: { disposal: 2 } },
      { pixels: 3 },
    ],
  });
  // Three files for each position: cut off before it, with a 0 there, and with a 255 there.
  const damaged = [...bytes.keys()].flatMap((at) => [bytes.subarray(0, at), bytes.with(at, 0), bytes.with(at, 255)]);
  const readable = damaged.flatMap((file) => parseGif(file) ?? []);
  // More than a third of the damaged files must still parse, or the loop below would prove little.
  expect(readable.length).toBeGreaterThan(bytes.length);
  for (const gif of readable) {
    const compositor = createCompositor(gif);
    for (const index of gif.frames.keys()) compositor.seek(index);
  }
});

it('pixels beyond the screen or the palette are not drawn', () => {
  // The frame starts in the right column and is one row too high for the screen. Of its rows 1 1,
  // 3 1 and 1 1, only the first index lands on the screen with a colour; the 3 does too, but the
  // palette has two entries.
  const frames: GifSample['frames'] = [{ pixels: [1, 1, 3, 1, 1, 1], rect: [1, 0, 2, 3], palette: [0, 0xffffff] }];
  const compositor = createCompositor(parseGif(buildGif({ ...small, frames })) as ParsedGif);
  compositor.seek(0);
  expect([...compositor.rgba].filter((_, at) => at % 4 === 3)).toEqual([0, 255, 0, 0]);
});
