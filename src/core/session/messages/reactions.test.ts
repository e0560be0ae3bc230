/*
 * Runs a whole session against a simulated server and watches the reactions of one message while
 * taps are unanswered. The answers to `message:reaction` are held, so each test decides when they
 * come and what they say; the number given to `taps.answer` is the place of the send in order,
 * starting with 0. Events with a new list can be slipped in between. What counts is the list in
 * the store, which has pending taps laid over what the server has confirmed.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Reaction } from '../../../../protocol/records';
import { Unreachable } from '../../failure';
import { createSession } from '../assembly/createSession';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeMessage, makeRoom } from '../testing/testRecords';

const by = (...userIds: string[]): Reaction => ({ emoji: '👍', count: userIds.length, userIds });

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
/** The server's answers to taps. */
let taps: ReturnType<typeof place.hold>;

beforeEach(async () => {
  place = await createQuietPlace(anna);
  taps = place.hold('message:reaction');
  place.answers.set('/api/rooms', () => ({ rooms: [makeRoom('group')] }));
  session = createSession(place.environment, compact);
  await session.start();
  place.connect();
});
afterEach(() => session.dispose());

const shown = () => session.store.getState().open?.messages[0]?.reactions;
const tap = () => session.toggleReaction('m1', '👍');
/**
 * The rejection is an ordinary `Error`; `send` turns it into `Unreachable`, which tells silence
 * from a refusal.
 */
const timeOut = () => taps.answer(0, Promise.reject(new Error('operation has timed out')));

/** Anna looks at a message that Boris likes. */
async function openMessage(reactions = [by('boris')]) {
  place.answers.set('/api/rooms/group/messages', () => ({ messages: [makeMessage('m1', { reactions })] }));
  session.setOpenRoom('group');
  // The room loads in the background. A tap before the message is there would find nothing and
  // return without a trace.
  await expect.poll(() => shown()).toEqual(reactions);
}

async function receive(...reactions: Reaction[]) {
  place.receive('message:reactions-updated', { messageId: 'm1', roomId: 'group', reactions });
  await place.settle();
}

// In the last row Anna was the only one, so the whole reaction disappears instead of staying with
// a count of 0.
it.each([
  { before: [], after: [by('anna')] },
  { before: [by('boris')], after: [by('boris', 'anna')] },
  { before: [by('boris', 'anna')], after: [by('boris')] },
  { before: [by('anna')], after: [] },
])('a tap turns $before into $after', async ({ before, after }) => {
  await openMessage(before);
  // No answer comes in this test, so the tap is not awaited. The list must have changed before
  // `toggleReaction` first waits for anything.
  void tap();
  expect(shown()).toEqual(after);
});

it('shows a tap at once and takes it back when the server refuses', async () => {
  await openMessage();
  // The error is caught at once and becomes the value of the promise. Otherwise the rejection
  // would be unhandled while the test awaits the answer.
  const tapped = tap().catch((error) => error);
  expect(shown()).toEqual([by('boris', 'anna')]);
  await taps.answer(0, { ok: false, error: 'Нельзя' });
  expect(await tapped).toMatchObject({ message: 'Нельзя' });
  expect(await tapped).not.toBeInstanceOf(Unreachable);
  expect(shown()).toEqual([by('boris')]);
});

it('takes a tap back when the server stays silent', async () => {
  await openMessage();
  const tapped = tap().catch((error) => error);
  await timeOut();
  expect(await tapped).toMatchObject({ message: 'Не удалось поставить реакцию' });
  expect(await tapped).toBeInstanceOf(Unreachable);
  expect(shown()).toEqual([by('boris')]);
});

// The event makes Anna's reaction part of the confirmed list. When the acknowledgement then times
// out, that list already agrees with the tap, so `tapped` resolves and nothing is taken back.
it('keeps a tap that an event has confirmed, also without an acknowledgement', async () => {
  await openMessage();
  const tapped = tap();
  await receive(by('boris', 'anna'));
  await timeOut();
  await tapped;
  expect(shown()).toEqual([by('boris', 'anna')]);
});

// After the silence the list shows only Boris again, so the second tap also means `isOn: true`.
// The server then answers without Anna, as if it had toggled off a first tap that did arrive. That
// contradicts the tap, so it is sent once more: three sends for two taps.
it('a second tap after silence means the same, also to a server that takes back what it has', async () => {
  await openMessage();
  const first = tap().catch(() => undefined);
  await timeOut();
  await first;
  const second = tap();
  expect(place.sent.slice(-2)).toMatchObject(Array(2).fill({ payload: { emoji: '👍', isOn: true } }));
  await taps.answer(1, { ok: true, reactions: [by('boris')] });
  await taps.answer(2, { ok: true, reactions: [by('boris', 'anna')] });
  await second;
  expect(shown()).toEqual([by('boris', 'anna')]);
  expect(taps.count()).toBe(3);
});

it('without a channel, requests cannot overtake each other, nor the tap after them', async () => {
  await openMessage();
  const requests = place.hold('/api/messages/m1/reactions');
  place.breakConnection();
  // On, off and, after the connection is back, on again. The first goes as a request, because
  // there is no channel when its turn comes. The other two wait for it and choose their way only
  // then, so both use the channel: one request and two sends.
  const tapped = [tap(), tap()];
  place.connect();
  tapped.push(tap());
  await requests.answer(0, { reactions: [by('boris', 'anna')] });
  await taps.answer(0, { ok: true, reactions: [by('boris')] });
  await taps.answer(1, { ok: true, reactions: [by('boris', 'anna')] });
  await Promise.all(tapped);
  expect([requests.count(), taps.count()]).toEqual([1, 2]);
  expect(shown()).toEqual([by('boris', 'anna')]);
});

// The first answer includes Anna, but the second tap, which removes her, is still pending and is
// laid over it. The late event is treated the same way, so she never reappears between the two
// answers.
it('does not flicker when the answer to the first of two taps comes late', async () => {
  await openMessage();
  const tapped = [tap(), tap()];
  await taps.answer(0, { ok: true, reactions: [by('boris', 'anna')] });
  await tapped[0];
  expect(shown()).toEqual([by('boris')]);
  await receive(by('boris', 'anna'));
  expect(shown()).toEqual([by('boris')]);
  await taps.answer(1, { ok: true, reactions: [by('boris')] });
  await tapped[1];
  expect(shown()).toEqual([by('boris')]);
});
