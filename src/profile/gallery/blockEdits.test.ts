/*
 * Checks how a gallery style changes when a tile is deleted and how its blocks are moved and
 * toggled, with block a first and block b beside it.
 */
import { expect, test } from 'vitest';
import { blockOf, styleOf } from '../style/testing/samples';
import { applyGalleryTileDeletionStyle, reorderGalleryBlocks, toggleGalleryBlockPlacement } from './blockEdits';

test.each([
  [true, ['a', 'c'], [0, 1]],
  [false, ['a', '', 'c'], [0, 2]],
])('deleting a tile with compact %s', (compact, galleryTileCaptions, slots) => {
  const style = styleOf({ galleryTileCaptions: ['a', 'b', 'c'], galleryBlocks: [blockOf('a', '3x1', [0, 1, 2])] });
  const galleryBlocks = [blockOf('a', '3x1', slots)];
  expect(applyGalleryTileDeletionStyle(style, 1, compact)).toEqual(styleOf({ galleryTileCaptions, galleryBlocks }));
  // -1 is no slot, so both modes hand the style back unchanged.
  expect(applyGalleryTileDeletionStyle(style, -1, compact)).toEqual(style);
});

test('whichever block comes first stands below', () => {
  const [a, b] = [blockOf('a', '1x2', [0]), blockOf('b', '1x2', [1], 'beside')];
  const below = { ...b, placement: 'below' };
  expect(reorderGalleryBlocks([a, b], 1, 0)).toEqual([below, a]);
  // Two blocks have no index 2, so nothing moves.
  expect(reorderGalleryBlocks([a, b], 0, 2)).toEqual([a, b]);
  expect(toggleGalleryBlockPlacement([a, b], 'a')).toEqual([a, b]);
  expect(toggleGalleryBlockPlacement([a, b], 'b')).toEqual([a, below]);
  // Block a loses its only slot and drops out, which makes b first and turns it to "below".
  expect(applyGalleryTileDeletionStyle(styleOf({ galleryBlocks: [a, b] }), 0, false).galleryBlocks).toEqual([below]);
});
