/*
 * Checks that cells are numbered from one in the texts, and that a block with an unknown preset is
 * named by its size.
 */
import { expect, test } from 'vitest';
import { blockOf } from '../../style/testing/samples';
import { describeSlots, nameBlock } from './blockTexts';

test.each([
  [[4], 'Ячейка #5'],
  [[10, 8, 9], 'Ячейки #9–#11'],
  [[10, 1], 'Ячейки #2, #11'],
])('slots %j read "%s"', (slots, text) => {
  expect(describeSlots(slots)).toBe(text);
});

test('a block of no known cut is named by its size', () => {
  expect(nameBlock({ ...blockOf('a', '3x1', [0]), presetId: 'custom' })).toBe('Блок 3×1');
});
