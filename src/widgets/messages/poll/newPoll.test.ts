/*
 * Checks how a filled form becomes a poll and what keeps it from being sent.
 */
import { expect, test } from 'vitest';
import { buildPoll, emptyForm, findMissing } from './newPoll';

const fill = (question: string, ...answers: string[]) => ({
  ...emptyForm,
  question,
  answers: answers.map((text, key) => ({ key, text })),
});

test('empty answers are left out, and ids follow the rest', () => {
  // The time is passed in as 5, which makes the option ids predictable. The blank line uses up no
  // number, so the third line becomes `opt_5_1`.
  const poll = buildPoll(fill(' Едем? ', 'А', ' ', ' Б '), 5);
  expect(poll.question).toBe('Едем?');
  expect(poll.options.map(({ id, text }) => [id, text])).toEqual([
    ['opt_5_0', 'А'],
    ['opt_5_1', 'Б'],
  ]);
  // The ending is random, so only its shape is checked.
  expect(poll.id).toMatch(/^poll_5_[a-z0-9]+$/);
});

test('a poll needs a question and two answers', () => {
  expect(findMissing(fill('  ', 'А', 'Б'))).toBe('Введите вопрос для опроса');
  expect(findMissing(fill('Едем?', 'А', ' '))).toBe('Укажите как минимум 2 варианта ответа');
  // Two equal answers pass: filled lines are counted, not different ones.
  expect(findMissing(fill('Едем?', 'А', 'А'))).toBeNull();
});
