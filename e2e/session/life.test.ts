/*
 * Plays everyday use of the messenger with several client sessions on one server: chats, groups,
 * files, polls, broken connections, calls and sign-outs. The server and the three people are made
 * once and shared by the tests, so a test usually opens a group of its own and has to leave the
 * people connected and with the compact layout. Where a test ends a session for good, it uses
 * another person or an extra device and closes that itself. Steps mostly act on one person's
 * session and then wait until another person's state shows the result.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { OwnUser } from '../../protocol/records';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { compact, wide } from '../../src/core/session/layoutPolicy';
import { ownProfileOf } from '../../src/profile/ownProfile';
import { befriend, type Person, register } from '../testing/session/person';

// Vitest lifts this call above the imports, so the helper is imported inside the factory. `load`
// gives the real module, and `quicken` returns what is used in its place.
vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

let server: TestServer;
let anna: Person;
let boris: Person;
let vera: Person;

beforeAll(async () => {
  server = await startTestServer();
  const arrive = (username: string, displayName: string) => register(server, username, { displayName });
  [anna, boris, vera] = await Promise.all([arrive('anna', 'Анна'), arrive('boris', 'Борис'), arrive('vera', 'Вера')]);
  // Anna is the link between the others: she befriends both, while Boris and Vera are not made
  // friends here. That is why she creates the groups and sends the invitations.
  await befriend(anna, boris);
  await befriend(anna, vera);
});

afterAll(async () => {
  // The optional calls matter when the setup failed halfway: what was never assigned is skipped,
  // and the rest is still closed.
  for (const person of [anna, boris, vera]) person?.close();
  await server?.close();
});

/** Anna's new group with Boris, open on both screens. */
async function openGroup(name: string): Promise<string> {
  const { room, notInvited } = await anna.session.createRoom(name, 'text', [boris.id]);
  expect(notInvited).toEqual([]);
  // The room has to reach his list before he can open it.
  await boris.findsRoom(name);
  await Promise.all([anna.opens(room.id), boris.opens(room.id)]);
  return room.id;
}

test('two friends write to each other', async () => {
  const { id } = await anna.session.openDM(boris.id);
  await anna.opens(id);
  await anna.session.sendText(id, 'Привет');
  await anna.sees('Привет');

  // Boris has not opened the chat yet, so the message counts as unread and notifies him. Opening
  // it below clears the count and gives Anna her read mark.
  await boris.until('the badge', ({ rooms }) => rooms.some(({ unreadCount }) => unreadCount === 1));
  expect(boris.device.notifications.at(-1)).toMatchObject({ title: 'Анна', body: 'Привет', roomId: id });

  await boris.opens(id);
  await boris.sees('Привет');
  await anna.until('the read mark', ({ open }) => open?.messages[0]?.isRead);
  expect(boris.state.rooms[0]?.unreadCount).toBe(0);
  // The text travels and is stored encrypted, so a search for the plain words on the server must
  // find nothing.
  expect(server.findTraces('Привет')).toEqual([]);
});

test('whoever joins a group later reads what was written before', async () => {
  const roomId = await openGroup('Поход');
  await anna.session.sendText(roomId, 'Берём палатку');
  await boris.session.sendText(roomId, 'И котелок');
  await anna.sees('Берём палатку', 'И котелок');

  const invited = anna.state.friends.find(({ user }) => user.id === vera.id)?.user;
  // The condition only satisfies the types. Without the invitation, the wait for the room in
  // Vera's list would fail anyway.
  if (invited) await anna.session.inviteToRoom(roomId, invited);
  const { memberCount, lastMessage } = await vera.findsRoom('Поход');
  // The preview already shows a text from before she joined, so she must have got a key that opens
  // it.
  expect([memberCount, lastMessage?.text]).toEqual([3, 'И котелок']);
  await vera.opens(roomId);
  await vera.sees('Берём палатку', 'И котелок');
  await vera.session.sendText(roomId, 'Я с вами');
  await Promise.all([anna, boris].map((person) => person.sees('Берём палатку', 'И котелок', 'Я с вами')));
});

