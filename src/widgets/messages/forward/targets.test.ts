/*
 * Pins down which rooms a message may be forwarded to, when its content counts as readable, and
 * what its kind is called. The messages are partial ones passed through `normalizeMessage`, so the
 * helpers get them in the form they expect.
 */
import { expect, test } from 'vitest';
import { PLACEHOLDERS } from '../../../../protocol/crypto/texts';
import { normalizeMessage } from '../../../../protocol/message';
import type { Room } from '../../../../protocol/records';
import { getMessageTypeLabel } from './describe';
import { findTargets, isReadable } from './targets';

test('polls stay out of direct chats, and nothing goes to voice rooms', () => {
  // Only `type` is filled in, because `findTargets` looks at nothing else in a room.
  const rooms = ['dm', 'voice', 'text', 'saved'].map((type) => ({ type }) as Room);
  const typesFor = (type: string) => findTargets(normalizeMessage({ type }), rooms).map((room) => room.type);
  expect(typesFor('text')).toEqual(['dm', 'text', 'saved']);
  expect(typesFor('poll')).toEqual(['text', 'saved']);
});

test('what could not be decrypted is no content', () => {
  // The question is readable and the option is not: one placeholder anywhere makes the whole
  // message unreadable.
  const poll = { question: 'Едем?', options: [{ id: '1', text: PLACEHOLDERS.pollOption }] };
  // A lock typed by a person inside other words does not count as a placeholder.
  expect(isReadable(normalizeMessage({ text: 'Привет 🔒' }))).toBe(true);
  expect(isReadable(normalizeMessage({ text: PLACEHOLDERS.text }))).toBe(false);
  expect(isReadable(normalizeMessage({ type: 'file', fileName: PLACEHOLDERS.fileName }))).toBe(false);
  expect(isReadable(normalizeMessage({ type: 'poll', pollData: poll }))).toBe(false);
});

test.each([
  [{ type: 'video_note', fileName: 'a.webm' }, 'Кружочек'],
  [{ type: 'file', fileName: 'КОТ.GIF' }, 'GIF'],
  [{ type: 'file', fileName: 'a.gifts' }, 'Файл'],
  [{ type: 'file', fileUrl: 'https://a.ru/b.mp4?x=1' }, 'Видео'],
  [{ type: 'file', fileName: 'a.pdf' }, 'Файл'],
  [{ type: 'file', fileName: 'qel_sticker_1__2.webp' }, 'Стикер'],
  [{ type: 'system', text: 'a.png' }, 'Текст'],
])('%j is called "%s"', (message, label) => {
  expect(getMessageTypeLabel(normalizeMessage(message))).toBe(label);
});
