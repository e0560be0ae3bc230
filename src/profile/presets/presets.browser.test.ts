/*
 * Checks the preset tables in a real browser, which can judge their CSS values, encoded pictures
 * and CSS module classes.
 */
import { expect, test } from 'vitest';
import { PROFILE_BACKGROUNDS } from './backgrounds';
import * as tiles from './backgrounds/tiles';
import { BANNER_PRESETS } from './banners';
import { CUSTOM_BG_DIM_PRESETS } from './customBackground';
import { GALLERY_GAP_PRESETS } from './gallery';
import { STATUS_COLORS, STATUS_FONTS } from './status';
import { GALLERY_TILE_BADGE_PRESETS } from './tileBadges';
import { GALLERY_TILE_BORDER_PRESETS } from './tileBorders';

test.each([
  ['backgrounds', 77, PROFILE_BACKGROUNDS],
  ['banners', 70, BANNER_PRESETS],
  ['overlays', 14, CUSTOM_BG_DIM_PRESETS],
] as const)('%s: %d different ids, and the browser accepts every paint', (_, count, table) => {
  // Some rows have a second paint for their swatch, and both have to be valid.
  const paintsOf = (row: (typeof table)[number]) => ('swatchStyle' in row ? [row.style, row.swatchStyle] : [row.style]);
  const refused = table.filter((row) =>
    paintsOf(row).some(({ background }) => !CSS.supports('background', background)),
  );
  // Comparing ids with an empty list makes a failure name the refused rows.
  expect(refused.map(({ id }) => id)).toEqual([]);
  expect(table).toHaveLength(count);
  // A Set drops duplicates, so a repeated id makes it smaller than the count even when the length
  // is right.
  expect(new Set(table.map(({ id }) => id)).size).toBe(count);
});

test.each(Object.entries(tiles))('%s is a picture', async (_, value) => {
  const image = new Image();
  // Strips the wrapper around the address: 5 characters in front and, through the negative index,
  // 2 at the end.
  image.src = value.slice('url("'.length, -'")'.length);
  // `decode` rejects for data that is not a readable image.
  await expect(image.decode()).resolves.toBeUndefined();
});

test('every class that a row names exists', () => {
  expect([...GALLERY_GAP_PRESETS, ...GALLERY_TILE_BORDER_PRESETS].filter(({ className }) => !className)).toEqual([]);
  expect(GALLERY_TILE_BADGE_PRESETS.filter(({ pillClass }) => !pillClass)).toEqual([]);
});

test('no status colour overrides a setting of a font', () => {
  // Keys of all the fonts together, since any colour can be combined with any font.
  const fontSettings = STATUS_FONTS.flatMap(({ style }) => Object.keys(style));
  expect(STATUS_COLORS.flatMap(({ style }) => Object.keys(style)).filter((key) => fontSettings.includes(key))).toEqual(
    [],
  );
});
