/*
 * Runs roomSubtitle over a table of rooms and last messages and compares the line a person would
 * read. Each row gives only the fields that matter to it; the test body fills in the rest, so that
 * rows may omit sender, file and poll fields. The returned sender, sign and text are then joined
 * into one string, which also serves as the test's name.
 */
import { expect, it } from 'vitest';
import type { Message, PollData, Room } from '../../../protocol/records';
import { roomSubtitle } from './roomSubtitle';

const group: Partial<Room> = { type: 'text' };
const direct: Partial<Room> = { type: 'dm' };
const text: Partial<Message> = { type: 'text', text: 'Привет' };
const poll = { question: 'Едем?' } as PollData;
/**
 * Three participants without a bot mark, which yield the "3 чел." of the first row; the second
 * row's lone bot yields no call.
 */
const callers = [{}, {}, {}] as Room['voiceParticipants'];

it.each<[shown: string, room: Partial<Room>, message: Partial<Message> | null]>([
  ['📞 Идёт звонок • 3 чел.', { ...group, voiceParticipants: callers }, text],
  ['Привет', { ...direct, voiceParticipants: [{ isBot: true }] as Room['voiceParticipants'] }, text],
  ['В сети', { ...direct, online: true }, null],
  ['Нет сообщений', direct, null],
  ['Личные заметки', { type: 'saved' }, null],
  ['Анна: Привет', group, text],
  ['Привет', group, { ...text, senderDisplayName: '' }],
  ['Привет', direct, text],
  ['Вы: Привет', direct, { ...text, senderId: 'me' }],
  ['Вы: 🎤 Голосовое', direct, { type: 'voice', senderId: 'me' }],
  ['📹 Видеосообщение', direct, { type: 'video_note' }],
  ['📊 Едем?', direct, { ...text, pollData: poll }],
  ['📊 Опрос', direct, { type: 'poll' }],
  ['✨ Стикер', direct, { type: 'file', fileName: 'qel_sticker_1.webp', fileMime: 'image/webp' }],
  ['🖼️ Фото', direct, { type: 'file', fileName: 'озеро.jpg', fileMime: 'image/jpeg' }],
  ['📎 маршрут.pdf', direct, { type: 'file', fileName: 'маршрут.pdf', fileMime: 'application/pdf' }],
  ['📎 Файл', direct, { type: 'file' }],
  ['🔒 Зашифровано', direct, { ...text, text: '' }],
  ['🔒 [Зашифрованное сообщение]', direct, { ...text, text: '🔒 [Зашифрованное сообщение]' }],
])('%s', (shown, room, message) => {
  // The default author is Анна, not "me", so a group row reads "Анна: Привет" unless it overrides
  // the sender.
  const blank = { senderId: 'anna', senderDisplayName: 'Анна', text: '', fileName: '', fileMime: '', pollData: null };
  const lastMessage = message && ({ ...blank, ...message } as Message);
  const { sender, sign, text } = roomSubtitle({ voiceParticipants: [], ...room, lastMessage } as unknown as Room, 'me');
  // An empty sender adds neither name nor colon, and a missing sign adds no space.
  expect((sender && `${sender}: `) + (sign ? `${sign} ` : '') + text).toBe(shown);
});
