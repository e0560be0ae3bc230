/*
 * Checks in a real browser that invitations and removals can overlap without disturbing each
 * other. `show` renders the tab with room actions whose promises stay pending until the test calls
 * `answer` with a user's id. That lets each test start a second request before the first has
 * finished, and then settle them in a chosen order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createStore } from 'zustand/vanilla';
import type { RoomMember, User } from '../../../../protocol/records';
import type { RoomActions, RoomMembersState } from '../../../chat/actions/roomActions';
import { anna, boris, makeRoom } from '../../../core/session/testing/testRecords';
import { clearNotice, noticeStore } from '../../../widgets/notices/notices';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { standInSession } from '../../../widgets/testing/standInSession';
import { type Frame, FrameProvider } from '../../frame';
import { MembersTab } from './MembersTab';

/**
 * Built from Boris with an id, username and name of her own, which are what the requests, notices
 * and buttons are told apart by.
 */
const vera = { ...boris, id: 'vera', username: 'vera', displayName: 'Вера' };
const details = {
  room: makeRoom('Поход'),
  rights: { isGroup: true, canManageGroup: true, canDeleteRoom: true },
  counts: {},
};
const button = (name: string | RegExp) => page.getByRole('button', { name });
const sheet = (name: string) => page.getByRole('dialog', { name });
/**
 * Polls, because the notice appears only after the answered promise has run its continuations.
 */
const expectNotice = (text: string) => expect.poll(() => noticeStore.getState()?.text).toBe(text);

// The notice store outlives a test, so a text left in it could satisfy the next test's
// `expectNotice` too early.
afterEach(clearNotice);

/** Anna's group. The test answers each request in its own time. */
async function show({ members = [], friends = [] }: { members?: User[]; friends?: User[] }) {
  // Maps a user's id to the function that settles the request made for that user.
  const answers = new Map<string, () => void>();
  // The answer is fixed when the request starts, but delivered only on demand. A second request
  // for the same id would replace the first one's resolver, which could then no longer be settled.
  const held = <Answer,>(id: string, answer: Answer) =>
    new Promise<Answer>((resolve) => answers.set(id, () => resolve(answer)));
  const roomActions = {
    store: createStore<RoomMembersState>(() => ({ phase: 'ready', members: members as RoomMember[] })),
    inviteFriendToRoom: vi.fn(({ id }: User) => held(id, undefined)),
    kickRoomMember: vi.fn((id: string) => held(id, { keyRotated: true })),
  } as Partial<RoomActions> as RoomActions;
  const session = standInSession({
    user: anna,
    friends: friends.map((user) => ({ friendshipId: user.id, user, status: 'accepted' })),
  });
  await render(
    <SessionProvider session={session}>
      <FrameProvider frame={{} as Frame}>
        <MembersTab details={details} roomActions={roomActions} />
      </FrameProvider>
    </SessionProvider>,
  );
  // An id without a request is passed over silently, so a mistyped one shows up only in a later
  // expectation.
  return { roomActions, answer: (id: string) => answers.get(id)?.() };
}

test('a second friend is invited beside the first, and the sheet stays until the last one is in', async () => {
  const { roomActions, answer } = await show({ friends: [boris, vera] });
  await button('Пригласить друга в беседу').click();
  await button(/Борис/).click();
  // Boris's row is busy and marked `aria-disabled`, for which a normal click would wait. The
  // forced click gets through to the row, and the count of two below proves that it sent nothing:
  // one call is for Boris, one for Vera.
  await button(/Борис/).click({ force: true });
  await button(/Вера/).click();
  expect(roomActions.inviteFriendToRoom).toHaveBeenCalledTimes(2);

  answer('boris');
  await expectNotice('Друг @boris добавлен в беседу');
  // Vera's row with its busy mark shows both that the sheet outlived Boris's answer and that her
  // request is still running.
  await expect.element(button(/Вера/)).toHaveTextContent('…');
  answer('vera');
  await expect.element(sheet('Пригласить друга')).not.toBeInTheDocument();
});

test('a second member is removed beside the first, whose removal leaves the second question open', async () => {
  const { roomActions, answer } = await show({ members: [boris, vera] });
  await button('Исключить Борис').click();
  // The name matches as a part, so the buttons in the member rows are found as well. The
  // confirming button is the last one, as the sheet is rendered after the list.
  await button('Исключить').last().click();
  // Closing the sheet takes away the question, not the request: Boris's removal is still waiting
  // for its answer.
  await sheet('Исключить участника').getByRole('button', { name: 'Закрыть' }).last().click();
  await button('Исключить Вера').click();

  answer('boris');
  await expectNotice('Участник исключён');
  // The button can only be found if Boris's answer left Vera's question open.
  await sheet('Исключить участника').getByRole('button', { name: 'Исключить' }).click();
  expect(roomActions.kickRoomMember).toHaveBeenLastCalledWith('vera');
  answer('vera');
  await expect.element(sheet('Исключить участника')).not.toBeInTheDocument();
});