test('a removed member reads nothing newer, the others everything', async () => {
  const roomId = await openGroup('Сюрприз');
  await boris.session.sendText(roomId, 'Что дарим?');
  await anna.sees('Что дарим?');
  const invited = anna.state.friends.find(({ user }) => user.id === vera.id)?.user;
  if (invited) await anna.session.inviteToRoom(roomId, invited);
  await vera.findsRoom('Сюрприз');
  await vera.opens(roomId);

  expect(await anna.session.kickMember(roomId, boris.id)).toEqual({ keyRotated: true });
  // Waits until the removal has reached Boris, on his open screen as well as in his list, before
  // anything newer is written.
  await boris.until('the end of the room', ({ open, rooms }) => !open && rooms.every(({ id }) => id !== roomId));
  await anna.session.sendText(roomId, 'Велосипед');
  await vera.sees('Что дарим?', 'Велосипед');
  // Hiding the room on his side would not be enough: a direct request for its messages has to fail
  // too.
  await expect(boris.session.loadMessages(roomId)).rejects.toThrow();
});

describe('a message', () => {
  let roomId: string;
  beforeAll(async () => {
    // The tests of this block share the room and run in order. The first one deletes everything it
    // wrote, so the next starts with an empty room.
    roomId = await openGroup('Дача');
  });

  test('is edited, answered, liked and deleted', async () => {
    await anna.session.sendText(roomId, 'В субботу?');
    await boris.sees('В субботу?');
    const { id } = boris.message('В субботу?');

    await anna.session.editMessage(roomId, id, 'В воскресенье?');
    await boris.sees('В воскресенье?');
    expect(boris.message('В воскресенье?').editedAt).toBeGreaterThan(0);
    // The message is Anna's, so Boris may not edit it, although he is a member and knows its id.
    await expect(boris.session.editMessage(roomId, id, 'Никогда')).rejects.toThrow();

    // Not awaited on purpose: the next line checks that the reaction shows at once, before the
    // server has confirmed it.
    const shown = boris.session.toggleReaction(id, '👍');
    expect(boris.message('В воскресенье?').reactions).toEqual([{ emoji: '👍', count: 1, userIds: [boris.id] }]);
    await shown;
    await anna.until('the reaction', ({ open }) => open?.messages[0]?.reactions[0]?.emoji === '👍');

    const replyTo = { id, senderName: 'Анна', text: 'В воскресенье?' };
    await boris.session.sendText(roomId, 'Да', { replyTo });
    await anna.sees('В воскресенье?', 'Да');
    expect(anna.message('Да').replyTo).toEqual(replyTo);

    expect(await boris.session.isMessageDeleted(roomId, id)).toBe(false);
    // Mind the order of arguments: `deleteMessage` takes the message first and the room second,
    // `editMessage` and `isMessageDeleted` the other way round.
    await anna.session.deleteMessage(id, roomId);
    await Promise.all([anna, boris].map((person) => person.sees('Да')));
    expect(await boris.session.isMessageDeleted(roomId, id)).toBe(true);
    await boris.session.deleteMessage(anna.message('Да').id, roomId);
    // Without arguments this expects no messages at all. The preview in the room list must become
    // empty as well.
    await anna.sees();
    await anna.until('an empty preview', ({ rooms }) => rooms.some((room) => room.id === roomId && !room.lastMessage));
  });

  test('is pinned, and a poll counts votes until it is closed', async () => {
    const option = (id: string, text: string) => ({ id, text, votes: [], votesCount: 0, votedByMe: false });
    const options = [option('a', 'Шашлык'), option('b', 'Плов')];
    await anna.session.sendText(roomId, '📊 Что готовим?', {
      type: 'poll',
      pollData: {
        id: 'p',
        question: 'Что готовим?',
        options,
        isAnonymous: false,
        isMultiple: false,
        totalVotes: 0,
        closed: false,
      },
    });
    await boris.sees('📊 Что готовим?');
    const { id: messageId } = boris.message('📊 Что готовим?');
    const pollOf = (person: Person) => person.message('📊 Что готовим?').pollData;

    // The poll lives inside a message, so a vote names the option by its id and also says which
    // message and room it belongs to. Option `b` is the second in the list, hence index 1 below.
    await boris.session.votePoll('p', 'b', { messageId, roomId });
    expect(pollOf(boris)?.options[1]).toMatchObject({ text: 'Плов', votesCount: 1, votedByMe: true });
    await anna.until('the vote', () => pollOf(anna)?.totalVotes === 1);
    // The vote reaches Anna, but `votedByMe` is worked out for each viewer: true for Boris, false
    // for her.
    expect(pollOf(anna)?.options[1]).toMatchObject({ text: 'Плов', votedByMe: false });
    await anna.session.closePoll('p', { messageId, roomId });
    await expect(boris.session.votePoll('p', 'a', { messageId, roomId })).rejects.toThrow('Опрос закрыт');

    await boris.session.pinMessage(roomId, messageId);
    await anna.until('the pin', ({ rooms }) => rooms.some(({ pinnedMessageId }) => pinnedMessageId === messageId));
  });

  test('that is too long is refused before it is sent', async () => {
    // As much as would cut the connection.
    const book = 'я'.repeat(5_000_000);
    await expect(anna.session.sendText(roomId, book)).rejects.toThrow('Сообщение слишком длинное');
    // Still being connected shows that the text was stopped on the client and did not cost the
    // line.
    expect(anna.state.connected).toBe(true);
  });

  test('with a file arrives as it was', async () => {
    // One call of `getRandomValues` gives at most 65,536 bytes, so 50,000 stays within the limit.
    // Random content makes a damaged or shifted byte show up in the comparison.
    const bytes = crypto.getRandomValues(new Uint8Array(50_000));
    await anna.session.sendMedia(roomId, {
      file: new Blob([bytes], { type: 'application/pdf' }),
      fileName: 'План.pdf',
      type: 'file',
      caption: 'План',
    });
    // `until` hands back what its condition found, here the message itself, so it can be passed on
    // to `openFile`.
    const message = await boris.until('the file', () => boris.state.open?.messages.find(({ text }) => text === 'План'));
    expect(message).toMatchObject({ fileName: 'План.pdf', fileMime: 'application/pdf', fileSize: 50_000 });
    const lease = await boris.session.openFile(message);
    expect(Buffer.from(await (lease.blob as Blob).arrayBuffer()).equals(bytes)).toBe(true);
    // The file is only lent: whoever opens it gives it back once the content has been read.
    lease.release();
  });
});

