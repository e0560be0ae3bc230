/*
 * Drives a whole session against a simulated server, device storage and clock, and checks what
 * becomes of messages between sending and the server's answer. Before each test, one page is
 * opened for Anna in the compact layout and connected, while the answers to `message:send` are
 * held back until a test gives them by their index. The helpers share `place`, `session`,
 * `acknowledgements` and `history`, so a test changes the server's answers first and then
 * connects, reopens or moves the clock. What counts is seen from outside: the messages that left,
 * the stored texts, the drafts, the notices and the outcome of each send.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { deriveGroupRoomKey } from '../../../../protocol/crypto/derive';
import { decryptString } from '../../../../protocol/crypto/texts';
import type { Room } from '../../../../protocol/records';
import { createAbortError, Failure } from '../../failure';
import { type RunningWork, registerRunningWork } from '../../runningWork';
import { createFileTransfer, type UploadRequest } from '../../transfer/transfer';
import { createSession } from '../assembly/createSession';
import { compact, wide } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, boris, makeMessage, makeRoom } from '../testing/testRecords';

/**
 * Made anew before each test. It outlives the sessions of a test, so a page that is opened later
 * finds the storage, the clock and the answers as the earlier one left them.
 */
let place: Awaited<ReturnType<typeof createQuietPlace>>;
/**
 * The page opened last: `startPage` replaces it without disposing of the one before. A test that
 * needs both keeps its own reference to the first.
 */
let session: Session;
/** The server's answers to what Anna sends. */
let acknowledgements: ReturnType<typeof place.hold>;
/** What the group holds when the session asks. */
let history: { text: string; createdAt: number }[];
/**
 * The group carries it as its `code`, and the same text gives the key with which a test can open
 * what was sent.
 */
const SECRET = 'the secret of an old server';
const group = { ...makeRoom('group'), code: SECRET } as Room;

/**
 * What the replaced upload answers. Its `fileUrl` also serves to recognise the file later, both in
 * the storage and among the sent messages.
 */
const upload = { fileUrl: '/uploads/a', fileName: '', fileSize: 4, fileMime: '' };
const NOT_SENT = 'Не удалось отправить сообщение';
const draft = () => session.drafts.store.getState().group?.text;
const sent = () => place.sentMessages();
/** Where a text lies on the device. */
function placesOf(text: string) {
  place.clock.pass(50); // until it is stored
  // Searches the raw stored values, so a piece of JSON such as `"keyEpoch":2` can be looked for as
  // well as a text. One name means that one entry holds it, an empty list that the device has
  // forgotten it.
  return place.storage.names().filter((name) => place.storage.getItem(name)?.includes(text));
}

/** The other pages are closed once `othersGone` settles. */
async function startPage(othersGone = Promise.resolve()) {
  const { storage, pages } = place.openPage();
  // `takeOver` is what the session wants done when other pages are gone. With the default, which
  // is already resolved, it runs almost at once; with a pending promise the other page counts as
  // open until the test resolves it.
  const whenGone = (_: string, takeOver: () => boolean) => void othersGone.then(takeOver);
  // The spread copies only the top level: `transfer` stays the same object, so a test can still
  // replace its upload function after the session has started.
  session = createSession({ ...place.environment, storage, pages: { ...pages, whenGone } }, compact);
  await session.start();
}

async function openPage(othersGone?: Promise<void>) {
  await startPage(othersGone);
  // Needs a server that answers the list of rooms. Where that list fails at first, `startPage` has
  // to be used alone, or this would wait in vain.
  await expect.poll(() => session.store.getState().roomsPhase).toBe('ready');
}

async function reopenPage() {
  // The old session must end first: only the storage carries anything over to the next one.
  session.dispose();
  await openPage();
}

async function connect() {
  place.connect();
  await place.settle();
}

/** What another page has left on the device. */
function leaveBehind(...unsent: object[]) {
  // The fields of `one` come last and win, so a test can name another room in place of the group.
  const stored = unsent.map((one) => ({ roomId: 'group', after: 0, page: 'gone', ...one }));
  // This replaces the whole list of Anna's unsent messages, so several of them must be given in
  // one call.
  place.openPage().storage.setItem('qel_unsent_anna', JSON.stringify(stored));
}

function refuseHistoryOnce(status: number) {
  place.answers.set('/api/rooms/group/messages', () => {
    // The answer replaces itself before it refuses. The next request therefore gets the history,
    // as it is at that time and not as it was when this was set up.
    place.answers.set('/api/rooms/group/messages', () => ({ messages: history, hasMore: false }));
    return Response.json({ error: 'Нет' }, { status });
  });
}

