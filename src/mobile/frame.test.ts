import { expect, it, onTestFinished, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { OwnUser, Room, User } from '../../protocol/records';
import { outsideOfCall, type VoiceEngineState } from '../calls/session/callState';
import { Failure } from '../core/failure';
import type { Session } from '../core/session/session';
import { noticeStore } from '../widgets/notices/notices';
import { standInSession } from '../widgets/testing/standInSession';
import { createFrame } from './frame';

const room = (id: string) => ({ id }) as Room;

function openFrame(state: Parameters<typeof standInSession>[0], operations: Partial<Session> = {}) {
  // This promise never settles, so a room can only become listed when the test itself changes the
  // session's store.
  const refresh = vi.fn(() => new Promise<void>(() => undefined));
  const toast = vi.fn();
  // The notice store is shared by the module, so the subscription must end with its test. The
  // optional access covers the moment when no notice is shown.
  onTestFinished(noticeStore.subscribe((notice) => toast(notice?.text)));
  const session = standInSession({ user: { id: 'me' } as OwnUser, ...state }, { refresh, ...operations });
  const store = createStore<VoiceEngineState>(() => outsideOfCall);
  // Joining the current room changes nothing. Joining another first publishes the end of the old
  // call, then the new room, all before the function returns. The frame's order of joining first
  // and showing the call afterwards is tested against exactly this sequence.
  const calls = {
    store,
    join: vi.fn(async (roomId: string) => {
      if (store.getState().roomId === roomId) return;
      if (store.getState().roomId) store.setState(outsideOfCall);
      store.setState({ roomId });
    }),
  };
  // Loading resolves to the same object but asynchronously, which is why tests that open a call
  // poll for the result.
  const frame = createFrame(session, { store, load: async () => calls });
  frame.follow();
  const { getState } = frame.navigation;
  return { frame, calls, refresh, toast, session, getState, openRoomId: () => getState().openRoomId };
}

it('a notification opens its chat as soon as the list holds it, and the chat closes when it is deleted', () => {
  const { frame, refresh, toast, session, openRoomId } = openFrame({ roomsPhase: 'ready', rooms: [room('a')] });
  frame.openRoomById('a');
  expect(refresh).not.toHaveBeenCalled();
  // Room "b" is not listed yet: the frame asks for a refresh, and "a" stays open until the list
  // holds "b".
  frame.openRoomById('b');
  expect(refresh).toHaveBeenCalledOnce();
  expect(openRoomId()).toBe('a');

  session.store.setState({ rooms: [room('b'), room('a')] });
  expect(openRoomId()).toBe('b');
  expect(toast).not.toHaveBeenCalled();
  // Removing the open room closes it, and the notice appears because its details were not being
  // shown.
  session.store.setState({ rooms: [room('a')] });
  expect(openRoomId()).toBeNull();
  expect(toast).toHaveBeenCalledWith('Этот чат больше недоступен');
});

it('a listed chat opens without asking the server, a new one unless the person went elsewhere meanwhile', async () => {
  const created = { id: 'new', type: 'dm' } as Room;
  const openDM = vi.fn(async () => created);
  const rooms = [{ id: 'chat', type: 'dm', dmPeer: { id: 'anna' } } as Room, created];
  const { frame, openRoomId } = openFrame({ rooms }, { openDM });
  frame.openDirectChat('anna');
  expect(openRoomId()).toBe('chat');
  expect(openDM).not.toHaveBeenCalled();

  // No listed room names boris as its peer, so this goes through openDM.
  frame.openDirectChat('boris');
  await expect.poll(openRoomId).toBe('new');
  frame.go({ kind: 'closeRoom' });
  frame.openDirectChat('boris');
  // The step is taken while openDM is still pending. Its late answer must then not open the chat.
  frame.go({ kind: 'openTab', tab: 'friends' });
  await openDM.mock.results.at(-1)?.value;
  expect(openRoomId()).toBeNull();
});

it('a failure shows its own sentence, a raw error ours, and cancelling none', async () => {
  const openDM = vi.fn<Session['openDM']>();
  const { frame, toast, openRoomId } = openFrame({}, { openDM });
  const abort = Object.assign(new Failure('Отменено'), { name: 'AbortError' });
  // Each rejection is queued and used up by the next call. The exact list expected below proves
  // that the abort, which comes first, left no notice.
  for (const error of [abort, new Failure('Чат удалён'), new TypeError('fetch failed')]) {
    openDM.mockRejectedValueOnce(error);
    frame.openDirectChat('anna');
  }
  await expect.poll(() => toast.mock.calls).toEqual([['Чат удалён'], ['Ошибка открытия чата']]);
  expect(openRoomId()).toBeNull();
});

it('a voice channel opens its lobby, or the call that runs there; other calls are joined only on request', async () => {
  const rooms = [
    { id: 'channel', type: 'voice' },
    { id: 'chat', type: 'text' },
  ] as Room[];
  const { frame, calls, session, getState } = openFrame({ rooms });
  frame.openRoomById('channel');
  expect(getState()).toMatchObject({ lobbyRoomId: 'channel', openRoomId: null, callShown: false });
  expect(calls.join).not.toHaveBeenCalled();

  frame.openCall('channel');
  await expect.poll(getState).toMatchObject({ lobbyRoomId: null, callShown: true });
  frame.openRoomById('chat');
  expect(getState()).toMatchObject({ openRoomId: 'chat', callShown: false });
  // The call already runs in this channel, so its screen appears instead of the lobby, and the
  // chat beneath stays open.
  frame.openRoomById('channel');
  await expect.poll(getState).toMatchObject({ openRoomId: 'chat', callShown: true });

  // The old call's end hides the call screen for a moment; it must be visible again once the new
  // call has been joined.
  frame.openCall('chat');
  await expect.poll(() => calls.store.getState().roomId).toBe('chat');
  expect(getState().callShown, 'from one call into another').toBe(true);

  calls.store.setState({ roomId: null });
  expect(getState().callShown).toBe(false);
  // The wish to join has to survive the wait: once "late" is listed, its chat opens and its call
  // is joined.
  frame.openRoomById('late', true);
  session.store.setState({ rooms: [...rooms, { id: 'late', type: 'dm' } as Room] });
  await expect.poll(getState).toMatchObject({ openRoomId: 'late', callShown: true });
  expect(calls.join).toHaveBeenLastCalledWith('late');
});

it('somebody is where they were when the rest of a profile comes late, but not after a step', async () => {
  const anna = { id: 'anna', displayName: 'Анна' } as User;
  const { frame, getState } = openFrame({}, { fetchUser: async () => anna });
  frame.openUserProfile({ ...anna, displayName: '' });
  // Taken before the full profile arrives. Filling in the card must not count as a move, whereas
  // changing the tab must.
  const isSameVisit = frame.markVisit();
  await expect.poll(() => getState().profileUser).toEqual(anna);
  expect(isSameVisit()).toBe(true);
  frame.go({ kind: 'openTab', tab: 'friends' });
  expect(isSameVisit()).toBe(false);
});