describe('without a connection', () => {
  test('nothing is missed, and everything is there afterwards', async () => {
    const roomId = await openGroup('Связь');
    await anna.session.sendText(roomId, 'раз');
    await boris.sees('раз');
    const { id } = boris.message('раз');

    boris.line.cut();
    await boris.until('the break', ({ connected }) => !connected);
    for (const text of ['два', 'три']) await anna.session.sendText(roomId, text);
    await anna.session.deleteMessage(id, roomId);
    // Sending without a connection does not fail. The text is kept and goes out after the return.
    await boris.session.sendText(roomId, 'Слышно?');

    boris.line.mend();
    // One list checks three things: the missed texts came, the message deleted meanwhile is gone,
    // and his own text stands last because it reached the server after the others.
    await boris.sees('два', 'три', 'Слышно?');
    await boris.until('no badge', ({ rooms }) => rooms.every((room) => room.id !== roomId || room.unreadCount === 0));
  });

  test.each([compact, wide])('what went into a dying line arrives by itself, once ($layout)', async (policy) => {
    const roomId = await openGroup(`Лифт ${policy.layout}`);
    boris.session.setPolicy(policy);
    const { delayMs } = boris.line;
    // Longer than it lives: nothing gets through any more, and nothing tells.
    boris.line.delayMs = 5000;
    // Not awaited, because no answer can come through this line in time. The count of unsent texts
    // shows that both are on their way.
    for (const text of ['раз', 'два']) void boris.session.sendText(roomId, text);
    await boris.until('the unanswered texts', ({ unsentCount }) => unsentCount === 2);
    boris.line.cut();
    await boris.until('the break', ({ connected }) => !connected);
    await boris.session.sendText(roomId, 'три');
    // The three texts must survive a restart of the client, not only a break. `boris` is shared
    // with the later tests, so it has to point to the new session.
    boris = await boris.reload();
    // Meanwhile the group gets another key.
    const invited = anna.state.friends.find(({ user }) => user.id === vera.id)?.user;
    // Inviting and removing Vera is only a way to change the group's key, so the waiting texts
    // leave under another key than the one in use when they were typed.
    if (invited) await anna.session.inviteToRoom(roomId, invited);
    await anna.session.kickMember(roomId, vera.id);
    boris.line.delayMs = delayMs;
    boris.line.mend();
    // The list is compared as a whole, so a text that had got through before the break and was
    // sent again would show up as a duplicate.
    await anna.sees('раз', 'два', 'три');
    await boris.until('an empty outbox', ({ connected, unsentCount }) => connected && unsentCount === 0);
    // The next tests share Boris and expect the compact layout.
    boris.session.setPolicy(compact);
  });

  test('more than a page was missed: the older messages follow without a gap', async () => {
    const roomId = await openGroup('Отпуск');
    const texts = Array.from({ length: 70 }, (_, index) => `${index}`);
    await anna.session.sendText(roomId, texts[0] ?? '');
    await boris.sees('0');
    boris.line.cut();
    await boris.until('the break', ({ connected }) => !connected);
    const { delayMs } = anna.line;
    // Without the delay, 69 texts sent in turn do not take long. The old value is put back because
    // Anna is shared.
    anna.line.delayMs = 0; // one after the other
    for (const text of texts.slice(1)) await anna.session.sendText(roomId, text);
    anna.line.delayMs = delayMs;
    boris.line.mend();
    // Of the texts 0 to 69 he first gets the newest fifty, 20 to 69. Text 0, which he had before,
    // must not stand next to 20, as that would hide the gap from 1 to 19.
    await boris.sees(...texts.slice(20));
    // One more page brings 0 to 19 and reaches the beginning, so `hasMore` becomes false.
    await boris.session.loadOlderMessages();
    await boris.sees(...texts);
    expect(boris.state.open).toMatchObject({ hasMore: false, loadingOlder: false });
  });

  test('what was changed on another device shows afterwards, however far back', async () => {
    const roomId = await openGroup('Архив');
    await anna.session.sendText(roomId, 'давно');
    await anna.sees('давно');
    // Adds 280 copies to the original, 281 messages in all, far more than one page.
    server.copyMessage(anna.message('давно').id, 280);
    const desktop = await boris.signInElsewhere();
    await desktop.opens(roomId);
    while (desktop.state.open?.hasMore) await desktop.session.loadOlderMessages();
    // With everything loaded, these are the two oldest messages, the furthest from what a return
    // would load first.
    const [first, second] = desktop.state.open?.messages ?? [];

    desktop.line.cut();
    await desktop.until('the break', ({ connected }) => !connected);
    await anna.session.deleteMessage(first?.id ?? '', roomId);
    await anna.session.editMessage(roomId, second?.id ?? '', 'исправлено');
    await ownProfileOf(boris.session).updateProfileStyle({ statusText: 'В отпуске' });
    desktop.line.mend();
    // Of 281 messages one is deleted and one edited, which leaves the edited one and 279
    // untouched.
    await desktop.sees('исправлено', ...Array.from({ length: 279 }, () => 'давно'));
    await desktop.until('the own status', ({ user }) => user?.statusText === 'В отпуске');
    desktop.close();
  });

  test('a room that cannot be loaded says so, and is there after the return', async () => {
    const roomId = await openGroup('Подвал');
    await anna.session.sendText(roomId, 'Тут темно');
    await boris.sees('Тут темно');
    // Leaves the room first, so that opening it again without a connection has to load it and
    // fails.
    boris.session.setOpenRoom(null);
    boris.line.cut();
    await boris.until('the break', ({ connected }) => !connected);
    boris.session.setOpenRoom(roomId);
    await boris.until('the failure', ({ open }) => open?.phase === 'failed');
    boris.line.mend();
    // The room recovers by itself: nobody opens it again after the line is back.
    await boris.sees('Тут темно');
  });

  test('a text typed in the wide layout waits, in its order', async () => {
    const roomId = await openGroup('Широкий');
    boris.session.setPolicy(wide);
    boris.line.cut();
    await boris.until('the break', ({ connected }) => !connected);
    await boris.session.sendText(roomId, 'первый');
    await boris.session.sendText(roomId, 'второй');
    boris.line.mend();
    await boris.isReady();
    // Sent as soon as he is connected, when the two earlier texts may still be waiting. It must
    // not overtake them.
    await boris.session.sendText(roomId, 'третий');
    await anna.sees('первый', 'второй', 'третий');
    boris.session.setPolicy(compact);
  });

  test('the server is started again in the middle of a conversation', async () => {
    const roomId = await openGroup('Ремонт');
    await anna.session.sendText(roomId, 'до');
    await server.stop();
    // Without this wait `isReady` could still be answered by the old connection. Vera takes part
    // because later tests need her connected too.
    await Promise.all([anna, boris, vera].map((person) => person.until('the break', ({ connected }) => !connected)));
    await server.start();
    await Promise.all([anna, boris, vera].map((person) => person.isReady()));
    await anna.session.sendText(roomId, 'после');
    await Promise.all([anna, boris].map((person) => person.sees('до', 'после')));
  });
});