beforeEach(async () => {
  place = await createQuietPlace(anna);
  // Held before anything is sent, so that the indexes of the answers match those of `sent()`:
  // answer 0 belongs to the first message that left.
  acknowledgements = place.hold('message:send');
  history = [];
  // Must be there before `openPage`, which waits until the rooms have been loaded.
  place.answers.set('/api/rooms', () => ({ rooms: [group] }));
  place.answers.set('/api/rooms/group/messages', () => ({ messages: history, hasMore: false }));
  place.environment.transfer.uploadEncryptedFile = async () => upload;
  await openPage();
  await connect();
});
afterEach(() => session.dispose());

function sendFile(signal?: AbortSignal): Promise<void> {
  const media = { file: new Blob(['film']), fileName: 'film.mp4', type: 'file' } as const;
  const sending = session.sendMedia('group', media, { signal });
  // Many tests end before the file is sent.
  sending.catch(() => undefined);
  // The promise itself, not the one with the `catch`: whoever awaits it still sees the failure.
  return sending;
}
/** A file of this size that never arrives. Gives what ends it. */
function expectFile(size: number): () => void {
  // Since `load` never settles, the signal is the one way to end this file. Only its announced
  // size tells the session whether it is worth waiting for.
  const cancelling = new AbortController();
  const media = { fileName: 'film.mp4', size, load: () => new Promise<never>(() => undefined) };
  session.sendMedia('group', media, { signal: cancelling.signal }).catch(() => undefined);
  return () => cancelling.abort();
}

/** Waits until the message has left, and gives how it ends. */
async function leave(sending: Promise<void>): Promise<{ outcome: Promise<string> }> {
  // Counted in the same turn as the call that sends, before the sealing, which takes several
  // turns, can let the message out.
  const before = sent().length;
  // A failure becomes its text, so it can be compared like a success and doesn't go unhandled
  // while the test does other things.
  const outcome = sending.then(
    () => 'sent',
    (error: Error) => error.message,
  );
  await expect.poll(() => sent().length).toBeGreaterThan(before);
  // Wrapped in an object on purpose. An async function that returned the promise itself would wait
  // for it, and the test could never get as far as giving the answer on which it depends.
  return { outcome };
}

describe('the answer to a message', () => {
  // The rows with an empty answer tell the layouts apart: compact wants `ok: true`, while wide
  // takes it for a yes and fails on `ok: false`. A reason from the server replaces the general
  // text.
  it.each([
    { policy: compact, reply: { ok: true }, outcome: 'sent' },
    { policy: compact, reply: {}, outcome: NOT_SENT },
    { policy: compact, reply: { ok: false, error: 'Нельзя' }, outcome: 'Нельзя' },
    { policy: wide, reply: {}, outcome: 'sent' },
    { policy: wide, reply: { ok: false }, outcome: NOT_SENT },
  ])('$policy.layout: $reply gives $outcome', async ({ policy, reply, outcome }) => {
    session.setPolicy(policy);
    const message = await leave(session.sendText('group', 'Привет'));
    await acknowledgements.answer(0, reply);
    expect(await message.outcome).toBe(outcome);
    // Whoever waited for the answer still has the text.
    expect([place.notices, draft()]).toEqual([[], undefined]);
  });

  it('counts as yes when it takes too long, and a late no gives the text back before what was typed since', async () => {
    const { outcome } = await leave(session.sendText('group', 'Привет'));
    // From here on the sender has been told that the message was sent. The refusal below can't
    // reach that promise any more, which is why the text comes back through the draft and a
    // notice.
    place.clock.pass(compact.acknowledgementTimeoutMs);
    expect(await outcome).toBe('sent');
    session.drafts.setDraft('group', 'Как дела?', null);
    await acknowledgements.answer(0, { ok: false, error: 'Нельзя' });
    // The returned text and the newer one are joined by a line break, so neither overwrites the
    // other.
    expect(draft()).toBe('Привет\nКак дела?');
    expect(place.notices).toEqual(['Не отправлено в «group». Нельзя']);
  });
});

describe('cancelling', () => {
  it('keeps a message from leaving', async () => {
    const signal = AbortSignal.abort();
    await expect(session.sendText('group', 'Привет', { signal })).rejects.toThrow('Загрузка отменена');
    await expect(sendFile(signal)).rejects.toThrow('Загрузка отменена');
    expect(sent()).toEqual([]);
  });

  // `timesSent` includes the first time. In the compact layout the button comes too late, and as
  // the empty history doesn't show the file, it goes out again: 1 + 1 = 2. In the wide one the
  // abort ends it, and it stays at 1.
  it.each([
    { layout: 'compact', policy: compact, outcome: 'sent', timesSent: 2 },
    { layout: 'wide', policy: wide, outcome: 'Операция отменена', timesSent: 1 },
  ])('in the $layout layout, a file that has left: $outcome', async ({ policy, outcome, timesSent }) => {
    session.setPolicy(policy);
    const button = new AbortController();
    const file = await leave(sendFile(button.signal));
    button.abort();
    place.breakConnection();
    place.clock.pass(policy.acknowledgementTimeoutMs);
    expect(await file.outcome).toBe(outcome);
    await connect();
    await expect.poll(() => sent()).toHaveLength(timesSent);
  });
});

