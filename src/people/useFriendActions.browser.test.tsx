import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { Friendship, OwnUser } from '../../protocol/records';
import { ServerRefusal, Unreachable } from '../core/failure';
import type { Session } from '../core/session/session';
import { clearNotice, noticeStore } from '../widgets/notices/notices';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { type FriendWording, useFriendActions } from './useFriendActions';
import { useFriendRequestForm } from './useFriendRequestForm';

/**
 * The field's text lives in real state, because the form empties it through an updater that looks
 * at the latest text.
 */
function useForm(wording: FriendWording) {
  const actions = useFriendActions(wording);
  const [username, setUsername] = useState('');
  return { actions, username, setUsername, ...useFriendRequestForm(actions, username, setUsername) };
}

async function openActions() {
  // Notices live outside the session, so one left by an earlier test would spoil the check for
  // null.
  clearNotice();
  const friendRequest = vi.fn<Session['friendRequest']>(async () => 'Запрос отправлен');
  const friendRespond = vi.fn<Session['friendRespond']>(async () => undefined);
  const incoming = [{ friendshipId: 'from anna', user: { id: 'anna' } } as Friendship];
  const session = standInSession({ incoming, user: { id: 'vera' } as OwnUser }, { friendRequest, friendRespond });
  const showStatus = vi.fn();
  const removed = vi.fn(() => 'Удалён');
  const wording = {
    removed,
    requestFailed: { refused: 'Отказ', unreachable: 'Нет ответа' },
    showStatus,
  } as Partial<FriendWording> as FriendWording;
  const { result: form, act } = await renderHook(() => useForm(wording), {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });
  // `actions` comes from the first render and still works later, since the operations read the
  // stores when called. The form's text and `canSubmit` must be read through `form.current`.
  return { actions: form.current.actions, form, act, session, friendRequest, friendRespond, showStatus, removed };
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
  // Sent one after another: each failure frees the name again, so the same target can be asked
  // three times.
  expect([await send(), await send(), await send()]).toEqual([false, false, true]);
  expect(showStatus.mock.calls).toEqual([
    ['Отказ', 'error'],
    ['Нет ответа', 'error'],
    ['Запрос отправлен', 'success'],
  ]);
  expect(noticeStore.getState()).toBeNull();
});

it('the next name goes out while the first request is on its way, and each answer empties only its own name', async () => {
  const { form, act, friendRequest } = await openActions();
  const answers: (() => void)[] = [];
  // Each request hangs until the test calls its entry in `answers`.
  friendRequest.mockImplementation(() => new Promise((resolve) => answers.push(() => resolve('Запрос отправлен'))));
  const send = async (username: string) => {
    await act(() => form.current.setUsername(username));
    // `void` keeps the promise from `act`, which would otherwise wait for an answer that the test
    // gives only later.
    await act(() => void form.current.submit());
  };

  await send('@boris');
  expect(form.current.canSubmit).toBe(false);
  await send(' Boris');
  await send('lev');
  expect(friendRequest.mock.calls).toEqual([[{ targetUsername: 'boris' }], [{ targetUsername: 'lev' }]]);
  // The field holds 'lev' by now, so the answer for 'boris' must leave it alone.
  await act(() => answers[0]?.());
  expect(form.current.username).toBe('lev');
  await act(() => answers[1]?.());
  expect(form.current.username).toBe('');
});

it('a late answer tells whoever has signed in since nothing about the friends of the last person', async () => {
  const { actions, session, friendRequest, friendRespond, showStatus, removed } = await openActions();
  const signOut = async () => {
    // The mock runs before `withinSignIn` reads the user's id. Without this wait, the id would be
    // 'other' both before and after the answer, and the change would go unnoticed.
    await Promise.resolve();
    session.store.setState({ user: { id: 'other' } as OwnUser });
  };
  friendRespond.mockImplementationOnce(signOut);
  expect(await actions.removeFriend({ friendshipId: 'of lev', user: { id: 'lev' } } as Friendship)).toBe(false);
  // Back to 'vera', so that the second operation also starts as her and ends as 'other'.
  session.store.setState({ user: { id: 'vera' } as OwnUser });
  friendRequest.mockImplementationOnce(() => signOut().then(() => 'Запрос отправлен'));
  expect(await actions.sendFriendRequest({ targetUserId: 'lev' })).toBe(false);
  expect([removed.mock.calls, showStatus.mock.calls]).toEqual([[], []]);
});
