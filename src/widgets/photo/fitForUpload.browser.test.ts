/*
 * Sends real pictures through the upload preparation in a browser, since decoding, canvas drawing
 * and encoding are part of what is checked. Results are decoded again to read their true size,
 * while pictures that need no work must come back as the very same File.
 */
import { expect, it } from 'vitest';
import { fitForUpload } from './fitForUpload';

const ICON = '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><rect width="10" height="10"/></svg>';
/** "Turn me a quarter to the right", as a camera notes it. */
const TURNED = '\xff\xe1\0\x22Exif\0\0MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';

const bytesOf = (text: string) => Uint8Array.from(text, (sign) => sign.charCodeAt(0));

async function picture(width: number, height: number, type = 'image/png') {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.fillRect(0, 0, width / 2, height);
  return new File([await canvas.convertToBlob({ type })], `a.${type.slice(6)}`, { type });
}

async function describe(file: File) {
  const { width, height } = await createImageBitmap(file);
  return [file.name, file.type, width, height];
}

// The limit is an area of 2048 by 2048 pixels. For 9000 by 6000 the scale is 2048 / √54,000,000,
// about 0.2787, which gives 2508 by 1672. The drawing is enlarged instead, until its longer side
// has 2048.
it.each([
  ['a large photo', picture(9000, 6000, 'image/jpeg'), ['a.jpg', 'image/jpeg', 2508, 1672]],
  ['a long screenshot', picture(600, 12_000), ['a.png', 'image/png', 458, 9159]],
  ['a large WebP', picture(4000, 4000, 'image/webp'), ['a.webp', 'image/webp', 2048, 2048]],
  ['a drawing', new File([ICON], 'a.svg', { type: 'image/svg+xml' }), ['a.png', 'image/png', 2048, 1024]],
])('%s is brought to a size that shows everywhere', async (_, file, expected) => {
  expect(await describe(await fitForUpload(await file))).toEqual(expected);
});

it('a photo goes upright and without what its camera noted', async () => {
  const jpeg = await picture(40, 20, 'image/jpeg');
  // The note goes in right behind the two bytes that open a JPEG, where its segments begin. The
  // picture is far below the size limit, so the metadata alone causes the redrawing.
  const noted = new File([jpeg.slice(0, 2), bytesOf(TURNED), jpeg.slice(2)], 'home.jpeg', { type: jpeg.type });
  const fitted = await fitForUpload(noted);
  expect(await describe(fitted)).toEqual(['home.jpg', 'image/jpeg', 20, 40]);
  expect(await fitted.text()).not.toContain('Exif');
});

// The GIF and the PNG are mere beginnings that could not be decoded, so they pass only if
// animations are returned before any decoding.
it.each([
  ['a picture that fits already', picture(300, 200)],
  ['a GIF', new File(['GIF89a'], 'a.gif')],
  ['an animated PNG', new File([bytesOf('\x89PNG\r\n\x1a\n\0\0\0\x08acTL')], 'a.png')],
])('%s stays as it is', async (_, file) => {
  expect(await fitForUpload(await file)).toBe(await file);
});

it('what is no picture is refused with a sentence', async () => {
  await expect(fitForUpload(new File(['text'], 'a.png'))).rejects.toThrow('Этот файл не открывается как картинка');
});