describe('after the connection broke before the answer', () => {
  // The default is evaluated with each call, so without an argument a new text is sent. Afterwards
  // its sender has been told the outcome, but the session still doesn't know whether it arrived.
  async function loseAnswer(sending = session.sendText('group', 'Привет')) {
    const { outcome } = await leave(sending);
    place.breakConnection();
    // The message that left last is the one whose answer is lost. The connection is broken before
    // that, so the session is already offline when the failure reaches it.
    await acknowledgements.answer(sent().length - 1, Promise.reject(new Error('socket has been disconnected')));
    place.clock.pass(compact.acknowledgementTimeoutMs);
    await outcome;
  }

  it('a message that stands in the room was sent', async () => {
    await loseAnswer();
    // The room gives back the sealed text exactly as it left. That equality is the proof of
    // arrival: the message is dropped from the device and not sent a second time.
    history = sent().map(({ text }) => ({ text, createdAt: 2 }));
    expect(placesOf('Привет')).toHaveLength(1);
    await connect();
    await expect.poll(() => placesOf('Привет')).toEqual([]);
    expect([draft(), place.notices, sent().length]).toEqual([undefined, [], 1]);
  });

  it('what never arrived goes out again by itself, as it was and in its order', async () => {
    await leave(sendFile());
    await loseAnswer();
    await session.sendText('group', 'Как дела?');
    // The file and the first text left without an answer, and the second text was written offline:
    // 3 are unsent. Two had left before, so the reconnection brings the count to 2 + 3 = 5.
    expect(session.store.getState().unsentCount).toBe(3);
    const [file, text] = sent();
    await connect();
    await expect.poll(() => sent()).toHaveLength(5);
    // The first two are repeated unchanged, sealed text included. Sealing them anew would make it
    // impossible to find them in the history by their text.
    expect(sent().slice(2)).toEqual([file, text, expect.objectContaining({ type: 'text' })]);
    for (const number of [2, 3, 4]) await acknowledgements.answer(number, { ok: true });
    // Another connection shows that the answers were taken in: nothing is left that would go out a
    // third time.
    await connect();
    expect([sent().length, session.store.getState().unsentCount, draft(), place.notices]).toEqual([
      5,
      0,
      undefined,
      [],
    ]);
  });

  it.each([429, 408, 503])('a history that is refused once with %s keeps it waiting', async (status) => {
    await loseAnswer();
    refuseHistoryOnce(status);
    await connect();
    // As long as the history is unknown, the message may have arrived, and sending it now could
    // double it. The retry a second later gets the empty history and so lets it go.
    expect(sent()).toHaveLength(1);
    place.clock.pass(1000);
    await expect.poll(() => sent()).toHaveLength(2);
    expect([draft(), place.notices]).toEqual([undefined, []]);
  });

  it('a text that the server refuses now returns to its draft with its reply, and a notice', async () => {
    const replyTo = { id: 'm1', senderName: 'Борис', text: 'Ты где?' };
    await loseAnswer(session.sendText('group', 'Привет', { replyTo }));
    // Removed meanwhile: the list no longer tells what the chat was called, and nobody may look whether it is there.
    place.answers.set('/api/rooms', () => ({ rooms: [] }));
    // Unlike the passing refusals above, this one isn't waited out: the message goes again without
    // the clock moving, and the server's answer to it decides.
    refuseHistoryOnce(403);
    await connect();
    await expect.poll(() => sent()).toHaveLength(2);
    await acknowledgements.answer(1, { ok: false, error: 'Нет' });
    expect([draft(), place.notices]).toEqual(['Привет', ['Не отправлено в «group». Нет']]);
    // A reply is given with `senderName` but stands in the draft with `senderDisplayName`. A
    // change to either form has to keep this translation.
    const quoted = { id: 'm1', senderDisplayName: 'Борис', text: 'Ты где?' };
    expect(session.drafts.store.getState().group?.replyTo).toMatchObject(quoted);
  });

  it('a text is sealed again when the room has another key since', async () => {
    await loseAnswer();
    place.answers.set('/api/rooms', () => ({ rooms: [{ ...group, keyEpoch: 2, code: 'another secret' }] }));
    await connect();
    // The first attempt used epoch 1. By the time of the second the list names epoch 2, so the
    // text can't be repeated as it was.
    await expect.poll(() => sent().map(({ keyEpoch }) => keyEpoch)).toEqual([1, 2]);
  });

  it('it goes before a later text that waited for a file meanwhile', async () => {
    let finishUpload: ((result: typeof upload) => void) | undefined;
    // The upload stays open until the test calls `finishUpload`, which keeps the second text
    // waiting behind the file over the break.
    place.environment.transfer.uploadEncryptedFile = () => new Promise((resolve) => (finishUpload = resolve));
    await leave(session.sendText('group', 'раз'));
    void sendFile();
    await expect.poll(() => finishUpload).toBeDefined();
    place.clock.pass(500);
    void session.sendText('group', 'два');
    await place.settle();
    place.breakConnection();
    await connect();
    finishUpload?.(upload);
    await expect.poll(() => sent()).toHaveLength(2);
    // Equal to the first message, so it is the repeated «раз». The other text would differ in its
    // sealed content.
    expect(sent()[1]).toEqual(sent()[0]);
  });
});

