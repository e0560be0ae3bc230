import type { PollData, PollOption } from './records';
import { readCount, readList, readRecord, readText, readTexts } from './untrusted';

/**
 * Any poll from outside as a sound record: a record, its JSON text, or that text in JSON once more.
 * Null when there is nothing to vote on, and the message is then shown as a text.
 */
export function normalizePoll(input: unknown): PollData | null {
  const poll = readRecord(input);
  if (!poll) return null;
  const question = readText(poll.question);
  const options = normalizeOptions(poll.options);
  if (!question && options.length === 0) return null;
  return {
    id: readText(poll.id),
    question,
    options,
    isAnonymous: poll.isAnonymous === true,
    isMultiple: poll.isMultiple === true,
    totalVotes: readCount(poll.totalVotes) ?? options.reduce((sum, option) => sum + option.votesCount, 0),
    closed: poll.closed === true,
  };
}

function normalizeOptions(input: unknown) {
  const options = new Map<string, PollOption & { votesCount: number }>();
  for (const [index, entry] of readList(input).entries()) {
    const option = readRecord(entry);
    if (!option) continue;
    const id = readText(option.id) || String(index);
    // A vote names its answer by this id: a second answer under the same one could never be chosen.
    if (options.has(id)) continue;
    const votes = readTexts(option.votes);
    options.set(id, {
      id,
      text: readText(option.text),
      votes,
      votesCount: readCount(option.votesCount) ?? votes.length,
      ...(typeof option.votedByMe === 'boolean' && { votedByMe: option.votedByMe }),
    });
  }
  return [...options.values()];
}
