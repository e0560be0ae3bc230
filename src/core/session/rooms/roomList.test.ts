/*
 * Runs a whole session against a server whose answers are held back and a clock that moves by
 * hand, and checks what the list of rooms shows. A test answers held requests in the order it
 * chooses, sends events in between, lets the work settle and compares names, badges and previews.
 * The session has already asked for its first list when a test begins, so that request has index 0
 * and each refresh adds the next. `place`, `session` and `lists` are made anew for every test.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Message, Room, WireMessage, WireRoom } from '../../../../protocol/records';
import { createSession } from '../assembly/createSession';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeMessage, makeRoom } from '../testing/testRecords';

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
/** The lists that the session has asked for. */
let lists: ReturnType<typeof place.hold>;

/**
 * `list` is the index of the request, not of the answer, so a test can answer a later request
 * before an earlier one.
 */
const answer = (list: number, ...rooms: Room[]) => lists.answer(list, { rooms });
const toWire = (id: string) => makeMessage(id) as unknown as WireMessage;
const rooms = () => session.store.getState().rooms;
/**
 * The badge is added only when it isn't zero: "group:2" has two unread messages, "group" has none.
 */
const shows = () => rooms().map(({ id, unreadCount }) => (unreadCount ? `${id}:${unreadCount}` : id));
/**
 * An empty text stands for a message that can't be read yet, `undefined` for a room without a last
 * message.
 */
const previews = () => rooms().map(({ lastMessage }) => lastMessage?.text);

/** Asks for the first list. */
beforeEach(async () => {
  place = await createQuietPlace(anna);
  // The hold must be in place before the session starts, or the first request would get past it.
  lists = place.hold('/api/rooms');
  session = createSession(place.environment, compact);
  await session.start();
});
afterEach(() => session.dispose());

/** Something that the device does only when the test lets it. */
function createGate() {
  // The promise runs its callback at once, so `open` is already the real resolver when it is
  // returned.
  let open = () => {};
  const opened = new Promise<void>((resolve) => (open = resolve));
  return { open, opened };
}

it('shows names and badges before any key is there, then the previews', async () => {
  // The session from `beforeEach` has started with the ordinary vault. It makes way for one that
  // meets the closed gate from its start, whose request therefore has index 1.
  session.dispose();
  const { vault } = place.environment;
  const { loadMasterKeyFromVault } = vault;
  const gate = createGate();
  vault.loadMasterKeyFromVault = () => gate.opened.then(loadMasterKeyFromVault);
  session = createSession(place.environment, compact);
  // Not awaited, so that the test can go on while the vault is held shut.
  void session.start();
  const group = makeRoom('group', { unreadCount: 2, lastMessage: makeMessage('m1') });
  await answer(1, group);
  expect([shows(), previews()]).toEqual([['group:2'], ['']]);
  gate.open();
  await place.settle();
  expect(previews()).toEqual(['Текст m1']);

  // The next list doesn't take the preview away again.
  const seen: unknown[] = [];
  // Collects the previews at every change of the store, so a preview that vanishes only for a
  // moment would show up in the set as well.
  session.store.subscribe(() => seen.push(...previews()));
  session.refresh();
  await answer(2, group);
  expect(new Set(seen)).toEqual(new Set(['Текст m1']));
});

it('shows late previews too', async () => {
  const { vault } = place.environment;
  const { loadRoomCodes } = vault;
  const gate = createGate();
  vault.loadRoomCodes = (key) => gate.opened.then(() => loadRoomCodes(key));
  const early = makeRoom('early', { type: 'dm', lastMessage: makeMessage('m1', { roomId: 'early' }) });
  await answer(0, early, makeRoom('late', { lastMessage: makeMessage('m2', { roomId: 'late' }) }));
  // Longer than the 50 ms for which the list gathers previews, so the one that is ready appears
  // without waiting for the other.
  place.clock.pass(100);
  expect(previews()).toEqual(['Текст m1', '']);
  gate.open();
  await place.settle();
  expect(previews()).toEqual(['Текст m1', 'Текст m2']);
});

it('is loaded a few times in a row and then once a second, whatever others do in their rooms', async () => {
  const before = lists.count();
  const reloads = async () => {
    for (let count = 0; count < 20; count += 1) {
      place.receive('room:key-rotated', { roomId: `group ${count}` });
      await place.settle();
    }
    // Counts from the start of the test, not of the round. The first 20 events bring 5 requests,
    // 20 more at 999 ms bring none, and of the 20 at 1000 ms one gets through: 6.
    return lists.count() - before;
  };
  expect(await reloads()).toBe(5);
  place.clock.pass(999);
  expect(await reloads()).toBe(5);
  place.clock.pass(1);
  expect(await reloads()).toBe(6);
});