it('a text with a new key waits for the answer to one with the old key, which may be refused', async () => {
  await leave(session.sendText('group', 'раз'));
  place.answers.set('/api/rooms', () => ({ rooms: [{ ...group, keyEpoch: 2, code: 'another secret' }] }));
  await session.refresh();
  void session.sendText('group', 'два');
  // Once the new epoch is stored, the second text is sealed and ready. Only then does a count of 1
  // show that it is held back for the sake of order, and not merely still being sealed.
  await expect.poll(() => placesOf('"keyEpoch":2')).toHaveLength(1);
  await place.settle();
  expect(sent()).toHaveLength(1);
  await acknowledgements.answer(0, { ok: false, isKeyOutdated: true });
  // The refused text is sealed again with epoch 2 and goes before the one that waited: epoch 1 for
  // the first try, then 2 and 2. Without the wait, «два» would have overtaken «раз».
  await expect.poll(() => sent().map(({ keyEpoch }) => keyEpoch)).toEqual([1, 2, 2]);
});

it('a note that follows a text with an old key doesn’t overtake it', async () => {
  await leave(session.sendText('group', 'Послушай'));
  void sendFile();
  await place.settle();
  await acknowledgements.answer(0, { ok: false, isKeyOutdated: true });
  // The repeated text alone makes the count 2. The file follows after the yes to it, because that
  // attempt could be refused too.
  await expect.poll(() => sent()).toHaveLength(2);
  await acknowledgements.answer(1, { ok: true });
  await expect.poll(() => sent().map(({ type }) => type)).toEqual(['text', 'text', 'file']);
});

it('texts leave in the order in which they were written, though the clock was set back, and another page wrote', async () => {
  place.breakConnection();
  place.clock.pass(7_200_000);
  await session.sendText('group', 'раз');
  // Two hours forward, then one back: «два» bears a time one hour before «раз». Sorting by the
  // time of writing alone would turn them round.
  place.clock.pass(-3_600_000);
  await session.sendText('group', 'два');
  await reopenPage();
  await session.sendText('group', 'три');
  await connect();
  await expect.poll(() => sent()).toHaveLength(3);
  // The sealed texts don't show which is which, so they are opened with the group's key before
  // their order is compared.
  const key = await deriveGroupRoomKey(SECRET);
  const texts = await Promise.all(sent().map(({ text }) => decryptString(key, text)));
  expect(texts).toEqual(['раз', 'два', 'три']);
});

describe('what has waited for more than 30 days', () => {
  const DAY_MS = 24 * 60 * 60 * 1000;
  const reason = 'Прошло больше 30 дней. Если нужно, отправьте ещё раз';

  // Only a text has a draft to return to. For a file the stored message holds just the address of
  // the upload, so a notice is all that is left.
  it.each([
    ['a text returns to its chat', { text: 'Привет' }, 'Привет'],
    ['of a file it is said that it was not sent', { message: { text: '', fileUrl: upload.fileUrl } }, undefined],
  ])('%s', async (_, unsent, returned) => {
    session.dispose();
    place.clock.pass(31 * DAY_MS);
    // The limit lies between the two: with 31 days passed, the first is too old, while «Ау» from
    // the second day is still sent. It shows that one expired message doesn't hold up the next.
    leaveBehind({ ...unsent, writtenAt: 1 }, { text: 'Ау', writtenAt: 2 * DAY_MS });
    await openPage();
    await connect();
    await expect.poll(() => sent()).toHaveLength(1);
    expect([draft(), place.notices]).toEqual([returned, [`Не отправлено в «group». ${reason}`]]);
  });

  it('has arrived if the room says so', async () => {
    session.dispose();
    place.clock.pass(31 * DAY_MS);
    leaveBehind({ text: 'Привет', message: { text: 'sealed' }, writtenAt: 1 });
    // The same text as in the stored `message`. The history is asked before the age counts,
    // otherwise a message that arrived long ago would be reported as not sent.
    history = [{ text: 'sealed', createdAt: 2 }];
    await openPage();
    await connect();
    await expect.poll(() => placesOf('Привет')).toEqual([]);
    expect([draft(), place.notices, sent()]).toEqual([undefined, [], []]);
  });
});

