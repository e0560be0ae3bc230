/*
 * Checks in a real browser how the windowed list behaves when rooms change places. Rows hold still
 * under a pointer or the keyboard focus, and what is in sight of a scrolled list stays where it
 * was. `show` renders a list in a small scrolling box and returns the means to reorder it and to
 * read the rows. Time is moved by hand, so the waiting period can be tested to the millisecond.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { Room } from '../../protocol/records';
import { makeRoom } from '../core/session/testing/testRecords';
import { WindowedRooms } from './WindowedRooms';

/**
 * Four rows fill the box of 200 px.
 */
const ROW_HEIGHT = 50;

const renderRow = ({ id }: Room) => (
  <button key={id} type="button" style={{ display: 'block', height: ROW_HEIGHT }}>
    {id}
  </button>
);

/** How long whoever has just moved the pointer or scrolled may take to choose a row. */
const CHOOSING_MS = 3000;

// Only the timeouts are faked. Animation frames stay real, and one of the tests waits for one.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

/**
 * `rooms` is replaced on each move, and `draw` reads it anew, so a rerender passes the list a new
 * array.
 */
async function show(count: number) {
  let rooms = Array.from({ length: count }, (_, index) => makeRoom(`Чат ${index}`));
  const draw = () => (
    <>
      <button type="button">Рядом</button>
      <div data-testid="screen" style={{ height: 200, overflow: 'auto' }}>
        <WindowedRooms rooms={rooms} rowHeight={ROW_HEIGHT} renderRow={renderRow} />
      </div>
    </>
  );
  const { rerender } = await render(draw());
  const screen = page.getByTestId('screen').element();
  return {
    screen,
    // Without `exact`, "Чат 1" would also match "Чат 10" and "Чат 11".
    row: (index: number) => page.getByRole('button', { name: `Чат ${index}`, exact: true }),
    /** The first rows, by their numbers. */
    order: () =>
      [...screen.querySelectorAll('button')]
        .slice(0, 4)
        .map(({ textContent }) => textContent?.slice(4))
        .join(),
    /** A message arrives in these rooms, one after the other. */
    moveUp: (...indexes: number[]) => {
      // The room named last ends up first: after `moveUp(3, 11)` the list begins with 11, then 3.
      for (const index of indexes) {
        const active = rooms.filter(({ id }) => id === `Чат ${index}`);
        rooms = [...active, ...rooms.filter((room) => !active.includes(room))];
      }
      return rerender(draw());
    },
  };
}

// Rooms 3 and 11 arrive while the pointer is over a row, so the old order stays. Once the pointer
// has left and the time is up, both moves show at once.
it('a room with a new message moves up, but not while somebody points at the list', async () => {
  const { row, order, moveUp } = await show(12);
  await moveUp(2);
  expect(order()).toBe('2,0,1,3');
  await userEvent.hover(row(1));
  await moveUp(3, 11);
  expect(order()).toBe('2,0,1,3');
  await userEvent.hover(page.getByRole('button', { name: 'Рядом' }));
  vi.advanceTimersByTime(CHOOSING_MS);
  await expect.poll(order).toBe('11,3,2,0');

  // A pointer that was only left lying there holds nothing up.
  await userEvent.hover(row(2));
  await moveUp(1);
  vi.advanceTimersByTime(CHOOSING_MS - 1);
  // A frame passes one millisecond before the limit, so that a move made too early would have been
  // drawn by now.
  await new Promise(requestAnimationFrame);
  expect(order()).toBe('11,3,2,0');
  vi.advanceTimersByTime(1);
  await expect.poll(order).toBe('1,11,3,2');
});

// The click puts the focus on the button before the list. Two tabs lead over row 0 to row 1, and
// two back leave the list again.
it('the row that the keyboard has reached stays in its place until the keyboard leaves', async () => {
  const { row, order, moveUp } = await show(12);
  await userEvent.click(page.getByRole('button', { name: 'Рядом' }));
  await userEvent.keyboard('{Tab}{Tab}');
  await expect.element(row(1)).toHaveFocus();
  await moveUp(5);
  expect(order()).toBe('0,1,2,3');
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}');
  vi.advanceTimersByTime(CHOOSING_MS);
  await expect.poll(order).toBe('5,0,1,2');
});

it('in a scrolled list, rooms that pass to the top push nothing away, and one from sight leaves no gap', async () => {
  const { screen, row, moveUp } = await show(200);
  // Row 100 is the first in sight, with its upper 10 px cut off.
  screen.scrollTop = 100 * ROW_HEIGHT + 10;
  await expect.element(row(102)).toBeVisible();
  const topOf = (index: number) => row(index).element().getBoundingClientRect().top;
  const [stays, left] = [topOf(100), topOf(101)];
  // Rooms 150 and 190 come from below and 101 from sight, so three rows are now above row 100. It
  // must stay where it was all the same, and 102 must take the place that 101 left.
  await moveUp(150, 101, 190);
  vi.advanceTimersByTime(CHOOSING_MS);
  await expect.element(row(101)).not.toBeInTheDocument();
  // While rows still slide, their measured positions are only passing ones.
  await Promise.all(screen.getAnimations({ subtree: true }).map(({ finished }) => finished));
  expect([topOf(100), topOf(102)]).toEqual([stays, left]);
});
