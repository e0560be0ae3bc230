import { setImmediate } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { OwnUser, Room, RoomMember } from '../../protocol/records';
import { Unreachable } from '../core/failure';
import type { Session } from '../core/session/session';
import { noticeStore } from '../widgets/notices/notices';
import { standInSession } from '../widgets/testing/standInSession';
import type { ConfirmRequest } from './frame';
import { createRoomConfirmations } from './roomConfirmations';

/**
 * The member list fails by default, so the first wording stays. A case that needs members passes
 * its own roomMembers, which replaces this one.
 */
function askToLeave(room: Partial<Room>, operations: Partial<Session> = {}) {
  const roomMembers = () => Promise.reject(new Unreachable());
  const session = standInSession({ user: { id: 'me' } as OwnUser }, { roomMembers, ...operations });
  const question = createStore<ConfirmRequest | null>(() => null);
  createRoomConfirmations(session, question).confirmLeaveGroup({ id: 'a', displayName: 'Поход', ...room } as Room);
  return question;
}

// The count matters only to the owner: a lone member who didn't create the group gets the text
// about a new invitation.
it.each([
  [{ createdBy: 'me', memberCount: 1 }, 'будут удалены'],
  [{ createdBy: 'me', memberCount: 3 }, 'права владельца'],
  [{ createdBy: 'me', memberCount: 0 }, 'права владельца'], // the server named no count
  [{ createdBy: 'anna', memberCount: 1 }, 'повторное приглашение'],
])('leaving %o warns of "%s"', (room, warning) => {
  expect(askToLeave(room).getState()?.description).toContain(warning);
});

// A count of 2 first gives the text about handing over the ownership. The list then shows whether
// the second member is a bot, which changes the warning, or a person, which doesn't.
it.each([
  ['a bot', true, false, expect.stringContaining('будут удалены')],
  ['a person', false, false, expect.stringContaining('права владельца')],
  ['a bot, and cancels before the members are known', true, true, undefined],
])('the owner leaves a group with %s', async (_, isBot, cancels, warning) => {
  const roomMembers = async () => [{ isBot: false }, { isBot }] as RoomMember[];
  const question = askToLeave({ createdBy: 'me', memberCount: 2 }, { roomMembers });
  // Empties the store while the members are still awaited. The late answer must not bring the
  // question back.
  if (cancels) question.setState(null, true);
  // Lets the pending promise callbacks run before the result is read.
  await setImmediate();
  expect(question.getState()?.description).toEqual(warning);
});

it.each([
  [async () => {}, { text: 'Вы вышли из группы «Поход»', tone: 'info' }],
  [() => Promise.reject(new Unreachable()), { text: 'Ошибка соединения при выходе из группы', tone: 'error' }],
])('the outcome is reported (%#)', async (leaveRoom, notice) => {
  // The room names no creator, so the owner's path isn't taken. Awaiting onConfirm is enough for
  // the notice to be in its store.
  await askToLeave({}, { leaveRoom }).getState()?.onConfirm();
  expect(noticeStore.getState()).toEqual(notice);
});