it('whoever is removed from the open group reads which one it was, and that the text was not sent', async () => {
  session.setOpenRoom('group');
  const { outcome } = await leave(session.sendText('group', 'Привет'));
  // The removal comes before the answer. A refusal otherwise gives the server's reason alone; here
  // the name of the chat is added, since the room is no longer there to tell it.
  place.receive('room:kicked', { roomId: 'group' });
  await acknowledgements.answer(0, { ok: false, error: 'Вы не участник этого чата' });
  expect(await outcome).toBe('Не отправлено в «group». Вы не участник этого чата');
});

it('and so does whoever was still uploading a file', async () => {
  const upload = vi.fn(
    ({ signal }: UploadRequest) =>
      new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(createAbortError()))),
  );
  place.environment.transfer.uploadEncryptedFile = upload;
  const chat = new AbortController();
  const sending = sendFile(chat.signal);
  await expect.poll(() => upload).toHaveBeenCalled();
  place.receive('room:kicked', { roomId: 'group' });
  await place.settle();
  // Comes after the removal has been dealt with, and must not turn its reason into a mere
  // cancellation.
  chat.abort();
  await expect(sending).rejects.toThrow('Не отправлено в «group». Вас больше нет в этом чате');
});

it('a note for a direct chat that has other keys since is not sent: nobody could read it', async () => {
  place.answers.set('/api/rooms', () => ({ rooms: [makeRoom('dm', { type: 'dm', dmPeer: boris })] }));
  place.answers.set('/api/rooms/dm/messages', () => ({ messages: [], hasMore: false }));
  session.dispose();
  const message = { roomId: 'dm', type: 'voice', text: '', fileUrl: upload.fileUrl };
  // `directKeys` differs from what the chat has now. A text could be sealed again, but of this
  // note only the uploaded file is left, and that is sealed with the earlier keys.
  leaveBehind({ roomId: 'dm', message, directKeys: 'earlier ones' });
  await openPage();
  await connect();
  const text = 'Не отправлено в «dm». Ключ шифрования чата сменился, отправьте ещё раз';
  await expect.poll(() => place.notices).toEqual([text]);
  expect(sent()).toEqual([]);
});

it('a file waits behind a login page that refuses, and returns only when a connected server does', async () => {
  const send = vi.fn(async () => {
    // The first attempt loses the connection while it gets its refusal, so a page in between may
    // have answered. The second gets the very same answer while connected, and then it is final.
    if (send.mock.calls.length === 1) place.breakConnection();
    return { status: 413, responseText: '<!doctype html>' };
  });
  const { server, clock, transfer } = place.environment;
  // Puts the real transfer in place of the simple upload, inside the object that the running
  // session already uses.
  Object.assign(transfer, createFileTransfer({ server, clock, send }));
  const outcome = sendFile().catch((error) => error);
  await expect.poll(() => session.store.getState().unsentCount).toBe(1);
  await place.settle();
  expect(send).toHaveBeenCalledOnce();
  await connect();
  expect(await outcome).toBeInstanceOf(Failure);
  expect(send).toHaveBeenCalledTimes(2);
});

it.each([
  ['is shown from here, also when its file has changed', 1, 'film'],
  ['is downloaded like any other when it is large', 30, undefined],
])('what somebody has sent %s', async (_, megabytes, shown) => {
  // Only the size is pretended: the content stays four letters long. At 1 MB a copy is kept for
  // showing, at 30 MB it isn't.
  const file = Object.defineProperty(new Blob(['film']), 'size', { value: megabytes * 1024 ** 2 });
  void session.sendMedia('group', { file, fileName: 'film.mp4', type: 'file' });
  await expect.poll(() => sent()).toHaveLength(1);
  // Reading the file fails from now on, as it does when it has changed on the disk. What is shown
  // must therefore have been read while it was being sent.
  file.arrayBuffer = () => Promise.reject(new DOMException('changed', 'NotReadableError'));
  const opened = session.openCachedFile(makeMessage('m1', { type: 'file', fileUrl: upload.fileUrl }));
  expect(await opened?.blob?.text()).toBe(shown);
});

