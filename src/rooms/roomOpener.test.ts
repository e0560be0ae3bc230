import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { Room } from '../../protocol/records';
import { Unreachable } from '../core/failure';
import type { SessionState } from '../core/session/sessionState';
import { createManualClock } from '../core/session/testing/manualClock';
import { anna, boris, makeRoom, openGroup } from '../core/session/testing/testRecords';
import { clearNotice, noticeStore } from '../widgets/notices/notices';
import { registerBackHandler } from '../widgets/overlays/backHandlers';
import { standInEnvironment, standInSession } from '../widgets/testing/standInSession';
import { createRoomOpener, type RoomOpener } from './roomOpener';

const group = makeRoom('group', { displayName: 'Поход' });
const notice = () => noticeStore.getState()?.text;
/**
 * A timeout fires after all pending promise callbacks, so everything an answer sets off has run by
 * then.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve));

// The notice store is shared by the tests, so a notice left over would show up in the next one.
beforeEach(clearNotice);

/** Somebody on the list of chats. The test answers what is asked of the server. */
function start(state: Partial<SessionState> = {}) {
  // These do nothing until a request replaces them, so a test may call all of them, whichever
  // request was made.
  const answer = { room: (_room: Room) => {}, lists: () => {}, noLists: (_reason: Error) => {} };
  const askForRoom = () => new Promise<Room>((resolve) => (answer.room = resolve));
  // Every call puts its own pair into `answer`, so an answer always goes to the latest refresh.
  const refresh = vi.fn(
    () => new Promise<void>((resolve, reject) => Object.assign(answer, { lists: resolve, noLists: reject })),
  );
  const clock = createManualClock();
  const session = standInSession(
    { user: anna, roomsPhase: 'ready', ...state },
    { refresh, openDM: askForRoom, openSavedMessages: askForRoom, environment: { ...standInEnvironment(), clock } },
  );
  // The opener reads the location through this object, so a test moves the person by assigning to
  // it.
  const person = { location: 'chats' };
  const failed = 'Не вышло';
  const opener = createRoomOpener(session, {
    getLocation: () => person.location,
    directChatFailed: failed,
    savedRoomFailed: failed,
  });
  // The watching starts here, before anything is asked for, and ends with the test.
  onTestFinished(opener.watchRooms());
  return { answer, clock, refresh, person, opener, store: session.store, show: vi.fn() };
}

type Scene = ReturnType<typeof start>;

// Each way of asking is run against each thing the person may do meanwhile, because all three must
// treat a late room alike.
describe.each<[string, (opener: RoomOpener, show: Scene['show']) => unknown]>([
  ['a tapped notification', (opener, show) => opener.openRoomById('group', show)],
  ['"Написать сообщение"', (opener, show) => opener.openDirectChat(boris.id, show)],
  ['"Избранное"', (opener, show) => opener.openSavedRoom(show)],
])('the room of %s comes late', (_, ask) => {
  it.each<[string, (scene: Scene) => unknown, { opens: boolean; says?: string }]>([
    ['waits for it', () => undefined, { opens: true }],
    [
      'goes elsewhere',
      ({ person }) => (person.location = 'friends'),
      { opens: false, says: 'Чат «Поход» уже в списке' },
    ],
    [
      'opens a sheet',
      () => onTestFinished(registerBackHandler(() => true)),
      { opens: false, says: 'Чат «Поход» уже в списке' },
    ],
    [
      'has found it by hand',
      ({ person, store }) => {
        // The room is already open, so there is neither a second navigation nor a notice.
        person.location = 'group';
        store.setState({ open: openGroup() });
      },
      { opens: false },
    ],
  ])('to somebody who %s', async (__, meanwhile, { opens, says }) => {
    const scene = start();
    const { answer, opener, store, show } = scene;
    void ask(opener, show);
    meanwhile(scene);
    // The list gets the room before the server's answer. The two requests for a chat look up the
    // answered id in the list and would otherwise report the room as gone; the notification opens
    // on this change itself.
    store.setState({ rooms: [group] });
    answer.room(group);
    answer.lists();
    await turn();
    expect(show.mock.calls).toEqual(opens ? [[group]] : []);
    expect(notice()).toBe(says);
  });
});

// Only somebody who is still at the place of the request is told that the room is gone.
it.each([
  { location: 'chats', says: 'Этот чат больше недоступен' },
  { location: 'friends', says: undefined },
])('a fresh list lacks the room that was asked for among the chats: "$says" in $location', async (now) => {
  const { answer, person, opener, store, show } = start();
  opener.openRoomById('group', show);
  person.location = now.location;
  expect(notice()).toBeUndefined();
  answer.lists();
  await turn();
  expect(notice()).toBe(now.says);
  // A later invitation is another matter.
  store.setState({ rooms: [group] });
  expect(show).not.toHaveBeenCalled();
});

// A failed refresh proves nothing about the room, so no notice appears. The next attempt comes
// once the clock has passed 1000 ms, and only its list settles the matter.
it('a room is given up only when there is a fresh list, however long that takes', async () => {
  const { answer, clock, refresh, opener, show } = start();
  opener.openRoomById('group', show);
  answer.noLists(new Unreachable());
  await turn();
  expect(notice()).toBeUndefined();
  clock.pass(1000);
  await turn();
  expect(refresh).toHaveBeenCalledTimes(2);
  answer.lists();
  await turn();
  expect(notice()).toBe('Этот чат больше недоступен');
});

// Without a user no list is asked for, but the request is kept. Signing in starts the one refresh,
// and signing out drops the request, so neither the late answer nor a list that holds the room has
// any effect afterwards.
it('a room that was asked for on the sign-in screen is looked for after it, and signing out forgets it', async () => {
  const { answer, refresh, opener, store, show } = start({ user: null });
  opener.openRoomById('group', show);
  expect(refresh).not.toHaveBeenCalled();
  store.setState({ user: anna });
  expect(refresh).toHaveBeenCalledOnce();

  store.setState({ user: null });
  answer.lists();
  await turn();
  store.setState({ user: anna });
  store.setState({ rooms: [group] });
  expect([show.mock.calls, notice()]).toEqual([[], undefined]);
});
