import { beforeEach, expect, it } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Message, Room, WireMessage, WireRoom } from '../../../../protocol/records';
import { applyEvent } from '../events/applyEvent';
import { createJournal } from '../events/journal';
import type { SessionEvent } from '../events/sessionEvent';
import { compact } from '../layoutPolicy';
import type { SessionCore } from '../sessionContext';
import { createManualClock } from '../testing/manualClock';
import { away, makeMessage, makeRoom, makeState } from '../testing/testRecords';
import { createRoomList } from './roomList';

/** A list whose server and keys answer when the test says so. */
function openList() {
  const store = createStore(() => makeState({ rooms: [], roomsPhase: 'loading' }));
  const answers: ((answer: object) => void)[] = [];
  const openedKeys: (() => void)[] = [];
  const clock = createManualClock();
  const journal = createJournal();
  const core = {
    environment: {
      clock,
      server: { apiFetch: () => new Promise((resolve) => answers.push(resolve)) },
    },
    store,
    journal,
    keyring: {
      noteRoom: () => undefined,
      decryptMessage: (wire: WireMessage) =>
        new Promise((resolve) => openedKeys.push(() => resolve({ ...wire, text: 'readable' }))),
    },
    getPolicy: () => compact,
    apply: async (event: SessionEvent) => {
      store.setState(applyEvent(store.getState(), event, compact, away).state);
      journal.note({ event, moment: away });
    },
  } as unknown as SessionCore;
  const list = createRoomList(core, { onLoaded: () => undefined });

  return {
    list,
    happens: (event: SessionEvent) => core.apply(event),
    /** Answers the request with this number, the first being 0. */
    async answer(request: number, ...rooms: Room[]) {
      answers[request]?.({ rooms: rooms as WireRoom[] });
      await settle();
    },
    async answerWithout(request: number) {
      answers[request]?.({});
      await settle();
    },
    async openKeys(count = openedKeys.length) {
      for (const open of openedKeys.splice(0, count)) open();
      await settle();
    },
    clock,
    shows: () =>
      store
        .getState()
        .rooms.map(({ id, unreadCount }) => (unreadCount ? `${id}:${unreadCount}` : id))
        .join(),
    preview: (index = 0) => store.getState().rooms[index]?.lastMessage?.text,
    members: () => store.getState().rooms[0]?.memberCount,
    phase: () => store.getState().roomsPhase,
  };
}

const settle = () => new Promise((resolve) => setImmediate(resolve));
const newMessage = (message: Message): SessionEvent => ({ kind: 'message:new', message, counted: false });

let anna: ReturnType<typeof openList>;
beforeEach(() => {
  anna = openList();
});

it('shows names and badges before any key is there, then the previews', async () => {
  void anna.list.reloadRooms();
  await anna.answer(0, makeRoom('group', { unreadCount: 2, lastMessage: makeMessage('m1', { text: 'sealed' }) }));
  expect([anna.shows(), anna.preview()]).toEqual(['group:2', '']);
  await anna.openKeys();
  expect(anna.preview()).toBe('readable');

  // The next list doesn't take the preview away again.
  void anna.list.reloadRooms();
  await anna.answer(1, makeRoom('group', { lastMessage: makeMessage('m1', { text: 'sealed' }) }));
  expect(anna.preview()).toBe('readable');
});

it('shows late previews too', async () => {
  void anna.list.reloadRooms();
  const [early, late] = ['early', 'late'].map((id) =>
    makeRoom(id, { lastMessage: makeMessage(id, { roomId: id, text: 'sealed' }) }),
  );
  await anna.answer(0, early as Room, late as Room);
  await anna.openKeys(1);
  anna.clock.pass(100);
  await anna.openKeys();
  expect([anna.preview(0), anna.preview(1)]).toEqual(['readable', 'readable']);
});

it('keeps the list when the answer has none, and drops the answer to an older request', async () => {
  for (const _ of 'abc') void anna.list.reloadRooms();
  await anna.answer(1, makeRoom('new'));
  await anna.answer(0, makeRoom('old'));
  await anna.answerWithout(2);
  expect([anna.shows(), anna.phase()]).toEqual(['new', 'ready']);
});

it('says that there is no list when the first one could not be had', async () => {
  void anna.list.reloadRooms();
  await anna.answerWithout(0);
  expect(anna.phase()).toBe('failed');
});

it('lets rooms stay that were added since the request, and those go that were left', async () => {
  void anna.list.reloadRooms();
  await anna.answer(0, makeRoom('left'), makeRoom('group'));
  void anna.list.reloadRooms();
  void anna.happens({ kind: 'room:added', room: makeRoom('added') });
  void anna.happens({ kind: 'room:deleted', roomId: 'left' });
  await anna.answer(1, makeRoom('left'), makeRoom('group'));
  expect(anna.shows()).toBe('added,group');

  // Asked for after the removal, the list is right: somebody has invited us again.
  void anna.list.reloadRooms();
  await anna.answer(2, makeRoom('left'));
  expect(anna.shows()).toBe('left');
});

it('counts a message once, whether or not the list knows of it', async () => {
  const [known, unknown] = [makeMessage('m2'), makeMessage('m3')];
  void anna.list.reloadRooms();
  await anna.answer(0, makeRoom('group', { unreadCount: 1, lastMessage: makeMessage('m1') }));
  void anna.list.reloadRooms();
  void anna.happens(newMessage(known));
  void anna.happens(newMessage(unknown));
  await anna.answer(1, makeRoom('group', { unreadCount: 2, lastMessage: known }));
  expect(anna.shows()).toBe('group:3');
  expect([known, unknown].map(anna.list.isCounted)).toEqual([true, false]);
});

it('does not count a member out twice', async () => {
  void anna.list.reloadRooms();
  await anna.answer(0, makeRoom('group', { memberCount: 3 }));
  void anna.list.reloadRooms();
  void anna.happens({ kind: 'room:member-left', roomId: 'group', userId: 'boris', memberCount: 2 });
  await anna.answer(1, makeRoom('group', { memberCount: 2 }));
  expect(anna.members()).toBe(2);
});
