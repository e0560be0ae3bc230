/*
 * Counts on a fake clock how often states of two lengths are sent when a change is announced every
 * 10 ms.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { PacedStates } from './pacedStates';
import { SentBytes } from './sentBytes';

it('sends short states at once, and long ones as lines take them, for as long as they change', () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  let sent = 0;
  const sizes: Record<string, number> = { short: 1000, long: 400_000 };
  const states = new PacedStates(new SentBytes(), (key) => {
    sent += 1;
    return { text: 'x'.repeat(sizes[key] ?? 0) };
  });
  const countSent = (key: string, seconds: number) => {
    sent = 0;
    for (let change = 0; change < seconds * 100; change += 1) {
      states.announce(key);
      vi.advanceTimersByTime(10);
    }
    return sent;
  };
  expect(countSent('short', 1)).toBe(100);
  // As JSON a long state has 400,011 characters: a pause of 400 ms, or about 25 sends in ten
  // seconds.
  const inTheFirstSeconds = countSent('long', 10);
  expect(inTheFirstSeconds).toBeGreaterThan(20);
  expect(inTheFirstSeconds).toBeLessThan(30);
  // Uses up what may go out in a row, so that the next minute shows the lasting pace.
  countSent('long', 60);
  expect(countSent('long', 60)).toBeLessThan(25); // one line has room for other things too
  states.stop();
});