describe('without a connection, a file', () => {
  it('waits with its upload for the rooms: whoever joins meanwhile can read it like the text beside it', async () => {
    const uploads = vi.fn(async (_: UploadRequest) => upload);
    place.environment.transfer.uploadEncryptedFile = uploads;
    place.breakConnection();
    void sendFile();
    await place.settle();
    // Nothing is uploaded offline, though the file already counts as unsent. A file sealed now
    // would have the key of epoch 1, which the list below replaces.
    expect([uploads.mock.calls.length, session.store.getState().unsentCount]).toEqual([0, 1]);
    place.answers.set('/api/rooms', () => ({ rooms: [{ ...group, keyEpoch: 2, code: 'another secret' }] }));
    await connect();
    await expect.poll(() => sent().map(({ keyEpoch }) => keyEpoch)).toEqual([2]);
  });

  it('does not take a list of rooms for new that was asked for before the connection broke', async () => {
    const uploads = vi.fn(async () => upload);
    place.environment.transfer.uploadEncryptedFile = uploads;
    const lists = place.hold('/api/rooms');
    session.refresh().catch(() => undefined);
    place.breakConnection();
    void sendFile();
    await connect();
    // Answer 0 belongs to the refresh from before the break, answer 1 to the reconnection. If the
    // first let the file go, it would be uploaded with the old key.
    await lists.answer(0, { rooms: [group] });
    await lists.answer(1, { rooms: [{ ...group, keyEpoch: 2, code: 'another secret' }] });
    await expect.poll(() => sent().map(({ keyEpoch }) => keyEpoch)).toEqual([2]);
    expect(uploads).toHaveBeenCalledOnce();
  });

  it('leaves as soon as the rooms are known, however often they failed to load', async () => {
    place.breakConnection();
    void sendFile();
    place.answers.set('/api/rooms', () => Response.json({}, { status: 503 }));
    await connect();
    // The pauses between the retries double. After the fourth the next would be longer still, and
    // as the clock stands still from then on, the file can leave only because the refresh
    // succeeded.
    for (const wait of [1000, 2000, 4000, 8000]) {
      place.clock.pass(wait);
      await place.settle();
    }
    place.answers.set('/api/rooms', () => ({ rooms: [group] }));
    // As after any event that asks for the list.
    await session.refresh();
    await expect.poll(() => sent()).toHaveLength(1);
  });

  it.each([
    ['a photo goes out again with the new key', 3, [2], 2],
    ['a film keeps the old one', 30, [1], 1],
  ])('%s that a group got during its upload', async (_, megabytes, epochs, timesUploaded) => {
    const uploads = vi.fn(async () => {
      // The call under way is already counted, so the first one sees 1 and goes on to change the
      // key. A second upload, if there is one, simply succeeds.
      if (uploads.mock.calls.length > 1) return upload;
      place.breakConnection();
      place.answers.set('/api/rooms', () => ({ rooms: [{ ...group, keyEpoch: 2, code: 'another secret' }] }));
      return upload;
    });
    place.environment.transfer.uploadEncryptedFile = uploads;
    const file = Object.defineProperty(new Blob(['film']), 'size', { value: megabytes * 1024 ** 2 });
    void session.sendMedia('group', { file, fileName: 'film.mp4', type: 'file' });
    await expect.poll(() => uploads).toHaveBeenCalledOnce();
    await connect();
    await expect.poll(() => sent().map(({ keyEpoch }) => keyEpoch)).toEqual(epochs);
    expect(uploads).toHaveBeenCalledTimes(timesUploaded);
  });
});