it('keeps the list when the answer has none, and drops the answer to an older request', async () => {
  session.refresh();
  session.refresh();
  // Request 1 is answered first, so the later answer to request 0 is dropped. Request 2 gets no
  // rooms at all, which counts as a failure, but a list that is ready stays ready.
  await answer(1, makeRoom('new'));
  await answer(0, makeRoom('old'));
  await lists.answer(2, {});
  expect([shows(), session.store.getState().roomsPhase]).toEqual([['new'], 'ready']);
});

it('says that there is no list when the first one could not be had', async () => {
  await lists.answer(0, {});
  expect(session.store.getState().roomsPhase).toBe('failed');
});

it('lets rooms stay that were added since the request, and those go that were left', async () => {
  await answer(0, makeRoom('left'), makeRoom('group'));
  session.refresh();
  place.receive('room:added', makeRoom('added') as unknown as WireRoom);
  place.receive('room:deleted', { roomId: 'left' });
  await place.settle();
  // This answer was asked for before both events, so they are repeated on it: "added" is put in
  // and "left" taken out.
  await answer(1, makeRoom('left'), makeRoom('group'));
  expect(shows()).toEqual(['added', 'group']);

  // Asked for after the removal, the list is right: somebody has invited us again.
  session.refresh();
  await answer(2, makeRoom('left'));
  expect(shows()).toEqual(['left']);
});

it('counts a message once, whether or not the list knows of it', async () => {
  const write = (id: string) => place.receive('message:new', toWire(id));
  await answer(0, makeRoom('group', { unreadCount: 1, lastMessage: makeMessage('m1') }));
  session.refresh();
  write('m2');
  write('m3');
  await place.settle();
  // The list has counted m2 among its 2 unread messages. Only m3 is newer than its record, and 2 +
  // 1 makes 3.
  await answer(1, makeRoom('group', { unreadCount: 2, lastMessage: makeMessage('m2') }));
  expect(shows()).toEqual(['group:3']);

  // Now the list is ahead of the events.
  session.refresh();
  await answer(2, makeRoom('group', { unreadCount: 5, lastMessage: makeMessage('m5') }));
  // m4 and m5 arrive after a list that already reaches m5, so the badge stays at 5 until m6 makes
  // it 6.
  write('m4');
  write('m5');
  await place.settle();
  expect(shows()).toEqual(['group:5']);
  write('m6');
  await place.settle();
  expect(shows()).toEqual(['group:6']);
});

it('counts a message once that came after a deletion', async () => {
  await answer(0, makeRoom('group', { lastMessage: makeMessage('m2') }));
  session.refresh();
  // The deletion names the older m1 as the last message. Repeating it must not make m3 look new
  // again, since the list has m3 in its count of 1.
  place.receive('message:deleted', { messageId: 'm2', roomId: 'group', newLastMessage: toWire('m1') });
  place.receive('message:new', toWire('m3'));
  await place.settle();
  await answer(1, makeRoom('group', { unreadCount: 1, lastMessage: makeMessage('m3') }));
  expect(shows()).toEqual(['group:1']);
});

it('does not count a member out twice', async () => {
  await answer(0, makeRoom('group', { memberCount: 3 }));
  session.refresh();
  place.receive('room:member-left', { roomId: 'group', userId: 'boris', memberCount: 2 });
  await place.settle();
  // Both the event and the list say 2. Taking one more away for the event would give 1.
  await answer(1, makeRoom('group', { memberCount: 2 }));
  expect(rooms()[0]?.memberCount).toBe(2);
});

it('completes a long message that the list came without, and keeps it until it is edited', async () => {
  const listed = (fields: Partial<Message> = {}) =>
    makeRoom('group', { lastMessage: makeMessage('m1', { text: 'Длинное сообщение', lacksText: true, ...fields }) });
  const path = '/api/rooms/group/messages/m1';
  // An ill-meaning server says even of the whole message that there is more.
  place.answers.set(path, () => ({ message: { ...toWire('m1'), lacksText: true } }));
  await answer(0, listed());
  expect(previews()).toEqual(['Длинное сообщение']);
  // The calls run one after the other. The second finds the whole text in place and sends nothing,
  // which the count of 1 below confirms.
  await Promise.all([session.completePreview('group'), session.completePreview('group')]);
  expect(previews()).toEqual(['Текст m1']);

  session.refresh();
  await answer(1, listed());
  await session.completePreview('group');
  expect([previews(), place.countRequests(path)]).toEqual([['Текст m1'], 1]);

  session.refresh();
  // Another `editedAt` means another text, so the completed preview no longer fits and the short
  // one from the list takes its place.
  await answer(2, listed({ editedAt: 5 }));
  expect(previews()).toEqual(['Длинное сообщение']);
});
