import { expect, test } from 'vitest';
import { normalizePoll } from '../../../../protocol/poll';
import { viewPoll } from './pollView';

function view(...options: object[]) {
  const poll = normalizePoll({ question: 'Едем?', options: options.map((option, id) => ({ id: `${id}`, ...option })) });
  if (!poll) throw new Error('Not a poll');
  return viewPoll(poll, 'me');
}

test.each([
  { option: { votes: ['me'] }, isMine: true },
  { option: { votes: ['anna'] }, isMine: false },
  { option: { votes: ['me'], votedByMe: false }, isMine: false },
  { option: { votedByMe: true }, isMine: true },
])('$option is my vote: $isMine', ({ option, isMine }) => {
  expect(view(option)).toMatchObject({ options: [{ votedByMe: isMine }], showsResults: isMine });
});