describe('when the page closes', () => {
  it('all that was sent goes out from the next one, in its order', async () => {
    session.setPolicy(wide);
    await leave(session.sendText('group', 'Как дела?'));
    void sendFile();
    // The file itself isn't in this storage, so the next page can send it only once the address of
    // its upload is there.
    await expect.poll(() => placesOf(upload.fileUrl)).toHaveLength(1);
    place.breakConnection();
    await session.sendText('group', 'Привет');
    await reopenPage();
    // Whatever its fate is, it outlives yet another start.
    await reopenPage();
    await connect();
    await expect.poll(() => sent()).toHaveLength(2);
    // Index 1 is the repeated text. The file and «Привет» wait for its answer, which takes the
    // count from 2 to 4.
    await acknowledgements.answer(1, { ok: true });
    await expect.poll(() => sent()).toHaveLength(4);
    expect(sent()[1]).toEqual(sent()[0]);
    expect(sent()[2]?.fileUrl).toBe(upload.fileUrl);
    expect([draft(), place.notices]).toEqual([undefined, []]);
  });

  it('another open page leaves its messages alone until then', async () => {
    await leave(session.sendText('group', 'Привет'));
    place.breakConnection();
    await session.sendText('group', 'Как дела?');
    session.dispose();

    let close = () => {};
    // The promise runs its function at once, so `close` is set before the page starts. Until it is
    // called, the earlier page counts as open, although its session has ended.
    await openPage(new Promise((resolve) => (close = resolve)));
    await session.sendText('group', 'Ау');
    await connect();
    // One from the first page and «Ау» from this one. The two that the first page left follow
    // after `close`: «Привет», whose answer is missing, and «Как дела?», which makes 4.
    await expect.poll(() => sent()).toHaveLength(2);
    expect(placesOf('Как дела?')).toHaveLength(1);
    close();
    await expect.poll(() => sent()).toHaveLength(4);
  });

  it.each(['before', 'after'])(
    'a page that was open already sends what another one wrote %s this one connected',
    async (moment) => {
      let close = () => {};
      session.dispose();
      await openPage(new Promise((resolve) => (close = resolve)));
      if (moment === 'after') await connect();
      leaveBehind({ text: 'Привет' });
      if (moment === 'before') await connect();
      await place.settle();
      expect(sent()).toEqual([]);
      close();
      await expect.poll(() => sent()).toHaveLength(1);
    },
  );

  it('a page also sends what was written there by somebody who has signed in since', async () => {
    let close = () => {};
    session.dispose();
    await openPage(new Promise((resolve) => (close = resolve)));
    leaveBehind({ text: 'Привет' });
    await place.settle();
    session.logout();
    const vera = { ...anna, id: 'vera', kdfVersion: 4 };
    place.answers.set('/api/auth/login', () => ({ user: vera, token: 'token of vera' }));
    await session.auth({ mode: 'login', username: 'vera', password: 'пароль', displayName: '' });
    await connect();
    const left = [{ roomId: 'group', after: 0, page: 'gone', text: 'Ау' }];
    // Each user has an own entry, and `leaveBehind` writes that of Anna. The takeover was arranged
    // while she was signed in, but must look at who is signed in when it runs.
    place.openPage().storage.setItem('qel_unsent_vera', JSON.stringify(left));
    await place.settle();
    close();
    await expect.poll(() => sent()).toHaveLength(1);
  });

  it('a text waits for the list of chats, which may fail to load at first', async () => {
    session.dispose();
    leaveBehind({ text: 'Привет' });
    place.answers.set('/api/rooms', () => Response.json({}, { status: 503 }));
    // Not `openPage`, since the rooms can't become ready before the clock has moved on to the
    // retry.
    await startPage();
    await connect();
    place.answers.set('/api/rooms', () => ({ rooms: [group] }));
    place.clock.pass(1000);
    await expect.poll(() => sent()).toHaveLength(1);
    // While the list is missing, the room of the text is merely unknown. Taking that for a chat
    // that is gone would give a notice here.
    expect(place.notices).toEqual([]);
  });

  it('texts that an earlier version left behind go out too, unless they have arrived', async () => {
    session.dispose();
    leaveBehind(
      { text: 'Привет', mark: 'e2ee:v1:arrived' },
      { text: 'Ау', mark: 'e2ee:v1:lost' },
      { text: 'Как дела?' },
    );
    // Matches the first `mark`, so that text is dropped. The one with another mark and the one
    // with none go out, which makes 2.
    history = [{ text: 'e2ee:v1:arrived', createdAt: 2 }];
    await openPage();
    await connect();
    await expect.poll(() => sent()).toHaveLength(2);
  });
});

