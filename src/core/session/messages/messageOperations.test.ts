/*
 * Runs votes on a poll through a whole session whose server is simulated. Each test starts with a
 * group open and its one poll loaded, with "yes" not chosen. Requests to vote stay unanswered
 * until the test answers them by their index, which lets it place events and further presses in
 * between. What counts is the state of the store and the `isOn` that was sent.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { PollData } from '../../../../protocol/records';
import { createSession } from '../assembly/createSession';
import { compact } from '../layoutPolicy';
import type { Session } from '../session';
import { createQuietPlace } from '../testing/quietPlace';
import { anna, makeMessage, makeRoom } from '../testing/testRecords';

const PLACE = { messageId: 'm1', roomId: 'group' };

let place: Awaited<ReturnType<typeof createQuietPlace>>;
let session: Session;
/** The server's answers to votes. */
let votes: ReturnType<typeof place.hold>;

beforeEach(async () => {
  place = await createQuietPlace(anna);
  votes = place.hold('/api/polls/vote');
  const poll = makeMessage('m1', { type: 'poll', pollData: pollWith(false) });
  place.answers.set('/api/rooms', () => ({ rooms: [makeRoom('group')] }));
  place.answers.set('/api/rooms/group/messages', () => ({ messages: [poll] }));
  session = createSession(place.environment, compact);
  await session.start();
  place.connect();
  session.setOpenRoom('group');
  // Undefined until the room's messages are there, so this waits for the poll to load and not just
  // for a missing vote.
  await expect.poll(isChosen).toBe(false);
});
afterEach(() => session.dispose());

/**
 * Only the option's own count follows the flag; `totalVotes` stays 0 either way.
 */
function pollWith(votedByMe: boolean): PollData {
  const options = [{ id: 'yes', text: 'Да', votes: [], votesCount: Number(votedByMe), votedByMe }];
  return { id: 'p', question: 'Едем?', options, isAnonymous: true, isMultiple: false, totalVotes: 0, closed: false };
}
const isChosen = () => session.store.getState().open?.messages[0]?.pollData?.options[0]?.votedByMe;
const vote = () => session.votePoll('p', 'yes', PLACE);

it('a vote that an event has shown is no failure, although its answer is missing', async () => {
  const voted = vote();
  place.receive('poll:updated', { ...PLACE, pollId: 'p', pollData: pollWith(true) });
  await place.settle();
  // Fails only after the event has been taken in. If the vote still counted as failed, awaiting
  // `voted` would throw.
  await votes.answer(0, Promise.reject(new TypeError('fetch failed')));
  await voted;
  expect(isChosen()).toBe(true);
});

it('a server that only changes over is asked again when it has taken an earlier vote back', async () => {
  const voted = vote();
  // The answer leaves "yes" unchosen although `isOn: true` was asked for, so the same request must
  // go out once more.
  await votes.answer(0, { poll: pollWith(false) });
  await expect.poll(votes.count).toBe(2);
  await votes.answer(1, { poll: pollWith(true) });
  await voted;
  expect(isChosen()).toBe(true);
  expect(place.sentTo('/api/polls/vote')).toMatchObject(Array(2).fill({ optionId: 'yes', isOn: true }));
});

it('a second press before the answer, as after coming back to the chat, repeats the vote and takes nothing back', async () => {
  const presses = [vote(), vote()];
  await place.settle();
  // The second press waits for the first one's answer. Both must send `isOn: true`: a toggle
  // worked out from the first answer would send false.
  expect(votes.count()).toBe(1);
  await votes.answer(0, { poll: pollWith(true) });
  await expect.poll(votes.count).toBe(2);
  await votes.answer(1, { poll: pollWith(true) });
  await Promise.all(presses);
  expect(place.sentTo('/api/polls/vote')).toMatchObject(Array(2).fill({ optionId: 'yes', isOn: true }));
});

it('whoever returns to the old answer before the new one shows keeps the old one', async () => {
  place.receive('poll:updated', { ...PLACE, pollId: 'p', pollData: pollWith(true) });
  await expect.poll(isChosen).toBe(true);
  const presses = [session.votePoll('p', 'no', PLACE), vote()];
  await votes.answer(0, { poll: pollWith(false) });
  await expect.poll(votes.count).toBe(2);
  // "yes" still shows as chosen when it is pressed, yet it must be sent as on, because the press
  // for "no" is still under way.
  expect(place.sentTo('/api/polls/vote')).toMatchObject(['no', 'yes'].map((optionId) => ({ optionId, isOn: true })));
  await votes.answer(1, { poll: pollWith(true) });
  await Promise.all(presses);
  // Alone, the next press takes the answer back.
  const taken = vote();
  await votes.answer(2, { poll: pollWith(false) });
  await taken;
  expect(isChosen()).toBe(false);
});
