import { expect, test } from 'vitest';
import type { Message } from '../../../../protocol/records';
import { standInSession } from '../../testing/standInSession';
import { createVoiceQueues, listVoiceNotes } from './voiceQueue';

const message = (id: string, change: Partial<Message> = {}) =>
  ({ id, type: 'voice', senderId: 'anna', senderDisplayName: 'Анна', duration: 3, ...change }) as Message;

const notes = (roomId: string, ...ids: string[]) =>
  listVoiceNotes(standInSession(), {
    kind: 'chat',
    roomId,
    roomName: 'Поход',
    messages: ids.map((id) => message(id)),
  });

test('a list becomes its notes, each with who speaks', () => {
  const messages = [
    message('1'),
    message('2', { type: 'text' }),
    message('3', { senderDisplayName: '', senderUsername: '', senderId: '' }),
  ];
  const tracks = listVoiceNotes(standInSession(), { kind: 'history', roomId: 'r', roomName: 'Поход', messages });
  // The text message drops out. The third has neither name nor a sender id equal to the session's
  // own, so it gets the general word instead of "Вы".
  expect(tracks.map(({ id, playbackContext, senderName }) => [id, playbackContext, senderName])).toEqual([
    ['history-1', 'history:r', 'Анна'],
    ['history-3', 'history:r', 'Голосовое'],
  ]);
});

test('after a note comes the next one of its list, and after the last one nothing', () => {
  const queues = createVoiceQueues();
  const [first, second] = notes('r', '1', '2');
  if (!first || !second) throw new Error('No notes');
  expect(queues.after(first)).toBeNull();

  queues.set(first.playbackContext, [first, second]);
  // The lookup goes by messageId, which the spread keeps, so a foreign id doesn't matter.
  expect(queues.after({ ...first, id: 'qel-media-7' })).toBe(second);
  expect(queues.after(second)).toBeNull();
  expect(queues.after({ ...first, playbackContext: 'history:r' })).toBeNull();
});

test('ten lists are kept; another one replaces the one that came first', () => {
  const queues = createVoiceQueues();
  // Two notes each: after a single one the answer would be null even for a kept list.
  const lists = Array.from({ length: 11 }, (_, index) => notes(`r${index}`, '1', '2'));
  const isKept = (index: number) => {
    const first = lists[index]?.[0];
    return !!first && queues.after(first) !== null;
  };
  const store = (index: number) => queues.set(`chat:r${index}`, lists[index] ?? []);
  for (let index = 0; index < 10; index += 1) store(index);
  store(0); // stays the oldest
  expect(isKept(0)).toBe(true);
  store(10);
  expect([isKept(0), isKept(1), isKept(10)]).toEqual([false, true, true]);
});
