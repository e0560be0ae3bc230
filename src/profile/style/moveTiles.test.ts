/*
 * Checks that pictures and their decoration stay in step when tiles move, when gaps are closed and
 * when a draft meets a changed list from the server. Slots are written as letters with dots for
 * empty ones, and styles are built complete, so whole values can be compared.
 */
import { expect, test } from 'vitest';
import { compactProfileStyleSlots, moveOrSwapProfileStyleSlots } from './moveTiles';
import { moveOrSwapGallerySlot, padGallerySlots, reconcileDraftSlots, trimGallerySlots } from './slots';
import { blockOf, slotsOf, styleOf } from './testing/samples';

test('a moved tile takes all that it has along, and closing the gaps brings it back', () => {
  const style = styleOf({
    bgId: 'pat-hex',
    galleryTileSpans: ['2x1'],
    galleryTileBadges: ['fire'],
    galleryTileCaptions: ['Море'],
    galleryTileAspects: ['1.5'],
    galleryBlocks: [blockOf('a', '2x1', [0])],
  });
  const slots = moveOrSwapGallerySlot(['A'], 0, 5);
  const moved = moveOrSwapProfileStyleSlots(style, 0, 5);

  // The five holes spread to undefined, which the padding turns into defaults, so the entry lands
  // in slot 5.
  const inSixth = (entry: string) => [...Array(5), entry];
  expect(trimGallerySlots(slots)).toEqual(slotsOf('.....A'));
  expect(moved).toEqual(
    styleOf({
      bgId: 'pat-hex',
      galleryTileSpans: inSixth('2x1'),
      galleryTileBadges: inSixth('fire'),
      galleryTileCaptions: inSixth('Море'),
      galleryTileAspects: inSixth('1.5'),
      galleryBlocks: [blockOf('a', '2x1', [5])],
    }),
  );
  expect(compactProfileStyleSlots(moved, slots)).toEqual(style);
  // Slots run from 0 to 26. A swap with 27 has no partner and leaves everything in place.
  expect(moveOrSwapProfileStyleSlots(style, 0, 27)).toEqual(style);
});

test('closing the gaps drops what empty slots had', () => {
  const style = styleOf({ galleryTileSpans: ['2x1', '1x2', '3x1'], galleryBlocks: [blockOf('a', '2x1', [1, 2])] });
  // The filled slots 0 and 2 become 0 and 1. The span of slot 1 is lost, and the block keeps only
  // its old slot 2, now 1.
  expect(compactProfileStyleSlots(style, slotsOf('A.B'))).toEqual(
    styleOf({ galleryTileSpans: ['2x1', '3x1'], galleryBlocks: [blockOf('a', '2x1', [1])] }),
  );
});

test('only the empty slots at the end are cut', () => {
  expect(trimGallerySlots([null, ' B ', '', '  '])).toEqual(['', 'B']);
});

// Row four: slot 1 is taken by B, so C goes to its stored slot 2. Row five: two pictures are new,
// so the preference is ignored; B takes slot 1, and C finds slot 2 taken by A and gets the first
// empty one, 0.
test.each([
  ['AB', 'AC', 2, 'A.C'],
  ['AB', 'AC', undefined, 'AC'],
  ['.A', '.AC', 0, 'CA'],
  ['AB', 'ABC', 1, 'ABC'],
  ['..A', 'ABC', 5, 'CBA'],
])('the draft %s with the stored %s and the preferred slot %s becomes %s', (draft, stored, preferred, merged) => {
  expect(reconcileDraftSlots(slotsOf(draft), slotsOf(stored), preferred)).toEqual(padGallerySlots(slotsOf(merged)));
});
