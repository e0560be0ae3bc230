/*
 * Runs the slicer in a real browser, from a picked file through the worker to finished tiles,
 * which are decoded again and checked for pixels, size and timing. The sources are made on the
 * spot: a painted flag, an SVG and GIFs from `buildGif`. The weight test calls
 * `sliceAnimatedGifToPanoramaFiles` directly, because a small byte limit can be passed only there.
 */
import { expect, it, vi } from 'vitest';
import { Failure } from '../../core/failure';
import { type ParsedGif, parseGif } from '../gif/parseGif';
import { decodeInBrowser, readPixels } from '../gif/testing/browserFrames';
import { buildGif, type GifSample, noise } from '../gif/testing/buildGif';
import { sliceAnimatedGifToPanoramaFiles } from './animatedTiles';
import { sliceImageToPanoramaFiles } from './slicePanorama';

const ROW = { id: '3x1', cols: 3, rows: 1, recommendedLayout: 'grid-3', recommendedGap: 'none' };
/**
 * Two spans for four tiles, so the last two must fall back to `auto`.
 */
const STRIP = { ...ROW, id: 'steam-1plus3', rows: 2, recommendedSpans: ['3x1', '1x1'] };

const UNREADABLE = 'Не удалось загрузить изображение для нарезки';
/**
 * A frame of one pixel keeps the file small however large the screen it claims.
 */
const DOT = { pixels: [0], rect: [0, 0, 1, 1] };

const bytesOf = async (file: File) => new Uint8Array(await file.arrayBuffer());
/**
 * Name and type both claim a JPEG, so a GIF result shows that neither decides the format.
 */
const gifFile = (sample: GifSample) => new File([buildGif(sample)], 'cat.jpg', { type: 'image/jpeg' });

/**
 * Three upright bands, red, green and blue, one for each column of `ROW`.
 */
async function flag(width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (const [index, color] of ['#f00', '#0f0', '#00f'].entries()) {
    context.fillStyle = color;
    context.fillRect((index * width) / 3, 0, width / 3, height);
  }
  return new File([await canvas.convertToBlob()], 'flag.png');
}

it('cuts a large picture into smaller tiles that are opaque up to their edges', async () => {
  const result = await sliceImageToPanoramaFiles(await flag(3000, 1000), ROW);
  expect(result).toMatchObject({ totalAspectRatio: 3, recommendedAspects: ['1.0000', '1.0000', '1.0000'] });
  expect(result.files).toHaveLength(3);
  for (const [index, file] of result.files.entries()) {
    const tile = await createImageBitmap(file);
    expect([file.name, file.type, tile.width, tile.height]).toEqual([`slice-${index + 1}.png`, 'image/png', 900, 900]);
    const pixels = readPixels(tile, 900, 900);
    // Every fourth byte is alpha and must be 255, so no edge has blended with an empty canvas. Of
    // the colour bytes, only the one numbered like the tile may be above 127: red in tile 0, green
    // in 1, blue in 2.
    expect(pixels.every((value, at) => (at % 4 === 3 ? value === 255 : value > 127 === (at % 4 === index)))).toBe(true);
  }
});

it('describes each tile of an uneven cut', async () => {
  // The strip takes 0.6 of 80 = 48 pixels, and 120 / 48 = 2.5. Each tile below is 40 × 32, which
  // gives 1.25.
  expect(await sliceImageToPanoramaFiles(await flag(120, 80), STRIP)).toMatchObject({
    presetId: 'steam-1plus3',
    recommendedSpans: ['3x1', '1x1', 'auto', 'auto'],
    recommendedAspects: ['2.5000', '1.2500', '1.2500', '1.2500'],
  });
});

