/*
 * Checks how stored profile styles of any shape become complete valid ones, and how the single
 * values are then read for drawing. Most cases feed one malformed or borderline value through the
 * resolver, the block normaliser or an aspect reader and compare the whole result. Other cases
 * hold separate modules to each other, such as the defaults of the resolver and the fallback rows
 * of the lookups.
 */
import { expect, test } from 'vitest';
import { getTileAspectRatio, parseTileAspectRatioValue } from './aspects';
import { getGalleryBlockAspectRatio, normalizeGalleryBlocks } from './blocks';
import * as lookups from './lookups';
import { readPicturePath } from './picturePath';
import { DEFAULT_PROFILE_STYLE, resolveProfileStyle } from './profileStyle';
import { blockOf, styleOf } from './testing/samples';

/**
 * Puts one value under every field name of a style, so a field added later is covered too.
 */
const everyField = (value: unknown) =>
  Object.fromEntries(Object.keys(DEFAULT_PROFILE_STYLE).map((key) => [key, value]));

// The frameId beside a null profileStyle is ignored: once that key exists, the record itself is no
// longer read as a style. The text of 65 characters is one longer than an open id may be.
test.each([
  ['null', null],
  ['a user without a style', { id: 'vera', frameId: 'neon', profileStyle: null }],
  ['extra keys', { position: 'fixed' }],
  ['empty texts', everyField('')],
  ['style sheet text', everyField('red; background: url(//example.com)')],
  ['long texts', everyField('a'.repeat(65))],
  ['lists of junk', everyField([7, null, {}, ['2x1']])],
])('%s resolves to the defaults', (_, input) => {
  expect(resolveProfileStyle(input)).toEqual(DEFAULT_PROFILE_STYLE);
});

test('a valid style survives the way through a user record, in the same order of fields', () => {
  const chosen = {
    customBgFit: 'repeat',
    galleryLayout: 'bento',
    frameId: 'angel-wings',
    galleryBlocks: [blockOf('a', '2x1', [1, 0])],
  };
  const style = styleOf(chosen);
  expect(style).toMatchObject(chosen);
  // Compared as text because toEqual would overlook a changed order of keys. The chosen fields are
  // listed in another order on purpose: spreading them over the defaults keeps the default
  // positions.
  expect(JSON.stringify(resolveProfileStyle({ profileStyle: style }))).toBe(
    JSON.stringify({ ...DEFAULT_PROFILE_STYLE, ...chosen }),
  );
});

// bgId is checked by shape only, while galleryLayout must be in the set of known ids.
test('a background of a newer client stays stored, an unknown layout does not', () => {
  expect(styleOf({ bgId: 'grad-new', galleryLayout: 'new' })).toMatchObject({
    bgId: 'grad-new',
    galleryLayout: 'grid-3',
  });
});

test.each([
  ['bgId', lookups.getBgPreset, 'pat-radar'],
  ['bannerPresetId', lookups.getBannerPreset, 'banner-gold'],
  ['statusFontId', lookups.getStatusFont, 'hand'],
  ['statusColorId', lookups.getStatusColor, 'white'],
  ['galleryGap', lookups.getGalleryGapPreset, 'none'],
  ['galleryTileBorder', lookups.getGalleryTileBorderPreset, 'glass'],
  ['customBgDim', lookups.getCustomBgDimPreset, 'none'],
  ['customBgBlur', lookups.getCustomBgBlurPreset, 'deep'],
  ['customBgFit', lookups.getCustomBgFitPreset, 'top'],
] as const)('an unknown %s is drawn as the default', (field, find, known) => {
  // The known id proves that the getter searches the right table. The unknown one ties its
  // fallback row to the resolver's default, which is written down separately and could drift
  // apart.
  expect([find(known).id, find('constructor').id]).toEqual([known, DEFAULT_PROFILE_STYLE[field]]);
});

// The emoji takes two UTF-16 units, so 59 letters and an emoji make 61. The cut at 60 would leave
// half of it, which is dropped as well, and 59 letters remain. The last aspect has 25 characters,
// one over the limit.
test.each([
  ['galleryTileSpans', '2x2', '2x2'],
  ['galleryTileSpans', '9x9', 'auto'],
  ['galleryTileBadges', 'fire', 'fire'],
  ['galleryTileCaptions', ' a\r\nb\nc ', ' a b c '],
  ['galleryTileCaptions', 'я'.repeat(70), 'я'.repeat(60)],
  ['galleryTileCaptions', `${'я'.repeat(59)}🔥`, 'я'.repeat(59)],
  ['galleryTileAspects', ' 3 / 4 ', '3 / 4'],
  ['galleryTileAspects', '16:9', 'auto'],
  ['galleryTileAspects', '1e3', 'auto'],
  ['galleryTileAspects', '1'.repeat(25), 'auto'],
] as const)('%s: %j becomes %j in each of 27 slots', (field, stored, expected) => {
  // Thirty entries go in and 27 come out: those beyond the last slot are dropped.
  expect(styleOf({ [field]: Array(30).fill(stored) })[field]).toEqual(Array(27).fill(expected));
});