test('two devices of one person show the same', async () => {
  const roomId = await openGroup('Дома');
  const phone = await anna.signInElsewhere();
  await anna.session.sendText(roomId, 'С компьютера');
  await phone.opens(roomId);
  await phone.sees('С компьютера');
  await phone.session.sendText(roomId, 'С телефона');
  await anna.sees('С компьютера', 'С телефона');

  // As long as a device shows the room, new messages there count as read, so both have to leave it
  // for the badge to appear.
  phone.session.setOpenRoom(null);
  anna.session.setOpenRoom(null);
  await boris.session.sendText(roomId, 'Кому отвечать?');
  const countOn = (device: Person) => device.state.rooms.find(({ id }) => id === roomId)?.unreadCount;
  await Promise.all([anna, phone].map((device) => device.until('the badge', () => countOn(device) === 1)));
  await phone.opens(roomId);
  // Reading on the phone alone clears the badge on the computer.
  await anna.until('no badge', () => countOn(anna) === 0);
  phone.session.logout();
  // Checked without any wait: signing out empties the state at once.
  expect(phone.state).toMatchObject({ user: null, rooms: [], open: null, connected: false });
  // Signing out on the phone ends only that session, and Anna can still write from the other one.
  await anna.session.sendText(roomId, 'Мне');
});

