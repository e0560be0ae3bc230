/*
 * Pins how many cells the board shows, and whether the tile or the layout decides a cell's shape.
 */
import { expect, test } from 'vitest';
import { slotsOf } from '../../style/testing/samples';
import { countVisibleCells, getCellShape } from './boardLayout';

// A picture in slot 8 fills the ninth cell, so the empty one after it opens a fourth row. The last
// two cases stop at the cap of 27.
test.each([
  ['', 0, 9],
  ['.......a', 0, 9],
  ['........a', 0, 12],
  ['........a', 2, 18],
  ['a', 9, 27],
  [`${'.'.repeat(26)}a`, 0, 27],
])('the board of "%s" with %i extra rows shows %i cells', (letters, extraRows, cells) => {
  expect(countVisibleCells(slotsOf(letters), extraRows)).toBe(cells);
});

test("a tile's own span comes before the layout's shape", () => {
  expect(getCellShape('featured', 0, 'auto')).toBe('featured');
  expect(getCellShape('featured', 0, '1x1')).toBe('square');
  expect(getCellShape('featured', 1, 'auto')).toBe('portrait');
});
