import { expect, it, onTestFinished, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { OwnUser, Room, User } from '../../protocol/records';
import { outsideOfCall, type VoiceEngineState } from '../calls/session/callState';
import type { Session } from '../core/session/session';
import { clearNotice, noticeStore } from '../widgets/notices/notices';
import { standInSession } from '../widgets/testing/standInSession';
import { createFrame } from './frame';

const room = (id: string) => ({ id, type: 'text' }) as Room;

/**
 * Starts each test with the rooms 'a' and 'b', no open call and a frame that already follows the
 * stores.
 */
function openFrame(operations: Partial<Session> = {}) {
  const state = { user: { id: 'me' } as OwnUser, rooms: [room('a'), room('b')] };
  // `refresh` returns a promise that never settles, so no reloaded list can interfere with the
  // rooms a test sets. The overrides are spread last and can replace it.
  const session = standInSession(state, { refresh: () => new Promise(() => undefined), ...operations });
  const call = createStore<VoiceEngineState>(() => outsideOfCall);
  // Joining does no more than put the room id in the store. That happens before the promise is
  // returned, which is why the tests can check the result straight after `joinCall`.
  const frame = createFrame(session, { store: call, join: async (roomId) => call.setState({ roomId }) });
  // `follow()` runs right here and subscribes the frame; what it returns is run when the test
  // ends, so no subscription is left behind.
  onTestFinished(frame.follow());
  return { frame, session, call, getState: frame.navigation.getState };
}

it('a room that leaves the list closes with its pane and its drawer', () => {
  const { frame, session, getState } = openFrame();
  frame.openRoomById('a');
  frame.go({ kind: 'openDrawer' });
  // First a different room goes, which must not disturb the open one. Only the empty list further
  // down takes 'a' away.
  session.store.setState({ rooms: [room('a')] });
  expect(getState()).toMatchObject({ openRoomId: 'a', drawerOpen: true });
  session.store.setState({ rooms: [] });
  expect(getState()).toMatchObject({ openRoomId: null, paneOpen: false, drawerOpen: false });
});

it.each([
  { when: 'somebody else has deleted', question: null, notice: 'Этот чат больше недоступен' },
  { when: 'the person has just left', question: 'a', notice: undefined },
])('who loses the open chat, which $when, is told', ({ question, notice }) => {
  // The notice store is shared by the tests, so a text left from an earlier case would spoil the
  // check for undefined.
  clearNotice();
  const { frame, session } = openFrame();
  frame.openRoomById('a');
  // An open question about room 'a' stands for a person who is leaving it. Losing the room is then
  // expected and needs no notice. It has to be asked before the room goes from the list.
  if (question) frame.confirm({ roomId: question, title: '', description: '', confirmLabel: '', onConfirm: vi.fn() });
  session.store.setState({ rooms: [room('b')] });
  expect(noticeStore.getState()?.text).toBe(notice);
});

it('a question about a room goes with that room', () => {
  const { frame, session } = openFrame();
  frame.confirm({ roomId: 'a', title: 'Покинуть?', description: '', confirmLabel: 'Да', onConfirm: vi.fn() });
  // Room 'b' goes first, to show that the question is tied to its own room and not to any change
  // of the list.
  session.store.setState({ rooms: [room('a')] });
  expect(frame.confirmation.getState()).not.toBeNull();
  session.store.setState({ rooms: [] });
  expect(frame.confirmation.getState()).toBeNull();
});

it('the call view moves to the next call and closes with it', () => {
  const { frame, call, getState } = openFrame();
  frame.joinCall('a');
  // Joins 'b' without ending the call in 'a', so the expanded view has to follow the new room id.
  frame.joinCall('b');
  expect(getState()).toMatchObject({ openRoomId: 'b', expandedCallRoomId: 'b' });
  // Ending the call closes its view but leaves the room's chat open.
  call.setState({ roomId: null });
  expect(getState()).toMatchObject({ openRoomId: 'b', expandedCallRoomId: null });
});

it.each([
  { shown: 'a', notice: undefined },
  { shown: 'b', notice: 'Нет микрофона' },
])('a join that fails in "a" while "$shown" is shown', ({ shown, notice }) => {
  clearNotice();
  const { frame, call, getState } = openFrame();
  frame.joinCall('a');
  // Moves to another room while the join is still under way, so that the failure arrives when its
  // own room is no longer shown.
  if (shown !== 'a') frame.openRoomById(shown);
  // The end of the call, the failed room and the error arrive in one update, so the frame sees
  // them together.
  call.setState({ roomId: null, failedRoomId: 'a', micError: 'Нет микрофона' });
  // The failure must not move the person in either case. A notice is expected only when they are
  // looking at another room.
  expect([getState().openRoomId, noticeStore.getState()?.text]).toEqual([shown, notice]);
});

it('a notification shows the friends for a request, else the chat, also from under its call or once it is listed', () => {
  const { frame, session, getState } = openFrame();
  frame.joinCall('a');
  frame.openNotification('a', { type: 'message' });
  expect(getState()).toMatchObject({ openRoomId: 'a', expandedCallRoomId: null });
  // A friend request comes without a room id, so its type alone decides where the notification
  // leads.
  frame.openNotification('', { type: 'friend' });
  expect(getState()).toMatchObject({ section: 'friends', openRoomId: null, paneOpen: false });

  frame.openNotification('new', { type: 'message' });
  // The room isn't in the list yet, so nothing opens. The frame has to remember the wish until the
  // list below contains 'new'.
  expect(getState().openRoomId).toBeNull();
  session.store.setState({ rooms: [room('new')] });
  expect(getState()).toMatchObject({ section: 'chats', openRoomId: 'new', paneOpen: true });
});

it('a direct chat that the server returns late does not take the user out of the room opened meanwhile', async () => {
  const { frame, getState } = openFrame({ openDM: async () => room('a') });
  // Not awaited yet: the person opens 'b' while the answer is on its way, and the late room 'a'
  // must not replace it.
  const opening = frame.openDirectChat('anna');
  frame.openRoomById('b');
  await opening;
  expect(getState().openRoomId).toBe('b');
});

it('somebody is where they were when the rest of a profile comes late, but not after a step', async () => {
  const anna = { id: 'anna', displayName: 'Анна' } as User;
  const { frame, getState } = openFrame({ fetchUser: async () => anna });
  // Opened with an empty name, so that the fetched record can be told from the one given at first.
  frame.openUserProfile({ ...anna, displayName: '' });
  // Taken while the rest of the profile is still being fetched, so the arrival of that data falls
  // within the marked visit.
  const isSameVisit = frame.markVisit();
  await expect.poll(() => getState().profileUser).toEqual(anna);
  expect(isSameVisit()).toBe(true);
  // Going to another section is a step by the person and ends the visit, unlike the data that came
  // in before.
  frame.go({ kind: 'showSection', section: 'friends' });
  expect(isSameVisit()).toBe(false);
});
