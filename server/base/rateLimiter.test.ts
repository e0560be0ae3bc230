import { expect, it, vi } from 'vitest';
import { RateLimiter } from './rateLimiter';

/** Somebody who waits for the answer. */
const from = (ip: string) => ({ ip, socket: { destroyed: false } });

it('lets a flood from one address hold up and lock out nobody else', async () => {
  const tries = new RateLimiter(() => 0, 2);
  let running = 0;
  let finish = () => {};
  const slowHash = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const flood = Promise.allSettled(
    Array.from({ length: 120 }, (_, index) =>
      tries.check(from('flooder'), `name${index}`, async () => {
        running += 1;
        await slowHash;
        return false;
      }),
    ),
  );
  expect(await tries.check(from('honest'), 'name0', () => true)).toBe(true);
  expect(running).toBe(1);
  finish();
  await flood;
  expect(running).toBe(40);
  expect(await tries.check(from('honest'), 'name0', () => true)).toBe(true);
});

it('lets newcomers go before addresses that come again and again', async () => {
  const tries = new RateLimiter(() => 0);
  const turns: string[] = [];
  const ask = (ip: string): Promise<void> =>
    tries.enqueue(from(ip), async () => {
      turns.push(ip);
      // By now each of the others has had a turn, and waits for the next.
      if (turns.length === 60) void ask('newcomer');
    });
  const askAgainAndAgain = async (_: unknown, index: number) => {
    for (let count = 0; count < 3; count += 1) await ask(`${index}`);
  };
  await Promise.all(Array.from({ length: 50 }, askAgainAndAgain));
  expect(turns.indexOf('newcomer')).toBeLessThan(65);
});

it('does no work for somebody who has left before their turn', async () => {
  const tries = new RateLimiter(() => 0);
  const [first, second] = [from('address'), from('address')];
  const work = vi.fn(async () => {
    second.socket.destroyed = true;
  });
  const waiting = Promise.allSettled([first, second, from('address')].map((asker) => tries.enqueue(asker, work)));
  expect((await waiting).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(work).toHaveBeenCalledTimes(2);
});

it.each([
  ['2001:db8:1:200::1', '2001:db8:1:2ff:ffff::9', 1],
  ['2001:db8:1:200::1', '2001:db8:1:300::1', 2],
  ['192.0.2.1', '::ffff:192.0.2.1', 1],
  ['192.0.2.1', '192.0.2.2', 2],
])('lets %s and %s work %i at once', async (one, other, atOnce) => {
  const tries = new RateLimiter(() => 0, 2);
  let running = 0;
  let most = 0;
  const work = async () => {
    most = Math.max(most, ++running);
    await new Promise(setImmediate);
    running -= 1;
  };
  await Promise.all([tries.enqueue(from(one), work), tries.enqueue(from(other), work)]);
  expect(most).toBe(atOnce);
});

it.each([
  ['a minute later', 60_000],
  ['when the clock, which was ahead, is right again', -3_600_000],
])('lets somebody try again %s', async (_case, later) => {
  let time = 0;
  const tries = new RateLimiter(() => time);
  for (let count = 0; count < 20; count += 1) await tries.check(from('address'), 'anna', () => false);
  await expect(tries.check(from('address'), 'anna', () => true)).rejects.toThrow('Слишком много попыток');
  time += later;
  expect(await tries.check(from('address'), 'anna', () => true)).toBe(true);
});
