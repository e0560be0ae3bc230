/*
 * Checks who may manage a room, when its members are loaded, and how a kick is reported. The
 * rights and the wording of a kick come from plain functions; loading, leaving and kicking run in
 * a conversation over a stubbed session, whose member listener is called by hand.
 */
import { expect, test, vi } from 'vitest';
import type { Room, RoomMember } from '../../../protocol/records';
import { Failure } from '../../core/failure';
import type { Session } from '../../core/session/session';
import { me, openConversation } from '../testing/testConversation';
import { describeKick, roomRights } from './roomActions';

// The last column joins the granted rights in the order roomRights returns them. A group is
// managed by its creator and by developers, while a direct chat can be deleted by someone who did
// not create it.
test.each([
  ['dm', 'anna', false, 'canDeleteRoom'],
  ['text', 'anna', false, 'isGroup'],
  ['text', 'me', false, 'isGroup canManageGroup canDeleteRoom'],
  ['text', 'anna', true, 'isGroup canManageGroup canDeleteRoom'],
  // A notebook that nobody can lose by a wrong tap.
  ['saved', 'me', true, ''],
] as const)('in a "%s" room of %s (developer: %s) one may: %s', (type, createdBy, isDev, expected) => {
  const rights = roomRights({ type, createdBy } as Room, { id: 'me', isDev });
  expect(
    Object.entries(rights)
      .filter(([, isGiven]) => isGiven)
      .map(([name]) => name)
      .join(' '),
  ).toBe(expected);
});

test('members are loaded anew when they change, but not for somebody who is leaving', async () => {
  let change = (_: string) => {};
  const anna = { id: 'anna' } as RoomMember;
  const roomMembers = vi.fn<Session['roomMembers']>(async () => [anna]);
  const leaveRoom = vi.fn<Session['leaveRoom']>(async () => undefined);
  leaveRoom.mockRejectedValueOnce(new Failure('Нет связи'));
  const { conversation, settle } = openConversation(
    {
      roomMembers,
      leaveRoom,
      onMembersChange: (listener) => {
        change = listener;
        return () => undefined;
      },
    },
    { user: me },
  );
  const { roomActions } = conversation;
  roomActions.open();
  change('elsewhere');
  change('room');
  await settle();
  // One load from open() and one from the change in this room; the change elsewhere adds none.
  expect(roomMembers).toHaveBeenCalledTimes(2);
  expect(roomActions.store.getState()).toEqual({ phase: 'ready', members: [anna] });

  await expect(roomActions.leaveGroupRoom()).rejects.toThrow('Нет связи');
  // After a failed leave the list must still follow changes, hence the third load. After a
  // successful one the count stays at 3.
  change('room');
  expect(roomMembers).toHaveBeenCalledTimes(3);
  await roomActions.leaveGroupRoom();
  change('room');
  expect(roomMembers).toHaveBeenCalledTimes(3);
});

test('a kick is a success only once the key has changed', async () => {
  const kickMember = vi.fn<Session['kickMember']>(async () => ({ keyRotated: true }));
  // The first kick removes the member without a new key, the second changes the key as well.
  kickMember.mockResolvedValueOnce({ keyRotated: false });
  const { conversation } = openConversation({ kickMember, roomMembers: async () => [] }, { user: me });
  // The text passed here is used only when the key has changed.
  const kick = async () => describeKick(await conversation.roomActions.kickRoomMember('boris'), 'Участник исключён');
  expect([await kick(), await kick()]).toEqual([
    { text: 'Участник удалён, но ключ беседы ещё не сменён. Повторим при подключении.', tone: 'error' },
    { text: 'Участник исключён', tone: 'success' },
  ]);
});
