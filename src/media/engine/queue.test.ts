/*
 * Runs the queue functions on words such as "aBc", where letters are tracks and the capital marks
 * the current one. Functions that change the queue return partial changes, so these are laid over
 * the starting state before the result is spelled out again. Chance is passed in as a number,
 * which makes shuffling repeatable.
 */
import { expect, it } from 'vitest';
import type { MediaPlayerState, StateChange } from './playerState';
import { moveEntry, nextIndex, previousIndex, removeEntry } from './queue';
import { sampleState } from './testing/sampleState';

function lettersAfter(letters: string, change: (state: MediaPlayerState) => StateChange): string {
  const before = sampleState(letters);
  const { queue, currentIndex, currentTrack } = { ...before, ...change(before) };
  // Track and index must agree after any change: the same object, not a copy, or null where the
  // index is -1.
  expect(currentTrack).toBe(queue[currentIndex] ?? null);
  return queue.map(({ id }, index) => (index === currentIndex ? id.toUpperCase() : id)).join('');
}

it.each<[string, StateChange, number | null]>([
  ['', { repeat: 'all' }, null],
  ['ab', {}, 0],
  ['Ab', { repeat: 'one' }, 1],
  ['aB', {}, null],
  ['aB', { repeat: 'one' }, null],
  ['aB', { repeat: 'all' }, 0],
  ['A', { shuffle: true }, null],
])('goes on from "%s" with %o to %s', (letters, fields, index) => {
  // A lone track skips the shuffle branch, which needs at least two, and so ends the queue as it
  // would without shuffle.
  expect(nextIndex(sampleState(letters, fields), 0)).toBe(index);
});

it('shuffles to any track but the current one', () => {
  const state = sampleState('aBcd', { shuffle: true });
  // Without index 1 the choices are [0, 2, 3]. 0.5 × 3 = 1.5 rounds down to position 1, which is
  // index 2; 0.99 gives position 2, index 3.
  expect([0, 0.5, 0.99].map((random) => nextIndex(state, random))).toEqual([0, 2, 3]);
});

it.each<[string, StateChange, number | string]>([
  ['aB', { currentTime: 3.5 }, 'restart'],
  ['abC', { currentTime: 2 }, 1],
  ['Abc', {}, 0],
  ['Abc', { repeat: 'all' }, 2],
])('goes back from "%s" with %o to %s', (letters, fields, index) => {
  expect(previousIndex(sampleState(letters, fields))).toBe(index);
});

// Removing the current "b" leaves index 1, now "c". Removing the last "c" lowers index 2 to 1, its
// predecessor.
it.each([
  ['aBc', 'a', 'Bc'],
  ['aBc', 'b', 'aC'],
  ['abC', 'c', 'aB'],
  ['A', 'a', ''],
  ['aB', 'x', 'aB'],
])('removes from "%s" the track %s', (letters, id, after) => {
  expect(lettersAfter(letters, (state) => removeEntry(state, id))).toBe(after);
});

// The target is a place in the finished queue: without "a", "bc" is cut at 2, so "a" lands last.
// -1 and 3 hold no entry, so nothing changes.
it.each([
  ['Abc', 0, 2, 'bcA'],
  ['aBc', 2, 0, 'caB'],
  ['aBc', 0, -1, 'aBc'],
  ['aBc', 2, 3, 'aBc'],
])('moves in "%s" from %d to %d', (letters, from, to, after) => {
  expect(lettersAfter(letters, (state) => moveEntry(state, from, to))).toBe(after);
});