test('a new password signs the other devices out, and everything stays readable', async () => {
  // A separate person, because the change of password signs out other devices and would disturb
  // the shared people.
  const galya = await register(server, 'galya', { displayName: 'Галя' });
  const { id } = await galya.session.openSavedMessages();
  await galya.session.sendText(id, 'Ключ под ковриком');
  const phone = await galya.signInElsewhere();

  await galya.session.changePassword('correct horse', 'battery staple');
  await phone.until('the end of the session', ({ user }) => !user);
  expect(phone.state.authNotice).toBe('Пароль аккаунта был изменён. Войдите с новым паролем.');

  // The device that changed the password comes back without being asked for it, whereas the tablet
  // has to give the new one.
  const reopened = await galya.reload();
  const tablet = await galya.signInElsewhere({ password: 'battery staple' });
  for (const device of [reopened, tablet]) {
    await device.isReady();
    await device.opens(id);
    await device.sees('Ключ под ковриком');
    device.close();
  }
  phone.close();
});

test('a changed profile shows everywhere at once', async () => {
  // This is the same chat as in the first test. In a chat of two, the room bears the name of the
  // other person, so it can be found by the new name below, with its id unchanged.
  const { id } = await anna.session.openDM(boris.id);
  await anna.session.sendText(id, 'Кто ты?');
  await ownProfileOf(boris.session).updateProfile({ displayName: 'Борис Б.' });
  const png = Uint8Array.from(
    atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
    (c) => c.charCodeAt(0),
  );
  await ownProfileOf(boris.session).uploadAvatar(new Blob([png], { type: 'image/png' }));
  const chat = await anna.findsRoom('Борис Б.');
  expect(chat.id).toBe(id);
  await anna.until('the picture', ({ rooms }) => rooms.some((room) => room.id === id && room.displayAvatar));
  // Updating the profile must not lose the private part of the own record: the encrypted key still
  // has to be there.
  expect(boris.state.user).toMatchObject({
    displayName: 'Борис Б.',
    encryptedPrivateKey: expect.stringContaining('e2ee'),
  });
});

