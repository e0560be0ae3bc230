import { expect, it, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { Friendship, OwnUser, User } from '../../protocol/records';
import { Failure } from '../core/failure';
import type { Session } from '../core/session/session';
import { makeRoom } from '../core/session/testing/testRecords';
import { noticeStore } from '../widgets/notices/notices';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { useCreateRoomForm } from './useCreateRoomForm';

const room = makeRoom('Поход');
const anna = { id: 'anna' } as User;
const boris = { id: 'boris' } as User;

async function fillForm(createRoom: Session['createRoom'], opensBeforeInvitations = false) {
  const friends = [anna, boris].map((user) => ({ user }) as Friendship);
  const session = standInSession({ friends, user: { id: 'me' } as OwnUser }, { createRoom });
  const onCreated = vi.fn();
  const onInvited = vi.fn();
  const markVisit = () => () => true;
  // `markVisit` reports the same visit throughout, so these tests don't cover a person who has
  // gone elsewhere meanwhile.
  const options = { trimsName: true, opensBeforeInvitations, failure: 'Не удалось', markVisit, onCreated, onInvited };
  const { result, act } = await renderHook(() => useCreateRoomForm(options), {
    wrapper: ({ children }) => <SessionProvider session={session}>{children}</SessionProvider>,
  });
  await act(() => {
    result.current.setName(' Поход ');
    // The third id has no entry in `friends`, so it must not count as invited: two friends are
    // chosen, `boris` is refused, and `invitedCount` is 2 - 1 = 1.
    for (const id of ['anna', 'boris', 'no longer a friend']) result.current.toggleFriend(id);
  });
  return { session, result, act, onCreated, onInvited };
}

it.each([true, false])('a double click creates one room (opens before the invitations: %s)', async (opensEarly) => {
  let answerInvitations = () => {};
  // Lists the room at once, then stays pending until `answerInvitations` is called. In that gap
  // the two modes differ.
  const createRoom = vi.fn<Session['createRoom']>(async (_name, _type, _friendIds, onListed) => {
    onListed?.(room);
    await new Promise<void>((resolve) => {
      answerInvitations = resolve;
    });
    return { room, notInvited: [boris] };
  });
  const { result, act, onCreated, onInvited } = await fillForm(createRoom, opensEarly);
  await act(() => {
    void result.current.createGroupRoom();
    void result.current.createGroupRoom();
  });
  expect(createRoom.mock.calls.map(([name]) => name)).toEqual(['Поход']);
  expect(onCreated).toHaveBeenCalledTimes(opensEarly ? 1 : 0);
  // When the room opens early, the action has already ended although the invitations are still
  // pending. Otherwise it lasts until they are answered.
  await expect.poll(() => result.current.busy).toBe(!opensEarly);

  answerInvitations();
  await expect.poll(() => result.current).toMatchObject({ name: '', friendIds: [], busy: false });
  expect(onCreated).toHaveBeenCalledOnce();
  await expect.poll(() => onInvited.mock.calls).toEqual([[{ room, invitedCount: 1, notInvited: [boris] }]]);
});

it('names neither room nor friends to the next person on the device', async () => {
  const { session, result, act, onInvited } = await fillForm(async () => {
    // Signs out while the request is running. The creator's id was read before it, so the
    // comparison afterwards fails and `onInvited` is skipped.
    session.store.setState({ user: null });
    return { room, notInvited: [boris] };
  });
  await act(() => result.current.createGroupRoom());
  expect(onInvited).not.toHaveBeenCalled();
});

it('a refusal shows its reason and keeps what was entered', async () => {
  const { result, act, onCreated } = await fillForm(() => Promise.reject(new Failure('Слишком длинное название')));
  await act(() => result.current.createGroupRoom());
  expect(noticeStore.getState()).toEqual({ text: 'Слишком длинное название', tone: 'error' });
  // The spaces are still there because trimming applies to the name that is sent, not to the
  // field.
  expect(result.current).toMatchObject({ name: ' Поход ', friendIds: expect.arrayContaining(['anna', 'boris']) });
  expect(onCreated).not.toHaveBeenCalled();
});