it('the tiles of a GIF, whatever its name, add up to each of its frames and keep its timing', async () => {
  const source = gifFile({
    width: 12,
    height: 1,
    loopCount: 3,
    frames: [
      { pixels: noise(12, 4), control: { delayCs: 0, disposal: 2 } },
      { pixels: 1, rect: [2, 0, 7, 1], control: { delayCs: 7 } },
      { pixels: 2, rect: [0, 0, 5, 1], control: { delayCs: 20, disposal: 3 } },
      { pixels: 3, rect: [11, 0, 1, 1] },
    ],
  });
  const { files } = await sliceImageToPanoramaFiles(source, ROW);
  expect(files.map(({ name, type }) => `${name} ${type}`)).toEqual([1, 2, 3].map((n) => `slice-${n}.gif image/gif`));

  const tiles = await Promise.all(files.map(bytesOf));
  const shown = await Promise.all(tiles.map(decodeInBrowser));
  // The picture is one pixel high, so the tiles' pixels laid end to end form the whole frame. With
  // more rows they would have to be interleaved.
  const joined = [0, 1, 2, 3].map((frame) => shown.flatMap((tile) => tile[frame] ?? []));
  expect(joined).toEqual(await decodeInBrowser(await bytesOf(source)));
  for (const tile of tiles) {
    // With no frames skipped the delays pass through unclamped, so 0 stays 0. The last frame was
    // given no delay and is expected to read as 10.
    expect(parseGif(tile)).toMatchObject({ loopCount: 3, frames: [0, 7, 20, 10].map((delayCs) => ({ delayCs })) });
  }
});

it('a drawing is cut like a picture', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="60" height="20"><rect width="60" height="20"/></svg>';
  const { files, totalAspectRatio } = await sliceImageToPanoramaFiles(new File([svg], 'a.svg'), ROW);
  // The ratio is a little under 3 because the drawing becomes whole pixels before the cut: 2000 ×
  // 667, for instance, gives 2.9985.
  expect([files.map(({ type }) => type), totalAspectRatio]).toEqual([Array(3).fill('image/png'), 2.9985]);
});

it('a GIF of one frame is cut as a still picture', async () => {
  const { files } = await sliceImageToPanoramaFiles(gifFile({ width: 6, height: 2, frames: [{ pixels: 1 }] }), ROW);
  expect(files.map(({ type }) => type)).toEqual(Array(3).fill('image/png'));
});

// Columns: label, frame count, byte limit, expected width, expected delays. 24 frames are still
// kept whole; 40 are halved. Then each source delay of 1 counts as 10: frame 0 keeps 10, frames 2
// to 38 carry 20 each, and the last, 39, is kept with its own 10, so the sum is 400 = 40 × 10.
it.each([
  ['light enough', 40, 1e6, 600, Array(40).fill(1)],
  ['too heavy and short', 24, 100, 360, Array(24).fill(1)],
  ['too heavy and long', 40, 100, 360, [10, ...Array(19).fill(20), 10]],
])('a tile that is %s plays as long as its source', async (_, frameCount, maxBytes, width, delays) => {
  const frames = Array(frameCount).fill({ pixels: 0, control: { delayCs: 1 } });
  const gif = parseGif(buildGif({ width: 800, height: 4, frames })) as ParsedGif;
  const [file] = sliceAnimatedGifToPanoramaFiles(gif, [{ sx: 0, sy: 0, sw: 800, sh: 4 }], maxBytes);
  const tile = parseGif(await bytesOf(file as File));
  expect([tile?.width, tile?.frames.map(({ delayCs }) => delayCs)]).toEqual([width, delays]);
});

// The second GIF is refused even with the length limits lifted, so it isn't called too long; the
// third passes once they are gone.
it.each([
  ['a text', new File(['hello'], 'note.gif', { type: 'image/gif' }), UNREADABLE],
  ['a GIF that asks for gigabytes', gifFile({ width: 65535, height: 65535, frames: Array(2).fill(DOT) }), UNREADABLE],
  [
    'a GIF that would take an hour',
    gifFile({ width: 4096, height: 2160, frames: Array(300).fill(DOT) }),
    'Эта GIF слишком длинная для панорамы. Выберите покороче или меньшего размера',
  ],
])('%s is refused with a sentence', async (_, file, sentence) => {
  const error = await sliceImageToPanoramaFiles(file, ROW).catch((thrown) => thrown);
  // The class is lost between worker and page, so this holds only if the page wraps the sentence
  // in a new `Failure`.
  expect(error).toBeInstanceOf(Failure);
  expect(error.message).toBe(sentence);
});

it('a finished cut ends its worker', async () => {
  // The spy still calls the real method, so the worker does end.
  const terminate = vi.spyOn(Worker.prototype, 'terminate');
  await sliceImageToPanoramaFiles(await flag(3, 1), ROW);
  expect(terminate).toHaveBeenCalledOnce();
  terminate.mockRestore();
});
