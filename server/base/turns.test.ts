/*
 * Covers how `Turns` shares one thread: first between the devices of one person, with real timers,
 * then between people, with a clock that moves only when the test or a work moves it.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { Turns } from './turns';

it("lets a person's devices take turns, so that a stolen one keeps no other from its own", async () => {
  const turns = new Turns(500, 10);
  const done: string[] = [];
  const enqueue = (device: string) => turns.enqueue('anna', () => done.push(device), 1, device);
  // The limit of 10 holds for each device, so two of the 12 are refused and the other device still
  // finds room.
  expect(Array.from({ length: 12 }, () => enqueue('stolen')).filter(Boolean)).toHaveLength(10);
  for (let count = 0; count < 2; count += 1) expect(enqueue('own')).toBe(true);
  await expect.poll(() => done).toHaveLength(12);
  expect(done.slice(0, 5)).toEqual(['stolen', 'own', 'stolen', 'own', 'stolen']);
});

it('lets whoever takes long wait, in order, and nobody else', () => {
  let time = 0;
  vi.useFakeTimers({ toFake: ['setTimeout', 'setImmediate'] });
  // `Turns` measures work by this clock but waits by timers, so `pass` has to move both.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => time);
  onTestFinished(() => {
    clock.mockRestore();
    vi.useRealTimers();
  });
  const pass = (seconds: number) => {
    for (let step = 0; step < seconds * 10; step += 1) {
      time += 100;
      vi.advanceTimersByTime(100);
    }
  };
  const turns = new Turns(500, 1000);
  const done: string[] = [];
  const enqueue = (who: string, number: number) =>
    turns.enqueue(
      who,
      () => {
        done.push(`${who} ${number}`);
        time += 100;
      },
      20,
    );

  const taken = Array.from({ length: 100 }, (_, number) => enqueue('anna', number)).filter(Boolean).length;
  expect(taken).toBe(50); // as much as may wait
  pass(2);
  const atOnce = done.length;
  // Each work takes 100 ms and books 800, as the share is an eighth. The allowance of 500 ms
  // covers 4000 booked, which is used up after a few works.
  expect(atOnce).toBeGreaterThanOrEqual(5);
  expect(atOnce).toBeLessThan(10);
  expect(turns.restOf('anna')).toBeGreaterThan(0);

  expect(turns.isFree('boris')).toBe(true);
  enqueue('boris', 0);
  pass(0.1);
  // Also takes this entry out again, so that `done` holds only the works of anna from here on.
  expect(done.splice(atOnce)).toEqual(['boris 0']);

  pass(10);
  expect(done.length - atOnce).toBeGreaterThan(5);
  expect(done.length - atOnce).toBeLessThan(20);
  pass(100);
  expect(done).toEqual(Array.from({ length: taken }, (_, number) => `anna ${number}`));
  expect(turns.isFree('anna')).toBe(true);
});
