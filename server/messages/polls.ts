/*
 * Takes votes, closes polls and decides what each reader sees of them. A poll lives as JSON inside
 * its message: findPoll parses it, the route changes the parsed object, and savePoll writes it
 * back whole and sends each member a view from pollFor. New polls come in another way, through
 * readPoll, which sendMessage calls before it stores the message.
 */
import { MAX_MESSAGE_TEXT } from '../../protocol/limits';
import type { PollData } from '../../protocol/records';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { isTooComplex } from '../base/json';
import { badRequest, clash, notFound } from '../base/refusal';
import { memberIds, requireManager, requireMember } from '../people/members';
import type { MessageRow } from './messageRecords';

/** As it is stored with its message: each option with the people who chose it. */
export interface Poll {
  id: string;
  question: string;
  options: { id: string; text: string; votes: string[] }[];
  isAnonymous: boolean;
  isMultiple: boolean;
  closed: boolean;
}

const MAX_OPTIONS = 100;

export function polls(server: Server): void {
  const { database, http, events } = server;

  /** Option ids repeat in forwarded copies, so the message says which poll is meant. */
  function findPoll(body: Fields): { message: MessageRow; poll: Poll } {
    const message = database.get<MessageRow>('SELECT * FROM messages WHERE id = ?', body.id('messageId'));
    if (!message?.poll) throw notFound('Опрос не найден');
    return { message, poll: JSON.parse(message.poll) };
  }

  // The stored JSON keeps the names of all voters, even in an anonymous poll. What leaves the
  // server goes through pollFor, separately for each member, because votedByMe differs between
  // them.
  function savePoll({ id: messageId, roomId }: MessageRow, poll: Poll, callerId: string) {
    const stored = JSON.stringify(poll);
    const view = (userId: string) => ({ pollId: poll.id, messageId, roomId, pollData: pollFor(poll, userId) });
    database.run('UPDATE messages SET poll = ? WHERE id = ?', stored, messageId);
    events.sendEach(memberIds(server, roomId), 'poll:updated', (userId) => [view(userId)]);
    return { poll: pollFor(poll, callerId), messageId, roomId };
  }

  http.post('/api/polls/vote', async ({ caller, body }) => {
    const vote = new Fields(body);
    const { message, poll } = findPoll(vote);
    requireMember(server, message.roomId, caller);
    if (poll.closed) throw clash('Опрос закрыт');
    castVote(poll, vote, caller.id);
    return savePoll(message, poll, caller.id);
  });

  http.post('/api/polls/close', async ({ caller, body }) => {
    const { message, poll } = findPoll(new Fields(body));
    // The author may close the poll as a plain member, but has to be one still. Anybody else must
    // be a manager of the room. Closing a closed poll again changes nothing in it.
    if (message.senderId === caller.id) requireMember(server, message.roomId, caller);
    else requireManager(server, message.roomId, caller);
    poll.closed = true;
    return savePoll(message, poll, caller.id);
  });
}

/** Where only one answer may be chosen, a vote moves. */
function castVote(poll: Poll, vote: Fields, userId: string): void {
  const optionId = vote.id('optionId');
  const chosen = poll.options.find((option) => option.id === optionId);
  if (!chosen) throw notFound('Вариант ответа не найден');
  const isOn = vote.isOn(chosen.votes.includes(userId));
  for (const option of poll.options) {
    // The chosen option loses the person's vote in any case, so the push below cannot enter them
    // twice. With a single answer, moving from A to B clears both and then adds to B. With several
    // answers, or when a vote is taken back, the other options stay as they are.
    if (option === chosen || (isOn && !poll.isMultiple)) option.votes = option.votes.filter((id) => id !== userId);
  }
  if (isOn) chosen.votes.push(userId);
}

/**
 * Anonymous polls hide the voters but keep the counts and the reader's own choice. totalVotes
 * counts people, not votes: with [u1, u2] on one option and [u1] on another, the counts are 2 and
 * 1, the total 2.
 */
export function pollFor(poll: Poll, userId: string): PollData {
  return {
    id: poll.id,
    question: poll.question,
    options: poll.options.map(({ id, text, votes }) => ({
      id,
      text,
      votes: poll.isAnonymous ? [] : votes,
      votesCount: votes.length,
      votedByMe: votes.includes(userId),
    })),
    isAnonymous: poll.isAnonymous,
    isMultiple: poll.isMultiple,
    totalVotes: new Set(poll.options.flatMap((option) => option.votes)).size,
    closed: poll.closed,
  };
}

/** A new poll from its sender's JSON text. Votes and closing are the server's. */
export function readPoll(json: string): Poll {
  const sent = new Fields(parse(json));
  const options = sent
    .list('options')
    .map((option) => ({ id: option.id('id'), text: option.text('text', MAX_MESSAGE_TEXT), votes: [] }));
  // Votes find their option by id, so with a repeated id the second option could not be chosen.
  // Ids a, b, a make a set of 2 for 3 options, and the poll is refused.
  const ids = new Set(options.map((option) => option.id));
  if (options.length === 0 || options.length > MAX_OPTIONS || ids.size < options.length)
    throw badRequest('Неверный опрос');
  // Built field by field, so votes or a closed state in the sent JSON are dropped. The two flags
  // count just when they are a real true, not the text "true".
  return {
    id: sent.id('id'),
    question: sent.text('question', MAX_MESSAGE_TEXT),
    options,
    isAnonymous: sent.value('isAnonymous') === true,
    isMultiple: sent.value('isMultiple') === true,
    closed: false,
  };
}

function parse(json: string): unknown {
  // Measured before parsing, as the text comes straight from the sender.
  if (isTooComplex(json)) throw badRequest('Неверный опрос');
  try {
    return JSON.parse(json);
  } catch {
    throw badRequest('Неверный опрос');
  }
}
