import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { Room } from '../../../../protocol/records';
import { createSession } from '../createSession';
import { compact, wide } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeRoom } from '../testing/testRecords';

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
let pageCount = 0;
/** The server's answers to what Anna sends. */
let acknowledgements: ReturnType<typeof place.hold>;
/** What the group holds when the session asks. */
let history: { text: string; createdAt: number }[];

const upload = { fileUrl: '/uploads/a', fileName: '', fileSize: 4, fileMime: '' };
const NOT_SENT = 'Не удалось отправить сообщение';
const draft = () => session.drafts.store.getState().group?.text;
const sent = () => place.sentMessages();
/** Where a text lies on the device. */
const placesOf = (text: string) => place.storage.names().filter((name) => place.storage.getItem(name)?.includes(text));

/** The pages before it are closed once `othersGone` settles. */
async function openPage(othersGone = Promise.resolve()) {
  pageCount += 1;
  const pages = { own: `page ${pageCount}`, gone: () => othersGone };
  session = createSession({ ...place.environment, pages }, compact);
  await session.start();
  await expect.poll(() => session.store.getState().roomsPhase).toBe('ready');
}

async function reopenPage() {
  session.dispose();
  await openPage();
}

async function connect() {
  place.connect();
  await place.settle();
}

function refuseHistoryOnce(status: number) {
  place.answers.set('/api/rooms/group/messages', () => {
    place.answers.set('/api/rooms/group/messages', () => ({ messages: history, hasMore: false }));
    return Response.json({ error: 'Нет' }, { status });
  });
}

beforeEach(async () => {
  place = await createQuietPlace(anna);
  acknowledgements = place.hold('message:send');
  history = [];
  const group = { ...makeRoom('group'), code: 'the secret of an old server' } as Room;
  place.answers.set('/api/rooms', () => ({ rooms: [group] }));
  place.answers.set('/api/rooms/group/messages', () => ({ messages: history, hasMore: false }));
  place.environment.transfer.uploadEncryptedFile = async () => upload;
  await openPage();
  await connect();
});
afterEach(() => session.dispose());

const sendFile = (signal?: AbortSignal) =>
  session.sendMedia('group', { file: new Blob(['film']), fileName: 'film.mp4', type: 'file', signal });

/** Waits until the message has left, and gives how it ends. */
async function leave(sending: Promise<void>): Promise<{ outcome: Promise<string> }> {
  const before = sent().length;
  const outcome = sending.then(
    () => 'sent',
    (error: Error) => error.message,
  );
  await expect.poll(() => sent().length).toBeGreaterThan(before);
  return { outcome };
}

describe('the answer to a message', () => {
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
    place.clock.pass(compact.acknowledgementTimeoutMs);
    expect(await outcome).toBe('sent');
    session.drafts.setDraft('group', 'Как дела?', null);
    await acknowledgements.answer(0, { ok: false, error: 'Нельзя' });
    expect(draft()).toBe('Привет\nКак дела?');
    expect(place.notices).toEqual(['Нельзя']);
  });
});

