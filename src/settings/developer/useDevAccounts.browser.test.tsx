import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { User } from '../../../protocol/records';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInSession } from '../../widgets/testing/standInSession';
import { useDevAccounts } from './useDevAccounts';

const anna = { id: '1', username: 'anna', displayName: 'Анна' } as User;
const boris = { id: '2', username: 'boris', displayName: 'Борис' } as User;

test('a failed refresh or deletion reaches the caller and leaves the list as it was', async () => {
  const getDevUsers = vi.fn().mockResolvedValueOnce([anna, boris]).mockRejectedValue(new Error('load'));
  const deleteDevUser = vi.fn().mockRejectedValueOnce(new Error('delete')).mockResolvedValue(undefined);
  const session = standInSession({}, { getDevUsers, deleteDevUser });
  const { result, act } = await renderHook(useDevAccounts, {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });

  await act(() => result.current.loadDevAccounts());
  await act(() => expect(result.current.loadDevAccounts()).rejects.toThrow('load'));
  await act(() => expect(result.current.deleteUserAccount(boris.id)).rejects.toThrow('delete'));
  expect(result.current).toMatchObject({ phase: 'failed', accounts: [anna, boris] });

  await act(() => result.current.setFilter(' БОР '));
  expect(result.current.matches).toEqual([boris]);
  await act(() => result.current.deleteUserAccount(boris.id));
  expect(result.current).toMatchObject({ accounts: [anna], matches: [] });
});
