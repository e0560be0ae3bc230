/*
 * Runs the account hook over a stubbed server and checks that failures reach the caller and cost
 * the list nothing. Requests are told apart by method alone: DELETE goes to one mock, the rest to
 * the other. Each mock has its outcomes queued, so the order of the calls matters.
 */
import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { OwnUser } from '../../../protocol/records';
import { normalizeUser } from '../../../protocol/user';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { useDevAccounts } from './useDevAccounts';

const anna = normalizeUser({ id: '1', username: 'anna', displayName: 'Анна' });
const boris = normalizeUser({ id: '2', username: 'boris', displayName: 'Борис' });

test('a failed refresh or deletion reaches the caller and leaves the list as it was', async () => {
  // The first load brings two accounts and each later one fails, so the second has something to
  // lose.
  const list = vi
    .fn()
    .mockResolvedValueOnce({ users: [anna, boris] })
    .mockRejectedValue(new Error('load'));
  const remove = vi.fn().mockRejectedValueOnce(new Error('delete')).mockResolvedValue({});
  const environment = standInEnvironment({
    apiFetch: (_path, _body, method) => (method === 'DELETE' ? remove() : list()),
  });
  const session = standInSession({ user: anna as OwnUser }, { environment });
  const { result, act } = await renderHook(useDevAccounts, {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });

  await act(() => result.current.loadDevAccounts());
  await act(() => expect(result.current.loadDevAccounts()).rejects.toThrow('load'));
  await act(() => expect(result.current.deleteUserAccount(boris.id)).rejects.toThrow('delete'));
  // The phase comes from the failed load; a failed deletion doesn't touch it.
  expect(result.current).toMatchObject({ phase: 'failed', accounts: [anna, boris] });

  // Spaces and capitals don't hinder the search. Matches are derived from the accounts, so the
  // deletion below empties them too.
  await act(() => result.current.setFilter(' БОР '));
  expect(result.current.matches).toEqual([boris]);
  await act(() => result.current.deleteUserAccount(boris.id));
  expect(result.current).toMatchObject({ accounts: [anna], matches: [] });
});
