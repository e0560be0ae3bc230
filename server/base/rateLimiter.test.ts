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
