/*
 * Plays whole histories through `live` and expects each to end without a problem. The seeded ones
 * come from `inventHistory`, while two fixed scripts stage key changes in a single group. The last
 * test plays nothing: it checks `shorten` against a made-up condition for failure.
 */
import { expect, test } from 'vitest';
import { describeHistory, type History, inventHistory, type Name, type Step } from './history';
import { live } from './life';
import { shorten } from './shorten';

/** More of them: npm run simulate -- --seeds 1000 */
const SEEDS = Array.from({ length: 12 }, (_, index) => index + 1);

// Each of them waits for the others too.
test.concurrent.each(SEEDS)(
  'nobody loses a message or a key in the life of seed %i',
  { timeout: 300_000 },
  async (seed) => {
    const { lived, problem } = await live(inventHistory(seed));
    expect(problem, `npm run simulate -- --seed ${seed}\n${describeHistory(lived)}`).toBeNull();
  },
);

/**
 * Without `whom`, a deed is aimed at the person who does it. Each entry becomes a moment with a
 * single step.
 */
type Script = [who: Name, deed: Step['deed'], whom?: Name][];

const groupOfThree: Script = [
  ['anna', 'register'],
  ['boris', 'register'],
  ['vera', 'register'],
  ['anna', 'createGroup'],
  ['anna', 'invite', 'boris'],
  ['anna', 'invite', 'vera'],
];

test.each<[string, Script]>([
  [
    'removals, an absence and a new password',
    [
      ...groupOfThree,
      ['anna', 'invite', 'gleb'],
      ['vera', 'write'],
      ['boris', 'closePage'],
      ['anna', 'kick', 'vera'],
      ['anna', 'write'],
      ['anna', 'kick', 'gleb'],
      ['boris', 'openPage'],
      ['boris', 'write'],
      ['boris', 'changePassword'],
    ],
  ],
  [
    'an absence that none of the old devices survives',
    [...groupOfThree, ['anna', 'write'], ['boris', 'closePage'], ['anna', 'kick', 'vera'], ['anna', 'write']],
  ],
])('the keys of a group survive %s', async (_case, script) => {
  // Chance seldom changes one group's key twice.
  const history = script.map(([who, deed, whom = who], number): Step[] => [
    { who, deed, whom, number, device: 'phone', place: 'Поход' },
  ]);
  // Comparing `lived` as well makes the test fail when a step of the script is missing from it,
  // even if no problem came up.
  expect(await live(history)).toEqual({ lived: history, problem: null });
});

test('a failing history shrinks to what it needs to fail', async () => {
  const history = inventHistory(1);
  const needed = [history[3]?.[0], history[40]?.[0]];
  // Steps are matched by identity, so `shorten` has to hand on the same objects. If a needed step
  // didn't exist, this would always be false and nothing would be taken out.
  const fails = async (shorter: History) => needed.every((step) => step && shorter.flat().includes(step));
  expect((await shorten(history, fails)).flat()).toEqual(needed);
});