describe('cancelling', () => {
  it('keeps a message from leaving', async () => {
    const signal = AbortSignal.abort();
    await expect(session.sendText('group', 'Привет', { signal })).rejects.toThrow('Загрузка отменена');
    await expect(sendFile(signal)).rejects.toThrow('Загрузка отменена');
    expect(sent()).toEqual([]);
  });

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
  async function loseAnswer(sending = session.sendText('group', 'Привет')) {
    const { outcome } = await leave(sending);
    place.breakConnection();
    await acknowledgements.answer(0, Promise.reject(new Error('socket has been disconnected')));
    place.clock.pass(compact.acknowledgementTimeoutMs);
    await outcome;
  }

  it('a message that stands in the room was sent', async () => {
    await loseAnswer();
    history = sent().map(({ text }) => ({ text, createdAt: 2 }));
    expect(placesOf('Привет')).toHaveLength(1);
    await connect();
    await expect.poll(() => placesOf('Привет')).toEqual([]);
    expect([draft(), place.notices, sent().length]).toEqual([undefined, [], 1]);
  });

  it('a text that never arrived returns to its draft, once', async () => {
    await loseAnswer();
    await connect();
    await expect.poll(() => draft()).toBe('Привет');
    await connect();
    expect([draft(), place.notices]).toEqual(['Привет', [NOT_SENT]]);
  });

  it('it stands there before a text that was written later and came back at once', async () => {
    await loseAnswer();
    place.clock.pass(1000);
    session.drafts.giveBack('group', 'Как дела?', null, place.clock.now());
    await connect();
    await expect.poll(() => draft()).toBe('Привет\nКак дела?');
  });

  it.each([
    { status: 429, atOnce: undefined, later: 'Привет', notices: [NOT_SENT] },
    { status: 408, atOnce: undefined, later: 'Привет', notices: [NOT_SENT] },
    { status: 503, atOnce: undefined, later: 'Привет', notices: [NOT_SENT] },
    { status: 400, atOnce: 'Привет', later: 'Привет', notices: [NOT_SENT] },
    // No longer a member: nobody could send it from the draft.
    { status: 403, atOnce: undefined, later: undefined, notices: [NOT_SENT] },
    { status: 404, atOnce: undefined, later: undefined, notices: [NOT_SENT] },
  ])('a text outlives a history that is refused once with $status', async ({ status, atOnce, later, notices }) => {
    await loseAnswer();
    refuseHistoryOnce(status);
    await connect();
    expect(draft()).toBe(atOnce);
    place.clock.pass(1000);
    await expect.poll(() => [draft(), place.notices]).toEqual([later, notices]);
  });

  it('a file that never arrived goes out again', async () => {
    await loseAnswer(sendFile());
    await connect();
    await expect.poll(() => sent()).toHaveLength(2);
    expect([draft(), place.notices]).toEqual([undefined, []]);
  });

  it('the text is not lost with the page either', async () => {
    await loseAnswer();
    await reopenPage();
    await connect();
    await expect.poll(() => draft()).toBe('Привет');
    expect(placesOf('Привет')).toEqual(['qel_drafts_anna']);
  });
});

it('texts that waited for a connection when the page closed are a draft at the next start, in their order', async () => {
  session.setPolicy(wide);
  await leave(session.sendText('group', 'Как дела?'));
  place.breakConnection();
  await session.sendText('group', 'Привет');
  await session.sendText('group', 'Это снова я');
  await reopenPage();
  await expect.poll(() => draft()).toBe('Привет\nЭто снова я');

  // The one whose fate is open outlives yet another start.
  await reopenPage();
  await connect();
  await expect.poll(() => draft()).toContain('Как дела?');
});

it('a text that waits in an open page is no draft in another one, until that page closes', async () => {
  const first = session;
  first.setPolicy(wide);
  await leave(first.sendText('group', 'Привет'));
  place.breakConnection();
  await first.sendText('group', 'Как дела?');

  let close = () => {};
  await openPage(new Promise((resolve) => (close = resolve)));
  session.setPolicy(wide);
  await session.sendText('group', 'Ау');
  await acknowledgements.answer(0, { ok: true });
  expect([draft(), place.notices]).toEqual([undefined, []]);
  first.dispose();
  close();
  await expect.poll(() => draft()).toBe('Как дела?');
  expect([placesOf('Привет'), placesOf('Ау')]).toEqual([[], ['qel_unsent_anna']]);
});

it('a text that another page left without an answer returns here, also from a server that is busy at first', async () => {
  await leave(session.sendText('group', 'Привет'));
  session.dispose();
  let close = () => {};
  await openPage(new Promise((resolve) => (close = resolve)));
  await connect();
  refuseHistoryOnce(503);
  close();
  await place.settle();
  expect(draft()).toBeUndefined();
  place.clock.pass(1000);
  await expect.poll(() => draft()).toBe('Привет');
});

it('signing out leaves no text on the device, not even of another open page', async () => {
  const first = session;
  first.setPolicy(wide);
  place.breakConnection();
  await first.sendText('group', 'Привет');
  await openPage(new Promise(() => {}));
  expect(placesOf('Привет')).toHaveLength(1);
  session.logout();
  // Which rooms are groups: no server may call one of them something else at the next sign-in.
  expect(place.storage.names()).toEqual(['qel_room_kinds_anna']);
  first.dispose();
});