describe('a text that was written after a file', () => {
  const isSent = () => sent().map(({ fileUrl }) => (fileUrl ? 'file' : 'text'));
  let finishUpload: ((result: typeof upload) => void) | undefined;
  beforeEach(async () => {
    finishUpload = undefined;
    // Each upload replaces `finishUpload`, so it ends the latest one. The files from `expectFile`
    // never get that far.
    place.environment.transfer.uploadEncryptedFile = () => new Promise((resolve) => (finishUpload = resolve));
    void sendFile();
    await expect.poll(() => finishUpload).toBeDefined();
    place.clock.pass(500);
  });

  it('arrives after it', async () => {
    void session.sendText('group', 'Смотри');
    await place.settle();
    expect(isSent()).toEqual([]);
    finishUpload?.(upload);
    await expect.poll(isSent).toEqual(['file', 'text']);
  });

  it('waits for all that were sent before it, also those behind others, but not for a film', async () => {
    // Two photos of 3 MB are worth waiting for, the film of 3 GB below is not. It never ends, so
    // the text could not leave in this test if it counted.
    const endLater = [1, 2].map(() => expectFile(3 * 1024 * 1024));
    expectFile(3 * 1024 ** 3);
    void session.sendText('group', 'Смотри');
    await place.settle();
    finishUpload?.(upload);
    await expect.poll(isSent).toEqual(['file']);
    // Two steps of two seconds stay well below the limit of ten. What holds the text back is the
    // second photo, not the end of the first.
    place.clock.pass(2000);
    endLater[0]?.();
    place.clock.pass(2000);
    await place.settle();
    expect(isSent()).toEqual(['file']);
    endLater[1]?.();
    await expect.poll(isSent).toEqual(['file', 'text']);
  });

  it('waits ten seconds while nothing tells of progress, and the next text not at all', async () => {
    expectFile(1000);
    void session.sendText('group', 'Смотри');
    // One second at a time, so that whatever falls due in between gets its turn. Nine steps leave
    // the text waiting and the tenth lets it go.
    for (let second = 1; second <= 9; second += 1) {
      place.clock.pass(1000);
      await place.settle();
    }
    expect(isSent()).toEqual([]);
    place.clock.pass(1000);
    await expect.poll(isSent).toEqual(['text']);
    void session.sendText('group', 'Ну как?');
    await expect.poll(isSent).toEqual(['text', 'text']);
  });

  it('waits ten seconds in all behind an album that takes a minute, and the next text not at all', async () => {
    const [endSecond] = [2, 3].map(() => expectFile(3 * 1024 * 1024));
    void session.sendText('group', 'Выезжаю');
    // Nine seconds before the first file arrives and one after it make ten. Progress in the album
    // doesn't start the wait anew, or a long one could hold the text for minutes.
    place.clock.pass(9000);
    finishUpload?.(upload);
    await expect.poll(isSent).toEqual(['file']);
    place.clock.pass(1000);
    await expect.poll(isSent).toEqual(['file', 'text']);
    place.clock.pass(30_000);
    endSecond?.();
    void session.sendText('group', 'Буду в шесть');
    await expect.poll(isSent).toEqual(['file', 'text', 'text']);
  });

  it('waits as long again once the connection is back', async () => {
    place.breakConnection();
    await session.sendText('group', 'Смотри');
    place.clock.pass(60_000);
    await connect();
    // The minute offline doesn't count. If it did, the ten seconds would be long over and the text
    // would leave before the file.
    place.clock.pass(9000);
    await place.settle();
    expect(isSent()).toEqual([]);
    finishUpload?.(upload);
    await expect.poll(isSent).toEqual(['file', 'text']);
  });

  it('waits also while the rooms load after an outage', async () => {
    place.breakConnection();
    place.clock.pass(60_000);
    // Held before connecting, to catch the request that the reconnection makes.
    const rooms = place.hold('/api/rooms');
    await connect();
    void session.sendText('group', 'Смотри');
    await expect.poll(() => placesOf('"keyEpoch":1')).toHaveLength(1);
    await place.settle();
    expect(isSent()).toEqual([]);
    await rooms.answer(0, { rooms: [group] });
    finishUpload?.(upload);
    await expect.poll(isSent).toEqual(['file', 'text']);
  });

  it('waits no longer when the clock is set back', async () => {
    place.clock.pass(-3_600_000);
    void session.sendText('group', 'Смотри');
    // Each look moves the clock by one second. A wait reckoned from the later time before the
    // change would last an hour more, some 3600 looks.
    const sentSoon = () => {
      place.clock.pass(1000);
      return isSent();
    };
    await expect.poll(sentSoon).toEqual(['text']);
  });
});

it.each<[string, RunningWork | null, string, string]>([
  ['nothing', null, '', ''],
  ['a link in the player', 'unsent', '', ''],
  ['a photo', 'files', '', 'Неотправленные файлы и записи пропали.'],
  ['a half-written text', null, 'Не забыть', 'Недописанные сообщения пропали.'],
  ['both', 'files', 'Не забыть', 'Неотправленные файлы и записи пропали. Недописанные сообщения пропали.'],
])('whoever is signed out by the server reads what is lost: %s', async (_, work, draft, losses) => {
  // Registered outside the session, so ending the session doesn't remove it. It has to last until
  // the notice is made, and to be released before the next test.
  const release = registerRunningWork(() => work);
  session.drafts.setDraft('group', draft, null);
  place.receive('auth:password-changed');
  await place.settle();
  release();
  const reason = 'Пароль аккаунта был изменён. Войдите с новым паролем.';
  // Without losses the space after the reason would be left over, hence the `trim`.
  expect(session.store.getState().authNotice).toBe(`${reason} ${losses}`.trim());
});

it('a file whose answer is awaited outlives the end of the session', async () => {
  session.setPolicy(wide);
  await leave(sendFile());
  // Here the server ends the session, not the user. The message stays on the device for the next
  // sign-in, unlike after `logout`.
  place.refuse('Unauthorized');
  await place.settle();
  expect(session.store.getState().user).toBeNull();
  expect(placesOf(upload.fileUrl)).toHaveLength(1);
});

it('signing out leaves no text on the device, not even of another open page', async () => {
  const first = session;
  place.breakConnection();
  await first.sendText('group', 'Привет');
  // The promise never settles, so the first page counts as open throughout and its text is never
  // taken over. It must vanish all the same when this page signs out.
  await openPage(new Promise(() => {}));
  expect(placesOf('Привет')).toHaveLength(1);
  session.logout();
  // Which rooms are groups: no server may call one of them something else at the next sign-in.
  expect(place.storage.names()).toEqual(['qel_room_kinds_anna']);
  // `session` is the second page by now, and the clean-up after each test disposes of that one
  // alone.
  first.dispose();
});
