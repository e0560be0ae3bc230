import { expect, test } from 'vitest';
import { buildPoll, emptyForm, findMissing } from './newPoll';
import { viewPoll } from './pollView';

const fill = (question: string, ...answers: string[]) => ({
  ...emptyForm,
  question,
  answers: answers.map((text, key) => ({ key, text })),
});

test('empty answers are left out, and ids follow the rest', () => {
  const poll = buildPoll(fill(' Едем? ', 'А', ' ', ' Б '), 5);
  expect(poll.question).toBe('Едем?');
  expect(poll.options.map(({ id, text }) => [id, text])).toEqual([
    ['opt_5_0', 'А'],
    ['opt_5_1', 'Б'],
  ]);
  expect(poll.id).toMatch(/^poll_5_[a-z0-9]+$/);
});

test('a poll needs a question and two answers', () => {
  expect(findMissing(fill('  ', 'А', 'Б'))).toBe('Введите вопрос для опроса');
  expect(findMissing(fill('Едем?', 'А', ' '))).toBe('Укажите как минимум 2 варианта ответа');
  expect(findMissing(fill('Едем?', 'А', 'А'))).toBeNull();
});

test.each([
  ['before a vote', [1, 2], null, false, [33, 67], false],
  ['after a vote', [1, 1], 0, false, [50, 50], true],
  ['closed without votes', [0, 0], null, true, [0, 0], true],
  ['halves round up', [1, 7], 1, false, [13, 88], true],
  ['halves that floating point misses', [23, 17], 1, false, [58, 43], true],
])('%s', (_, counts, mine, closed, percents, showsResults) => {
  const poll = buildPoll(fill('Едем?', 'А', 'Б'));
  const options = poll.options.map((option, index) => ({
    ...option,
    votesCount: counts[index] ?? 0,
    votedByMe: index === mine,
  }));
  const view = viewPoll({ ...poll, options, closed }, 'me');
  expect(view.options.map((option) => option.percent)).toEqual(percents);
  expect(view.showsResults).toBe(showsResults);
});
