/*
 * Feeds malformed, hostile and borderline values to the normalizers of messages, reactions, polls
 * and rooms, and compares the records that come out. The cases state the contract that screens
 * rely on: a bad field falls back to its default, while its neighbours survive. Polls come first,
 * then message fields, then names and emojis, whose letters need finer rules than a type check.
 */
import { describe, expect, it } from 'vitest';
import { normalizeMessage, normalizeReactions } from './message';
import { normalizePoll } from './poll';
import { normalizeRoom } from './room';

describe('polls from outside', () => {
  it('are repaired', () => {
    // The total is unusable, so it is summed from the repaired options: 1 + 0 + 2 = 3. The option
    // without an id is named after its place in the incoming list, where the dropped duplicate
    // still counts, hence "3".
    const poll = normalizePoll({
      question: 'Когда?',
      isAnonymous: 'да',
      totalVotes: Number.NaN,
      options: [
        { id: 'a', text: 'Завтра', votes: ['u1', 7, null], votedByMe: 1 },
        { id: 'a', text: 'Под тем же именем' },
        { id: 'b', text: { toString: 'x' }, votes: 'u1', votesCount: -5 },
        { text: 'Без имени', votesCount: 2.5 },
        null,
        'строка',
      ],
    });
    expect(poll).toEqual({
      id: '',
      question: 'Когда?',
      options: [
        { id: 'a', text: 'Завтра', votes: ['u1'], votesCount: 1 },
        { id: 'b', text: '', votes: [], votesCount: 0 },
        { id: '3', text: 'Без имени', votes: [], votesCount: 2 },
      ],
      isAnonymous: false,
      isMultiple: false,
      totalVotes: 3,
      closed: false,
    });
  });

  it('are read from JSON text, also from JSON text inside JSON text', () => {
    const text = JSON.stringify({ question: 'Да?', options: 'нет' });
    for (const input of [text, JSON.stringify(text)]) {
      expect(normalizePoll(input)).toMatchObject({ question: 'Да?', options: [] });
    }
  });

  // The last record is an object, but has neither a readable question nor a single option.
  it.each([null, undefined, 5, '', 'текст', '"текст"', '{', [], {}, { question: 5, options: {} }])(
    '%o is none',
    (input) => {
      expect(normalizePoll(input)).toBeNull();
    },
  );
});

describe('messages from outside', () => {
  it('have all fields of their types, whatever arrived', () => {
    // Serves as the expected set of defaults, so this test needn't list each field.
    const empty = normalizeMessage({ id: 'm1' });
    const wild = normalizeMessage({
      id: 'm1',
      type: 'hologram',
      text: { evil: true },
      fileSize: Number.POSITIVE_INFINITY,
      duration: '5',
      reactions: [{ emoji: '👍', userIds: ['u1', 5] }, { count: 1 }, null],
      replyTo: '"{}',
      keyEpoch: 'x',
    });
    // Only the first reaction survives. It carries no count, so the count comes from the user ids
    // that are texts: one of two.
    expect(wild).toEqual({ ...empty, reactions: [{ emoji: '👍', count: 1, userIds: ['u1'] }] });
    expect(normalizeMessage(null)).toEqual({ ...empty, id: '' });
  });

  // The limit is 24 hours, 86400 s: three hours pass, 1e12 becomes 0.
  it.each([
    [7.5, 7.5],
    [3 * 3600, 3 * 3600],
    [1e12, 0],
    [-1, 0],
  ])('take a claimed duration of %d s as %d', (duration, taken) => {
    expect(normalizeMessage({ duration }).duration).toBe(taken);
  });

  // 8.64e15 ms is the last moment a JavaScript Date can represent; one more gives an invalid date.
  it.each([
    [8.64e15, 8.64e15],
    [8.64e15 + 1, 0],
    [-1, 0],
  ])('take the time %d as %d, which a date can hold', (createdAt, taken) => {
    expect(normalizeMessage({ createdAt }).createdAt).toBe(taken);
  });

  // URL parsing strips leading blanks and inner line breaks, so the fourth address has the scheme
  // "javascript:" although a plain prefix check would miss it. A server path passes because it is
  // resolved against an https base.
  it.each([
    ['/uploads/x', '/uploads/x'],
    ['https://media.example/a.png', 'https://media.example/a.png'],
    ['javascript:alert(1)', ''],
    [' java\nscript:alert(1)', ''],
    ['data:text/html,x', ''],
  ])('a file at %j', (fileUrl, expected) => {
    expect(normalizeMessage({ fileUrl }).fileUrl).toBe(expected);
  });
});

describe('names from outside', () => {
  // Direction marks and blank-looking letters must go, yet the joiners inside emojis and Persian
  // words must stay, as must the letters of right-to-left scripts.
  it.each([
    ['a program posing as a document', 'отчёт\u202efdp.exe', 'отчётfdp.exe'],
    ['the same with marks that look harmless', '\u200fpdf\u200f.\u200fexe', 'pdf.exe'],
    ['isolated letters', '\u2067fdp.exe\u2069', 'fdp.exe'],
    ['blanks that push the ending away', `Счёт.pdf${' '.repeat(60)}.exe`, 'Счёт.pdf .exe'],
    ['the same with letters that look blank', `Счёт.pdf${'\u00a0\u200b\u3164\u2800'.repeat(15)}.exe`, 'Счёт.pdf .exe'],
    ['more letters than a page can lay out', 'Ы'.repeat(100_000), 'Ы'.repeat(4096)],
    ['a red heart among words', 'Мы ❤️ Ладогу', 'Мы ❤️ Ладогу'],
    ['Hebrew', 'דוח שנתי (2).pdf', 'דוח שנתי (2).pdf'],
    ['Arabic', 'تقرير ٢٠٢٦.docx', 'تقرير ٢٠٢٦.docx'],
    ['joined emoji and letters', '👨‍👩‍👧 می‌خواهم', '👨‍👩‍👧 می‌خواهم'],
  ])('read as they are: %s', (_, name, expected) => {
    const message = normalizeMessage({ fileName: name, senderDisplayName: name, replyTo: { senderName: name } });
    expect([message.fileName, message.senderDisplayName, message.replyTo?.senderName]).toEqual(Array(3).fill(expected));
    // Without a peer or a display name of its own, a room shows its name.
    expect(normalizeRoom({ name }).displayName).toBe(expected);
    expect(normalizeRoom({ dmPeer: { id: 'anna', displayName: name } }).displayName).toBe(expected);
  });

  // Digits are emoji components too, so "12" fails only for want of a picture, flag letter or
  // keycap mark. Forty thumbs exceed the 32 code points allowed.
  it.each([
    ['a heart with its colour, a family, flags and a keycap', ['❤️', '👨‍👩‍👧‍👦', '🇷🇺', '🏴󠁧󠁢󠁥󠁮󠁧󠁿', '1️⃣', '👍🏽'], true],
    [
      'texts, marks and signs without a picture',
      ['Ш', '12', '🔥 x', '🔥\u0301', '\u202e🔥', '\u200b', '👍'.repeat(40)],
      false,
    ],
  ])('react with emojis only: %s', (_, emojis, areShown) => {
    const shown = normalizeReactions(emojis.map((emoji) => ({ emoji, userIds: ['anna'] })));
    expect(shown.map(({ emoji }) => emoji)).toEqual(areShown ? emojis : []);
  });
});
