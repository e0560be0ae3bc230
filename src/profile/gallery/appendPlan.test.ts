/*
 * Checks the panorama plan from outside: which slots it takes, when it refuses, how the style
 * changes and where the new block stands. Galleries are written as strings, with `x` for a filled
 * slot and `.` for a free one, counted from 0. `tryPlan` fills in a request for three tiles that
 * each test overrides in part, and `plan` is for the tests that expect success.
 */
import { expect, test } from 'vitest';
import { blockOf, slotsOf, styleOf } from '../style/testing/samples';
import { buildAppendPanoramaPlan, inferCutPresetFromSliceMeta, type PanoramaAppendRequest } from './appendPlan';

/**
 * The recommended lists are shorter than the three tiles on purpose: tiles without an entry must
 * keep what their slot has.
 */
function tryPlan(slots: string, style: Record<string, unknown> = {}, request: Partial<PanoramaAppendRequest> = {}) {
  return buildAppendPanoramaPlan({
    workingSlots: slotsOf(slots),
    currentStyle: styleOf(style),
    presetId: '3x1',
    sliceCount: 3,
    recommendedLayout: 'grid-2',
    recommendedGap: 'none',
    recommendedSpans: ['3x1'],
    recommendedAspects: ['0.5', '0.6'],
    ...request,
  });
}

/**
 * Throws the refusal's text, so an unexpected refusal fails with its reason, and the result is
 * narrowed to a successful plan.
 */
function plan(...input: Parameters<typeof tryPlan>) {
  const result = tryPlan(...input);
  if (!result.ok) throw new Error(result.error);
  return result;
}

const filled = (count: number) => 'x'.repeat(count);

// Automatic choice prefers the room after the last picture. With 26 characters only slot 26 is
// left there, so the first free run of three is taken (3, 4, 5), and without such a run the first
// free slots, even if scattered (0, 2, 3).
test.each([
  ['', undefined, [0, 1, 2]],
  ['x....x', undefined, [6, 7, 8]],
  [filled(24), undefined, [24, 25, 26]],
  [`..x...${filled(20)}`, undefined, [3, 4, 5]],
  [`.x..${filled(22)}`, undefined, [0, 2, 3]],
  ['...x', 0, [0, 1, 2]],
])('in %j from the start slot %s the tiles take %j', (slots, startSlot, expected) => {
  expect(plan(slots, {}, { startSlot }).targetIndices).toEqual(expected);
});

// Start slots count from 0 but the messages from 1: slot 25 is shown as #26, and 27 - 25 leaves
// room for 2 tiles.
test.each([
  [filled(25), null, '«Панорама 3×1» (нужно 3, свободно 2 из 27)'],
  ['', 27, 'Некорректная стартовая ячейка'],
  ['x', 0, 'Ячейка #1 уже занята'],
  ['', 25, 'С ячейки #26 не помещается 3 фрагм. (до конца витрины осталось 2)'],
  ['..x', 0, 'ячейка #3 уже занята'],
])('in %j the start slot %s is refused', (slots, startSlot, text) => {
  expect(tryPlan(slots, {}, { startSlot })).toEqual({ ok: false, error: expect.stringContaining(text) });
});

// Slot 0 is filled, so the tiles take 1 to 3. The caption of slot 0 stays, and the one of slot 1
// goes.
test('the first panorama sets layout and gap, and replaces the decoration of its own slots only', () => {
  const { nextStyle, newBlock } = plan('x', { galleryGap: 'tight', galleryTileCaptions: ['Моё', 'Старое'] });
  expect(newBlock).toMatchObject({ slotIndices: [1, 2, 3], placement: 'below', aspectRatio: 1.5 });
  expect(nextStyle).toEqual(
    styleOf({
      galleryLayout: 'grid-2',
      galleryGap: 'none',
      galleryTileCaptions: ['Моё'],
      galleryTileSpans: ['auto', '3x1'],
      galleryTileAspects: ['auto', '0.5', '0.6'],
      galleryBlocks: [newBlock],
    }),
  );
});

test.each([
  ['tight', 'tight'],
  ['airy', 'none'],
])('a later panorama keeps the layout, and the gap %s becomes %s', (galleryGap, expected) => {
  const { nextStyle } = plan('xx', {
    galleryLayout: 'bento',
    galleryGap,
    galleryBlocks: [blockOf('a', '2x1', [0, 1])],
  });
  expect(nextStyle).toMatchObject({ galleryLayout: 'bento', galleryGap: expected });
});

/**
 * Three blocks one column wide, the second and third beside the one before, which makes a row of
 * three columns.
 */
const tall = [
  blockOf('a', '1x2', [0, 1]),
  blockOf('b', '1x2', [2, 3], 'beside'),
  blockOf('c', '1x2', [4, 5], 'beside'),
];

// The first five results fit a row of three columns: 1 + 2 goes beside, 2 + 2 goes below. The last
// three differ only in the start slot, where slot 2, right after the block's 0 and 1, puts the new
// block beside it. Each sample block has two slots, hence the `* 2`.
test.each([
  ['1x3', tall.slice(0, 2), undefined, 'beside'],
  ['1x3', tall, undefined, 'below'],
  ['2x1', tall.slice(0, 1), undefined, 'beside'],
  ['2x1', tall.slice(0, 2), undefined, 'below'],
  ['3x1', tall.slice(0, 1), 2, 'below'],
  ['1x2', [blockOf('a', '2x1', [0, 1])], undefined, 'below'],
  ['1x2', [blockOf('a', '2x1', [0, 1])], 2, 'beside'],
  ['1x2', [blockOf('a', '2x1', [0, 1])], 3, 'below'],
])('placement, case %#: %s', (presetId, galleryBlocks, startSlot, expected) => {
  expect(plan(filled(galleryBlocks.length * 2), { galleryBlocks }, { presetId, startSlot }).placement).toBe(expected);
});

// Lists the slots of each block in display order, which need not be slot order: in the last case
// the block of slot 1 stays ahead of the block of slot 0.
test.each([
  [
    'the start slot 0 puts the block first',
    '...xx',
    [blockOf('a', '1x2', [3, 4])],
    0,
    [
      [0, 1, 2],
      [3, 4],
    ],
  ],
  ['an old block gives up its deleted pictures', 'x', [blockOf('a', '3x1', [0, 1, 2])], null, [[0], [1, 2, 3]]],
  ['a block without pictures goes', '', [blockOf('a', '2x1', [7, 8])], null, [[0, 1, 2]]],
  [
    'the chosen order of blocks stays',
    'xx',
    [blockOf('b', '2x1', [1]), blockOf('a', '2x1', [0])],
    null,
    [[1], [0], [2, 3, 4]],
  ],
])('%s', (_, slots, galleryBlocks, startSlot, expected) => {
  const { nextStyle } = plan(slots, { galleryBlocks }, { startSlot });
  expect(nextStyle.galleryBlocks.map(({ slotIndices }) => slotIndices)).toEqual(expected);
});

// Six tiles give 2x3 or 3x2 depending on the layout, so the count alone can't decide.
test.each([
  [4, 'grid-3', '3x1', 'steam-1plus3'],
  [2, 'grid-1', 'auto', '1x2'],
  [6, 'grid-2', 'auto', '2x3'],
  [6, 'grid-3', 'auto', '3x2'],
  [9, 'grid-3', 'auto', '3x3'],
] as const)('%d tiles in %s, the first %s, are the cut %s', (count, layout, span, expected) => {
  expect(inferCutPresetFromSliceMeta(count, layout, [span])).toBe(expected);
});
