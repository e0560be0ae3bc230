import { expect, it } from 'vitest';
import { RateLimiter } from './rateLimiter';

it('lets a flood from one address hold up and lock out nobody else', async () => {
  const tries = new RateLimiter(() => 0);
  let running = 0;
  let finish = () => {};
  const slowHash = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const flood = Promise.allSettled(
    Array.from({ length: 120 }, (_, index) =>
      tries.check('flooder', `name${index}`, async () => {
        running += 1;
        await slowHash;
        return false;
      }),
    ),
  );
  expect(await tries.check('honest', 'name0', () => true)).toBe(true);
  expect(running).toBe(1);
  finish();
  await flood;
  expect(running).toBe(40);
  expect(await tries.check('honest', 'name0', () => true)).toBe(true);
});

it.each([
  ['2001:db8:1:2::1', '2001:db8:1:2:ffff::9', 1],
  ['2001:db8:1:2::1', '2001:db8:1:3::1', 2],
  ['192.0.2.1', '::ffff:192.0.2.1', 1],
  ['192.0.2.1', '192.0.2.2', 2],
])('lets %s and %s work %i at once', async (one, other, atOnce) => {
  const tries = new RateLimiter(() => 0);
  let running = 0;
  let most = 0;
  const work = async () => {
    most = Math.max(most, ++running);
    await new Promise(setImmediate);
    running -= 1;
  };
  await Promise.all([tries.enqueue(one, work), tries.enqueue(other, work)]);
  expect(most).toBe(atOnce);
});

it.each([
  ['a minute later', 60_000],
  ['when the clock, which was ahead, is right again', -3_600_000],
])('lets somebody try again %s', async (_case, later) => {
  let time = 0;
  const tries = new RateLimiter(() => time);
  for (let count = 0; count < 20; count += 1) await tries.check('address', 'anna', () => false);
  await expect(tries.check('address', 'anna', () => true)).rejects.toThrow('Слишком много попыток');
  time += later;
  expect(await tries.check('address', 'anna', () => true)).toBe(true);
});
