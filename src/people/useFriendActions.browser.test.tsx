import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { Friendship } from '../../protocol/records';
import { ServerRefusal, Unreachable } from '../core/failure';
import type { Session } from '../core/session/session';
import { clearNotice, noticeStore } from '../widgets/notices/notices';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { type FriendWording, useFriendActions } from './useFriendActions';

async function openActions() {
  clearNotice();
  const friendRequest = vi.fn<Session['friendRequest']>(async () => 'Запрос отправлен');
  const friendRespond = vi.fn<Session['friendRespond']>(async () => undefined);
  const incoming = [{ friendshipId: 'from anna', user: { id: 'anna' } } as Friendship];
  const session = standInSession({ incoming }, { friendRequest, friendRespond });
  const showStatus = vi.fn();
  const wording = {
    requestFailed: { refused: 'Отказ', unreachable: 'Нет ответа' },
    showStatus,
  } as Partial<FriendWording> as FriendWording;
  const { result } = await renderHook(() => useFriendActions(wording), {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });
  return { actions: result.current, friendRequest, friendRespond, showStatus };
}

it('adding somebody who has already asked accepts that request instead of sending another', async () => {
  const { actions, friendRequest, friendRespond } = await openActions();
  await actions.addFriend('anna');
  await actions.addFriend('boris');
  expect(friendRespond.mock.calls).toEqual([['from anna', 'accept']]);
  expect(friendRequest.mock.calls).toEqual([[{ targetUserId: 'boris' }]]);
});

it("a request's result goes to the layout's status line, failures included", async () => {
  const { actions, friendRequest, showStatus } = await openActions();
  friendRequest.mockRejectedValueOnce(new ServerRefusal('Ошибка сервера (500)', 500, false));
  friendRequest.mockRejectedValueOnce(new Unreachable('Нет связи'));
  const send = () => actions.sendFriendRequest({ targetUsername: 'boris' });
  expect([await send(), await send(), await send()]).toEqual([false, false, true]);
  expect(showStatus.mock.calls).toEqual([
    ['Отказ', 'error'],
    ['Нет ответа', 'error'],
    ['Запрос отправлен', 'success'],
  ]);
  expect(noticeStore.getState()).toBeNull();
});
