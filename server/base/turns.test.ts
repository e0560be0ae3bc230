import { expect, it, onTestFinished, vi } from 'vitest';
import { Turns } from './turns';

it('lets whoever takes long wait, in order, and nobody else', () => {
  let time = 0;
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => time);
  onTestFinished(() => {
    clock.mockRestore();
    vi.useRealTimers();
  });
  const pass = (ms: number) => {
    time += ms;
    vi.advanceTimersByTime(ms);
  };
  const turns = new Turns();
  const done: string[] = [];
  const take = (who: string, number: number) => {
    turns.begin(200_000);
    return turns.take(who, () => {
      done.push(`${who} ${number}`);
      time += 100;
    });
  };

  const taken = Array.from({ length: 100 }, (_, number) => take('anna', number)).filter(Boolean).length;
  const atOnce = done.length;
  expect(atOnce).toBeLessThan(10);
  expect(taken).toBe(atOnce + 41); // long ones: as much as 8 MiB hold
  expect(turns.restOf('anna')).toBeGreaterThan(0);

  turns.begin(10);
  expect(turns.take('anna', () => undefined)).toBe(true); // a short one still fits in
  take('boris', 0);
  expect(done.splice(atOnce)).toEqual(['boris 0']);
  expect(turns.restOf('boris')).toBe(0);

  for (let second = 0; second < 10; second += 1) pass(1000);
  expect(done.length - atOnce).toBeGreaterThan(5);
  expect(done.length - atOnce).toBeLessThan(20);
  for (let second = 0; second < 100; second += 1) pass(1000);
  expect(done).toEqual(Array.from({ length: taken }, (_, number) => `anna ${number}`));
});
