/*
 * Checks in what order tries get their turn, through `enqueue`, and when repeated failures shut
 * somebody out, through `check`. Each asker has a person, a device and a socket that tells whether
 * they are still there. The time comes from a function that stands still unless a test moves it,
 * so failures don't grow old by themselves.
 */
import { expect, it, vi } from 'vitest';
import { RateLimiter } from './rateLimiter';

/** Somebody who waits for the answer. */
const from = (person: string, device = person) => ({ person, device, socket: { destroyed: false } });

it('lets a flood from one address hold up and lock out nobody else', async () => {
  const tries = new RateLimiter(() => 0, 2);
  let running = 0;
  let finish = () => {};
  const slowHash = new Promise<void>((resolve) => {
    finish = resolve;
  });
  // The names all differ, so what these tries share is the address. Those beyond the limit reject,
  // which `allSettled` takes in.
  const flood = Promise.allSettled(
    Array.from({ length: 120 }, (_, index) =>
      tries.check(from('flooder'), `name${index}`, async () => {
        running += 1;
        await slowHash;
        return false;
      }),
    ),
  );
  // Gets its turn while the flood's first hash is still held up, and for a name that the flood
  // tries too.
  expect(await tries.check(from('honest'), 'name0', () => true)).toBe(true);
  expect(running).toBe(1);
  finish();
  await flood;
  // Of the 120 tries 40 did their work, and the other 80 ended without it.
  expect(running).toBe(40);
  expect(await tries.check(from('honest'), 'name0', () => true)).toBe(true);
});

it('lets newcomers go before addresses that come again and again', async () => {
  const tries = new RateLimiter(() => 0);
  const turns: string[] = [];
  const ask = (who: string): Promise<void> =>
    tries.enqueue(from(who), async () => {
      turns.push(who);
      // By now each of the others has had a turn, and waits for the next.
      if (turns.length === 60) void ask('newcomer');
    });
  const askAgainAndAgain = async (_: unknown, index: number) => {
    for (let count = 0; count < 3; count += 1) await ask(`${index}`);
  };
  await Promise.all(Array.from({ length: 50 }, askAgainAndAgain));
  // Asked for during the 60th of the others' 150 turns, at index 59, so an index below 65 is at
  // most five turns later.
  expect(turns.indexOf('newcomer')).toBeLessThan(65);
});

it("lets a person's devices take turns, and others wait for no more than one of them", async () => {
  const tries = new RateLimiter(() => 0);
  const turns: string[] = [];
  const ask = (person: string, device: string) => tries.enqueue(from(person, device), async () => turns.push(device));
  const stolen = [1, 2, 3].map(() => ask('anna', 'stolen'));
  await Promise.all([...stolen, ask('anna', 'own'), ask('boris', 'other')]);
  // People alternate first: anna, boris, anna. In anna's second turn `own` goes before `stolen`,
  // which has had one already. Then only `stolen` is left.
  expect(turns).toEqual(['stolen', 'other', 'own', 'stolen', 'stolen']);
});

it('lets a person fail twice as often as one device, however many there are', async () => {
  const tries = new RateLimiter(() => 0);
  const fail = (device: string) => tries.check(from('anna', device), 'anna', () => false);
  for (const device of ['stolen', 'own']) {
    for (let count = 0; count < 20; count += 1) expect(await fail(device)).toBe(false);
    await expect(fail(device)).rejects.toThrow('Слишком много попыток');
  }
  // Twice 20 failures make 40 for anna, so a device without a failure of its own is refused too.
  await expect(fail('third')).rejects.toThrow('Слишком много попыток');
});

it.each([
  ['their own address', 'address'],
  ['others', 'another address'],
])('does no work for somebody who has left while %s came first', async (_case, other) => {
  const tries = new RateLimiter(() => 0);
  const [first, second] = [from(other), from('address')];
  const work = vi.fn(async () => {
    await new Promise(setImmediate);
    // The second asker leaves while the first one's work runs, before their own turn.
    second.socket.destroyed = true;
  });
  const waiting = Promise.allSettled([first, second, from('address')].map((asker) => tries.enqueue(asker, work)));
  expect((await waiting).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(work).toHaveBeenCalledTimes(2);
});

it.each([
  ['a minute later', 60_000],
  ['when the clock, which was ahead, is right again', -3_600_000],
])('lets somebody try again %s', async (_case, later) => {
  let time = 0;
  const tries = new RateLimiter(() => time);
  for (let count = 0; count < 20; count += 1) await tries.check(from('address'), 'anna', () => false);
  // Even a try that would succeed is refused after 20 failures.
  await expect(tries.check(from('address'), 'anna', () => true)).rejects.toThrow('Слишком много попыток');
  // In the second case the failures now lie an hour in the future, and must not lock anybody out
  // until the clock gets there again.
  time += later;
  expect(await tries.check(from('address'), 'anna', () => true)).toBe(true);
});
