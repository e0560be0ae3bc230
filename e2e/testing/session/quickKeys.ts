import type { OwnUser } from '../../../protocol/records';

type Derivations = typeof import('../../../protocol/crypto/derive');

/**
 * Stretching a password for real takes most of a second each time, and has tests of its own. For tests of other things:
 *
 *   vi.mock('../../protocol/crypto/derive', async (load) =>
 *     (await import('../testing/session/quickKeys')).quicken(await load()));
 */
export function quicken(derive: Derivations): Derivations {
  const deriveMasterKeyV4 = (password: string, kdfSalt: string) => derive.deriveGroupRoomKey(`${password} ${kdfSalt}`);
  return {
    ...derive,
    deriveMasterKeyV4,
    deriveMasterKeyForVersion: (password: string, { kdfVersion, kdfSalt = '' }: Partial<OwnUser>) =>
      kdfVersion === 4 ? deriveMasterKeyV4(password, kdfSalt) : derive.deriveMasterKey(password),
  };
}
