/*
 * Checks the preview line against a table of rooms and expected texts. A row names just the fields
 * that matter to it, `makeRoom` supplies the rest, and sign and text are joined so that one string
 * covers both. The table runs with the chat closed; the open chat has its own test.
 */
import { expect, it } from 'vitest';
import type { Message, Room } from '../../../protocol/records';
import { makeMessage, makeRoom } from '../../core/session/testing/testRecords';
import { roomPreview } from './roomPreview';

/**
 * The given fields are spread last, so a row can replace the empty text.
 */
const last = (fields: Partial<Message>) => ({ lastMessage: makeMessage('m1', { text: '', ...fields }) });
/**
 * With an empty MIME type by default, "photo.JPG" has to be recognised by its name.
 */
const file = (fields: Partial<Message>) => last({ type: 'file', fileMime: '', ...fields });
/**
 * Three participants, one of them a bot: the expected count is 2.
 */
const callers = [{}, {}, { isBot: true }] as Room['voiceParticipants'];

it.each<[Partial<Room>, string]>([
  [{ type: 'voice', voiceParticipants: callers }, 'В голосовом канале: 2 чел.'],
  [{ type: 'voice', ...last({ text: 'Привет' }) }, 'Голосовой канал'],
  [{ voiceParticipants: callers, ...last({ text: 'Привет' }) }, 'Привет'],
  [{ type: 'dm', online: true }, 'В сети'],
  [{ type: 'dm', online: false }, 'Нет сообщений'],
  [last({ type: 'video_note' }), '📹 Видеосообщение (кружочек)'],
  [last({ type: 'voice' }), '🎤 Голосовое сообщение'],
  [file({ fileName: 'qel_sticker_cat.webp', fileMime: 'image/webp' }), '✨ Стикер'],
  [file({ fileName: 'photo.JPG' }), '🖼️ Фотография'],
  [file({ fileMime: 'image/heic', text: 'Ладога' }), '🖼️ Ладога'],
  [file({ fileName: 'карта.pdf' }), '📎 Файл: карта.pdf'],
  [file({ fileName: 'карта.pdf', text: 'Маршрут' }), '📎 Маршрут'],
])('the preview of a room, case %#', (fields, expected) => {
  const { sign, text } = roomPreview(makeRoom('room', fields), false);
  expect(sign ? `${sign} ${text}` : text).toBe(expected);
});

it("an empty text gives way to the peer's presence only in the open chat", () => {
  const room = makeRoom('room', { type: 'dm', online: true, ...last({}) });
  expect(roomPreview(room, true)).toEqual({ text: 'В сети', tone: 'online' });
  expect(roomPreview(room, false)).toEqual({ text: '' });
});
