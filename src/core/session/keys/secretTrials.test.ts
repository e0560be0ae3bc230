/*
 * Checks which verdict follows from who has written and who has handed the secret over. `judge`
 * encrypts one text per author, serves these as the proofs, and puts `SECRET` on trial once per
 * giver. Each row gets its own trials, so givers add up within a row and never across rows.
 */
import { expect, it } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { ServerAccess } from '../../server/serverAccess';
import { makeRoom } from '../testing/testRecords';
import { createSecretTrials, type Verdict } from './secretTrials';

const SECRET = 'the secret on trial';
const OTHER = 'another secret';

/** With which secret each author has written. */
type Written = Record<string, string>;

async function judge(written: Written, giverIds: string[]): Promise<Verdict | undefined> {
  const proofs = await Promise.all(
    Object.entries(written).map(async ([authorId, secret]) => {
      return { authorId, text: await encryptString(await deriveGroupRoomKey(secret), 'привет') };
    }),
  );
  const { judge } = createSecretTrials({ apiFetch: async () => ({ proofs }) } as unknown as ServerAccess);
  let verdict: Verdict | undefined;
  const room = { ...makeRoom('group'), createdBy: 'owner' };
  // In order, on the same trials: earlier givers are remembered, and only the last verdict is
  // returned. With vera and then boris, two backers outweigh eve's one text that doesn't open.
  for (const secretFrom of giverIds) verdict = await judge({ ...room, secretFrom }, SECRET);
  return verdict;
}

// One backer against one opponent is a tie, hence doubtful; if that opponent is the owner, it is
// wrong.
it.each<[string, Verdict, Written, string[]]>([
  ['nobody has written', 'open', {}, ['eve']],
  ['only its giver has written', 'open', { eve: SECRET }, ['eve']],
  ['it opens what somebody else wrote', 'right', { boris: SECRET }, ['eve']],
  ['somebody else wrote with another one', 'doubtful', { boris: OTHER }, ['eve']],
  ['the owner wrote with another one', 'wrong', { owner: OTHER }, ['eve']],
  ['the giver writes with it, and two others do not', 'wrong', { eve: SECRET, boris: OTHER, me: OTHER }, ['eve']],
  ['the giver wrote with another one before', 'wrong', { eve: OTHER }, ['eve']],
  ['one of many writes what does not open', 'right', { boris: SECRET, eve: OTHER }, ['vera']],
  ['the owner writes with it, and many do not', 'right', { eve: OTHER, eva: OTHER, owner: SECRET }, ['vera']],
  ['one writes what does not open, and two have handed it over', 'right', { eve: OTHER }, ['vera', 'boris']],
])('while %s, a secret is %s', async (_, verdict, written, giverIds) => {
  expect(await judge(written, giverIds)).toBe(verdict);
});