// Reading keeps an extreme number as it is; only drawing limits it, here to 0.05 and 36. Text
// without a usable ratio gives undefined in both, so the caller has to handle that.
test.each([
  ['3 / 2', 1.5, 1.5],
  ['1.25', 1.25, 1.25],
  ['0.0001', 0.0001, 0.05],
  ['9999', 9999, 36],
  ['3/0', undefined, undefined],
  ['0', undefined, undefined],
  ['auto', undefined, undefined],
])('the aspect %j reads as %s and is drawn as %s', (text, read, drawn) => {
  expect([parseTileAspectRatioValue(text), getTileAspectRatio(text)]).toEqual([read, drawn]);
});

test.each([
  [{ placement: 'beside' }, { placement: 'below' }],
  [
    { cols: 4, rows: '2' },
    { cols: 1, rows: 1 },
  ],
  [{ id: 'x'.repeat(40) }, { id: 'x'.repeat(32) }],
  [{ slotIndices: [5, 27, -1, 1.5, '2', 5, 0] }, { slotIndices: [5, 0] }],
  [{ aspectRatio: 20 }, { aspectRatio: 12 }],
  [{ aspectRatio: 0.1 }, { aspectRatio: 0.15 }],
  [{ aspectRatio: 1.777777 }, { aspectRatio: 1.7778 }],
  [{ aspectRatio: 0, extra: 1 }, {}],
])('a block with %j gets %j', (stored, expected) => {
  const block = blockOf('a', '3x1', [0]);
  // The strict comparison tells a missing key from one set to undefined, so a ratio of 0 must
  // leave no aspectRatio key at all.
  expect(normalizeGalleryBlocks([{ ...block, ...stored }])).toStrictEqual([{ ...block, ...expected }]);
});

test('a slot belongs to the first valid block that claims it', () => {
  // The two altered copies of a are invalid and claim nothing, so the real a gets slots 3 and 4.
  // That leaves b without a slot, and it disappears, while c keeps only slot 5.
  const [a, b, c] = [blockOf('a', '2x1', [3, 4]), blockOf('b', '2x1', [4]), blockOf('c', '2x1', [4, 5], 'beside')];
  const stored = [null, { ...a, id: 'a b' }, { ...a, presetId: '9x9' }, a, b, c];
  expect(normalizeGalleryBlocks(stored)).toEqual([a, { ...c, slotIndices: [5] }]);
  // The valid block is entry 28 here and is not read: junk before it counts towards the limit.
  expect(normalizeGalleryBlocks([...Array(27).fill(null), a])).toEqual([]);
});

// The first tile is slot 1, the first entry of slotIndices, so the '7' of slot 0 must not matter.
// In row two, 0.5 times 3 columns over 1 row gives 1.5. In the last row 'auto' counts as a square
// tile, which gives 2 / 3.
test.each([
  [{ aspectRatio: 12 }, '2', 8],
  [{}, '0.5', 1.5],
  [{ presetId: 'steam-1plus3', rows: 2 }, '5', 3],
  [{ cols: 2, rows: 3 }, 'auto', 2 / 3],
] as const)('a block with %j whose first tile is %j is drawn at %d', (fields, aspect, expected) => {
  expect(getGalleryBlockAspectRatio({ ...blockOf('a', '3x1', [1, 0]), ...fields }, ['7', aspect])).toBe(expected);
});

test('only a path of the server is a picture', () => {
  // The second entry starts with a slash but names another host, the third climbs out of the
  // folder, and the fourth would end a quoted CSS url().
  const foreign = [
    'https://example.com/uploads/a.png',
    '//example.com/a',
    '/uploads/../api/me',
    '/uploads/a");color:red',
    'data:image/png,',
    7,
  ];
  expect(['/uploads/pic-a_1.gif', ...foreign].map(readPicturePath).filter(Boolean)).toEqual(['/uploads/pic-a_1.gif']);
});
