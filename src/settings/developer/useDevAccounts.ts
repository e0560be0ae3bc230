import { useCallback, useState } from 'react';
import type { User } from '../../../protocol/records';
import type { Phase } from '../../core/session/sessionState';
import { findPeople } from '../../people/findPeople';
import { useSession } from '../../widgets/session/SessionProvider';
import { administrationOf } from './administration';

export type DevAccounts = ReturnType<typeof useDevAccounts>;

/**
 * All accounts of the server, and a filter over them. The caller decides when to load.
 * Both operations throw on failure and leave the list as it was.
 */
export function useDevAccounts() {
  const administration = administrationOf(useSession());
  const [accounts, setAccounts] = useState<User[]>([]);
  const [phase, setPhase] = useState<Phase>('loading');
  const [filter, setFilter] = useState('');

  const loadDevAccounts = useCallback(async () => {
    setPhase('loading');
    try {
      setAccounts(await administration.getDevUsers());
      setPhase('ready');
    } catch (error) {
      setPhase('failed');
      throw error;
    }
  }, [administration]);

  const deleteUserAccount = async (accountId: string) => {
    await administration.deleteDevUser(accountId);
    setAccounts((before) => before.filter(({ id }) => id !== accountId));
  };

  const entries = accounts.map((user) => ({ user }));
  const matches = findPeople(entries, filter).map(({ user }) => user);
  return { accounts, matches, phase, filter, setFilter, loadDevAccounts, deleteUserAccount };
}
