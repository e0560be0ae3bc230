/*
 * Replays finger paths through `moveSwipe` and checks the axis, offset and reply flag after the
 * last point.
 */
import { expect, test } from 'vitest';
import { beginSwipe, moveSwipe } from './replySwipe';

/** The finger goes from one place to the next, each written "x,y" from where it touched the screen. */
const swipeAlong = (places: string) =>
  places
    .split(' ')
    .map((place) => place.split(',').map(Number))
    .reduce((swipe, [x = 0, y = 0]) => moveSwipe(swipe, x, y), beginSwipe(0, 0));

// The reply flag has two thresholds: it is gained at 48 and kept down to 42, so 41 loses it and 47
// doesn't win it back. An offset of 300 is capped at 72. In the last row the direction stays
// rightward, so -60 is clamped to 0.
test.each([
  ['a tremble', '10,9', null, 0, false],
  ['scrolling', '3,11 80,12', 'y', 0, false],
  ['as much along as across: scrolling', '12,12', 'y', 0, false],
  ['a short way', '11,4 47,4', 'x', 47, false],
  ['to the left, far enough', '-48,0', 'x', 48, true],
  ['past the end', '300,0', 'x', 72, true],
  ['a little back', '48,0 42,0', 'x', 42, true],
  ['back', '48,0 41,0', 'x', 41, false],
  ['back, and almost there again', '48,0 41,0 47,0', 'x', 47, false],
  ['over to the other side', '20,0 -60,0', 'x', 0, false],
])('%s', (_, places, axis, offset, isReply) => {
  expect(swipeAlong(places)).toMatchObject({ axis, offset, isReply });
});
