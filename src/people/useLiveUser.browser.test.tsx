import { expect, it } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { Friendship, User } from '../../protocol/records';
import type { EventChannel } from '../core/session/environment';
import type { SessionAbility } from '../core/session/session';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { useLiveUser } from './useLiveUser';

const boris = { id: 'boris', username: 'boris', displayName: 'Борис', avatarUrl: '', online: true } as User;
const befriend = (user: User) => ({ friends: [{ user } as Friendship] });

it('an open profile follows a friend who changes their name and leaves', async () => {
  let receive = (_update: Partial<User>) => {};
  // `on` puts the hook's listener into `receive`, so the test can deliver a payload itself.
  const channel = { on: (_event: string, listener: typeof receive) => (receive = listener), off: () => undefined };
  const registerAbility = ({ onChannel }: SessionAbility) => {
    onChannel?.(channel as unknown as EventChannel, boris as never);
    return () => undefined;
  };
  const session = standInSession(befriend(boris), { registerAbility });
  const { result, act } = await renderHook(() => useLiveUser(boris), {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });

  await act(() => receive({ id: 'boris', displayName: 'Боря', online: true }));
  expect(result.current).toMatchObject({ displayName: 'Боря', online: true });
  // No event is sent here. The update kept from the earlier one still says `online: true`, so the
  // last check passes only if the friend in the store wins over it.
  await act(() => session.store.setState(befriend({ ...boris, displayName: 'Боря', online: false })));
  expect(result.current).toMatchObject({ displayName: 'Боря', online: false });
});
