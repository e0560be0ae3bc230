/*
 * Checks the plain arithmetic and text rules of the photo editor against worked values: sizes,
 * stroke widths, mosaic cells, filter strings and file names. Nothing is drawn, so sizes are bare
 * numbers and the files are empty. The expected values hang on the limits in `measures`, so a
 * changed limit has to be followed here.
 */
import { describe, expect, it } from 'vitest';
import { exportName } from './exportPhoto';
import { EXPORT_SIDE, fitSide, mosaicCells, PREVIEW_SIDE, strokeWidth } from './measures';
import { buildCssFilter, DEFAULT_SNAPSHOT } from './snapshot';

const size = (width: number, height: number) => ({ width, height });

it.each([
  [size(4000, 3000), size(2048, 1536)],
  [size(1000, 800), size(1000, 800)],
  [size(20000, 3), size(2048, 1)],
])('sends a picture of %o as %o', (picture, sent) => {
  expect(fitSide(picture, EXPORT_SIDE)).toEqual(sent);
});

describe('strokes', () => {
  const brush = { tool: 'brush', color: '#fff', size: 0.01, points: [] } as const;

  it('are never thinner than 4 px in the picture that is sent', () => {
    expect(strokeWidth(brush, size(2048, 1536), size(2048, 1536))).toBeCloseTo(15.36);
    // 0.01 of 200 px would be 2 px, so the least width of 4 applies; the mosaic widens that to 4 ×
    // 1.45 = 5.8.
    expect(strokeWidth(brush, size(300, 200), size(300, 200))).toBe(4);
    expect(strokeWidth({ ...brush, tool: 'mosaic' }, size(300, 200), size(300, 200))).toBeCloseTo(5.8);
  });

  it('look the same on the smaller picture on the screen', () => {
    const strip = size(2048, 200);
    const preview = fitSide(strip, PREVIEW_SIDE);
    expect(strokeWidth(brush, preview, strip) / preview.height).toBeCloseTo(strokeWidth(brush, strip, strip) / 200);
  });
});

it('makes the mosaic of blocks that hide a face', () => {
  // 1536 / 32 gives blocks of 48 px, and 2048 / 48 rounds to 43. The tiny picture falls back to
  // blocks of 8 and at least 2 rows.
  expect(mosaicCells(size(2048, 1536))).toEqual(size(43, 32));
  expect(mosaicCells(size(20, 10))).toEqual(size(3, 2));
});

it('joins the sliders and the chosen filter', () => {
  expect(buildCssFilter(DEFAULT_SNAPSHOT)).toBe('none');
  expect(buildCssFilter({ ...DEFAULT_SNAPSHOT, saturation: 0, brightness: 110, filterId: 'vivid' })).toBe(
    'brightness(110%) saturate(0%) contrast(118%) saturate(135%)',
  );
});

describe('files', () => {
  it.each([
    ['Озеро.вечер.HEIC.jpeg', 'image/jpeg', 'Озеро.вечер.HEIC.jpg'],
    ['Озеро.webp', 'image/webp', 'Озеро.jpg'],
    ['Снимок.PNG', '', 'Снимок.png'],
    ['.png', 'image/png', 'photo_7.png'],
    ['Без конца', 'image/png', 'Без конца.png'],
  ])('%s (%s) is sent as %s', (name, type, sent) => {
    expect(exportName(new File([], name, { type }), 7)).toBe(sent);
  });
});
