/*
 * Checks in a real layout which rows are laid out synchronously, and that the others follow before
 * the callback.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { layOutEndFirst } from './endFirst';

// In 400 px, ten rows of 30 px fill only 300, so a third step of five brings 450.
test.each([
  { count: 50, rowPx: 300, atFirst: 5 },
  { count: 50, rowPx: 30, atFirst: 15 },
  { count: 7, rowPx: 30, atFirst: 7 },
])('of $count rows of $rowPx px, the last $atFirst are laid out at first', async ({ count, rowPx, atFirst }) => {
  const scroller = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => scroller.remove());
  scroller.style.cssText = 'height: 400px; overflow: auto';
  scroller.innerHTML = `<div><div style="height: ${rowPx}px"></div></div>`.repeat(count);
  const rows = [...scroller.children] as HTMLElement[];
  // The child is asked, because a row whose content is hidden still counts as visible itself.
  const laidOut = () => rows.filter((row) => row.firstElementChild?.checkVisibility());
  // Returns the count at the moment of the call, so rows released afterwards would fail the test.
  const onComplete = vi.fn(() => laidOut().length);

  layOutEndFirst(scroller, rows, onComplete);
  expect(laidOut().map((row) => rows.indexOf(row))).toEqual([...rows.keys()].slice(-atFirst));
  await expect.poll(() => onComplete).toHaveReturnedWith(count);
});
