/*
 * Checks without a browser which cells a gallery shows and how panorama blocks form rows. In the
 * letter strings a dot is an empty slot and any other character a picture.
 */
import { expect, it } from 'vitest';
import { blockOf, slotsOf } from '../../style/testing/samples';
import { arrangeBlockRows, listCells } from './cells';

/**
 * Counts from zero: 6 gives the slots 0 to 5.
 */
const first = (count: number) => Array.from({ length: count }, (_, slot) => slot);

it.each([
  ['an empty gallery offers six cells', '', 'grid-3', true, first(6)],
  ['one free cell follows the last tile', 'ABCDEF', 'grid-3', true, first(7)],
  ['a hole is offered instead', 'ABC.EFG', 'grid-3', true, first(7)],
  ['a full gallery offers none', 'A'.repeat(27), 'grid-3', true, first(27)],
  ['others see only the tiles', 'AB', 'featured-bottom', false, [0, 1]],
  ['a gap stays a gap for others', 'A.B', 'grid-3', false, [0, 1, 2]],
  ['with a gap the layout gets its least number of cells', 'A.B', 'bento', false, first(4)],
  ['a strip closes its gaps', 'A.B', 'strip', false, [0, 2]],
] as const)('%s', (_, letters, layout, editable, cells) => {
  expect(listCells(slotsOf(letters), layout, editable)).toEqual(cells);
});

it('blocks without a picture are left out, and the next one opens the row', () => {
  const blocks = [
    blockOf('empty', '2x1', [0, 1]),
    blockOf('a', '2x1', [3, 2], 'beside'),
    blockOf('b', '1x2', [4, 5], 'beside'),
    blockOf('c', '2x1', [6, 7]),
  ];
  // The pictures lie in slots 2, 3, 5 and 6. Block `a` keeps its own order, 3 before 2, and opens
  // the row although it is marked `beside`; `b` joins it with slot 5 alone, and `c` starts a new
  // row, its slot 7 lying past the end.
  const rows = arrangeBlockRows(blocks, slotsOf('..AB.CD'));
  expect(rows.map((row) => row.map(({ filledIndices }) => filledIndices))).toEqual([[[3, 2], [5]], [[6]]]);
});
