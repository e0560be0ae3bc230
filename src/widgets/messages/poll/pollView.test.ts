/*
 * Checks what viewPoll makes of a poll for the user "me": whose vote counts as theirs, the rounded
 * shares and whether results show. The answers pass through normalizePoll first, as raw data.
 */
import { expect, test } from 'vitest';
import { normalizePoll } from '../../../../protocol/poll';
import { viewPoll } from './pollView';

function view(answers: object[], closed = false) {
  const options = answers.map((answer, id) => ({ id: `${id}`, ...answer }));
  const poll = normalizePoll({ question: 'Едем?', options, closed });
  if (!poll) throw new Error('Not a poll');
  return viewPoll(poll, 'me');
}

// An explicit votedByMe wins over the list of voters, even when it is false. These polls are open,
// so results show exactly when the vote is mine.
test.each([
  { option: { votes: ['me'] }, isMine: true },
  { option: { votes: ['anna'] }, isMine: false },
  { option: { votes: ['me'], votedByMe: false }, isMine: false },
  { option: { votedByMe: true }, isMine: true },
])('$option is my vote: $isMine', ({ option, isMine }) => {
  expect(view([option])).toMatchObject({ options: [{ votedByMe: isMine }], showsResults: isMine });
});

// Eighths give 12.5 and 87.5, which become 13 and 88, so the shares add up to 101. A null for mine
// equals no index, which leaves every option without a vote of mine.
test.each([
  ['before a vote', [1, 2], null, false, [33, 67], false],
  ['after a vote', [1, 1], 0, false, [50, 50], true],
  ['closed without votes', [0, 0], null, true, [0, 0], true],
  ['halves round up', [1, 7], 1, false, [13, 88], true],
  ['halves that floating point misses', [23, 17], 1, false, [58, 43], true],
])('%s', (_, counts, mine, closed, percents, showsResults) => {
  const answers = counts.map((votesCount, index) => ({ votesCount, votedByMe: index === mine }));
  expect(view(answers, closed)).toMatchObject({ options: percents.map((percent) => ({ percent })), showsResults });
});
