import { expect, it } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { encryptString } from '../../../../protocol/crypto/texts';
import type { ServerAccess } from '../../server/serverAccess';
import { makeMessage, makeRoom } from '../testing/testRecords';
import { createSecretTrials, type Verdict } from './secretTrials';

const SECRET = 'the secret on trial';
const OTHER = 'another secret';
const HANDED_OVER = 100;

/** Who wrote, and with which secret, oldest first. */
type Written = [author: string, secret: string, fields?: object][];

async function judge(written: Written, giverIds: string[]): Promise<Verdict | undefined> {
  const messages = await Promise.all(
    written.map(async ([senderId, secret, fields], index) => {
      const text = await encryptString(await deriveGroupRoomKey(secret), 'привет');
      return makeMessage(`m${index}`, { senderId, text, createdAt: index, keyEpoch: 2, ...fields });
    }),
  );
  const { judge } = createSecretTrials({ apiFetch: async () => ({ messages }) } as unknown as ServerAccess, () => 'me');
  let verdict: Verdict | undefined;
  for (const secretFrom of giverIds) {
    verdict = await judge({ ...makeRoom('group'), keyEpoch: 2, secretFrom, secretAt: HANDED_OVER }, SECRET);
  }
  return verdict;
}

it.each<[string, Verdict, Written, string[]]>([
  ['nobody has written', 'open', [], ['eve']],
  ['only its giver has written', 'open', [['eve', SECRET]], ['eve']],
  ['it opens what somebody else wrote', 'right', [['boris', SECRET]], ['eve']],
  ['it opens what this person wrote before', 'right', [['me', SECRET]], ['eve']],
  ['it opens only what this person wrote since', 'open', [['me', SECRET, { createdAt: HANDED_OVER }]], ['eve']],
  ['somebody else wrote with another one', 'wrong', [['boris', OTHER]], ['eve']],
  [
    'the giver writes with it, and more than one other person does not',
    'wrong',
    [
      ['eve', SECRET],
      ['boris', OTHER],
      ['me', OTHER],
    ],
    ['eve'],
  ],
  [
    'the giver wrote with another one before',
    'wrong',
    [
      ['eve', OTHER],
      ['eve', SECRET],
    ],
    ['eve'],
  ],
  [
    'one of many writes what does not open',
    'right',
    [
      ['boris', SECRET],
      ['eve', OTHER],
      ['eve', OTHER],
      ['eve', OTHER],
    ],
    ['vera'],
  ],
  ['one writes what does not open, and two have handed it over', 'right', [['eve', OTHER]], ['vera', 'boris']],
  ['what does not open is of another epoch', 'open', [['boris', OTHER, { keyEpoch: 1 }]], ['eve']],
  ['texts were never sealed', 'open', [['boris', '', { text: 'привет' }]], ['eve']],
])('while %s, a secret is %s', async (_, verdict, written, giverIds) => {
  expect(await judge(written, giverIds)).toBe(verdict);
});