test.each([compact, wide])('a call rings once, whoever loses the connection ($layout)', async (policy) => {
  const roomId = await openGroup(`Планёрка ${policy.layout}`);
  const friend = await anna.until('Vera', ({ friends }) => friends.find(({ user }) => user.id === vera.id));
  await anna.session.inviteToRoom(roomId, friend.user);
  const phone = await vera.signInElsewhere({ policy });
  await phone.until('the room', ({ rooms }) => rooms.some(({ id }) => id === roomId));
  const callers = [anna, boris];
  // Counts the callers as Vera's phone sees them. She never joins, so her view shows what the
  // server tells the other members.
  const seated = (count: number) =>
    phone.until(`${count} callers`, ({ rooms }) =>
      rooms.some(({ id, voiceParticipants }) => id === roomId && voiceParticipants.length === count),
    );
  // `pressId` stays the same for one press of the button, so a repeated join can be told from a
  // new call. For Anna it is `first of` and her id. An empty `press` is passed on as an empty id.
  const join = (person: Person, press = 'first') =>
    person.channel.emit('voice:join', {
      roomId,
      user: person.state.user as OwnUser,
      pressId: press && `${press} of ${person.id}`,
    });
  const rings: string[] = [];
  phone.session.registerAbility({ onCall: () => void rings.push('ring') });
  // As a call does on its own.
  const returning = callers.map((person) =>
    person.session.registerAbility({
      onChannel: (channel) => {
        const rejoin = () => void join(person);
        // The line is already up when this is registered, so the listener fires only on later
        // connections. The first join is therefore sent by hand below.
        channel.on('connect', rejoin);
        // The returned function takes the listener away again, which is what `unregister` relies
        // on further down.
        return () => channel.off('connect', rejoin);
      },
    }),
  );

  join(anna);
  await seated(1);
  await anna.reconnect();
  await seated(1);
  join(boris);
  await seated(2);
  // In the compact layout the phone rings for Anna and again for Boris, in the wide one only when
  // the call begins.
  const expected = policy === compact ? 2 : 1;
  expect(rings).toHaveLength(expected);
  // Callers and listener lose the line in turn. Those returning join with their old press, so the
  // number of rings must stay as it is, and the same holds for the restarted server.
  for (const person of [boris, phone, anna]) {
    await person.reconnect();
    await seated(2);
  }
  await server.restart();
  await Promise.all([...callers, phone].map((person) => person.isReady()));
  await seated(2);
  expect(rings).toHaveLength(expected);

  // From here on a new connection no longer joins by itself, so reconnecting now looks like a
  // closed page and the call empties.
  for (const unregister of returning) unregister();
  // Nobody hangs up: their pages are closed.
  for (const person of callers) await person.reconnect();
  await seated(0);
  join(boris, 'second');
  await seated(1);
  // The call had ended, so a new press begins another one and adds exactly one ring in either
  // layout.
  expect(rings).toHaveLength(expected + 1);
  // Who comes back after the others have hung up would wait alone, and an older page names no press.
  for (const press of ['second', '', '']) {
    boris.channel.emit('voice:leave');
    await seated(0);
    // Emptied in place, because the `onCall` handler keeps pushing into this same array.
    rings.length = 0;
    join(boris, press);
    await seated(1);
    expect(rings).toHaveLength(1);
  }
  boris.channel.emit('voice:leave');
  phone.close();
});

test('whoever types is shown until they stop', async () => {
  const roomId = await openGroup('Чат');
  boris.session.startTyping(roomId);
  const typists = await anna.until('the typist', ({ typing }) => typing[roomId]);
  expect(typists.map(({ userId }) => userId)).toEqual([boris.id]);
  boris.session.stopTyping(roomId);
  // When the last typist stops, the room no longer has an entry, or only an empty value.
  await anna.until('silence', ({ typing }) => !typing[roomId]);
});

test('an ability lives with the session', async () => {
  // The test ends with a sign-out, so it needs somebody the others do not depend on.
  const dasha = await register(server, 'dasha');
  const happened: string[] = [];
  dasha.session.registerAbility({
    onChannel: (channel) => {
      // Tells whether the channel is handed over before it is connected. The expected list has
      // `channel`, so an ability may use it at once.
      happened.push(channel.connected ? 'channel' : 'early channel');
      return () => happened.push('channel closes');
    },
    onRoomGone: () => happened.push('room gone'),
    onEnd: () => happened.push('end'),
  });
  const { room } = await dasha.session.createRoom('Звонок', 'voice', []);
  await dasha.session.leaveRoom(room.id);
  dasha.session.logout();
  // The order matters to abilities: `onEnd` still runs before the cleanup of the channel, and
  // leaving a room is reported while the session is alive.
  expect(happened).toEqual(['channel', 'room gone', 'end', 'channel closes']);
});

test('a room that the server returns after a sign-out does not reach the next person on the device', async () => {
  const device = await register(server, 'previous');
  const late = device.line.hold('POST /api/rooms/create');
  // The rejection is turned into a value straight away. It may come long before the test looks at
  // it and would otherwise count as unhandled.
  const creation = device.session.createRoom('Тайна', 'text', []).catch((error) => error);
  await late.given;
  device.session.logout();
  // The same session object takes in the next person, so whatever the first one left running could
  // still write into this state.
  await device.session.auth({ mode: 'register', username: 'next', password: 'correct horse', displayName: '' });
  await device.isReady();
  late.release();
  // The held answer arrives only now. The old call has to end as aborted, and its room must not
  // appear in the list of the new person.
  expect(await creation).toMatchObject({ name: 'AbortError' });
  expect(device.state).toMatchObject({ user: { username: 'next' }, rooms: [] });
  device.close();
});
