/*
 * Checks what a screen reader is told when a loaded list changes. Each table case compares a new
 * list with the same earlier one, [old, last], and expects the texts in order. Only what stands
 * after the last known message counts as news, less the user's own.
 */
import { expect, test } from 'vitest';
import { write } from '../testing/testConversation';
import { findArrivals } from './arrivals';

const anna = { senderDisplayName: 'Анна' };
const [old, last] = [write('old', anna), write('last', anna)];
/**
 * Four is one more than are read out singly, so together they give a single count.
 */
const many = ['a', 'b', 'c', 'd'].map((id) => write(id, anna));

test.each([
  { when: 'somebody writes', messages: [old, last, write('Едем?', anna)], said: ['Анна: Едем?'] },
  {
    when: 'a voice note comes',
    messages: [last, write('', { ...anna, type: 'voice' })],
    said: ['Анна: 🎤 Голосовое сообщение'],
  },
  { when: 'many come at once', messages: [old, last, ...many], said: ['Новых сообщений: 4'] },
  { when: 'an older page loads', messages: [...many, old, last], said: [] },
  { when: 'one’s own message is there', messages: [old, last, write('mine', { senderId: 'me' })], said: [] },
  { when: 'a message is edited', messages: [old, write('last', { ...anna, text: 'Новый текст' })], said: [] },
  { when: 'the newest is deleted', messages: [old], said: [] },
])('when $when, a screen reader says $said', ({ messages, said }) => {
  const before = { phase: 'ready', messages: [old, last] } as const;
  expect(findArrivals({ phase: 'ready', messages }, before, 'me').map(({ text }) => text)).toEqual(said);
});

test('the history of a chat that opens is no news, but the first message of an empty one is', () => {
  const loaded = { phase: 'ready', messages: [old] } as const;
  expect(findArrivals(loaded, { phase: 'loading', messages: [] }, 'me')).toEqual([]);
  // No known id is found, so findLastIndex gives -1 and the slice starts at 0: the whole list has
  // arrived.
  expect(findArrivals(loaded, { phase: 'ready', messages: [] }, 'me')).toHaveLength(1);
});
