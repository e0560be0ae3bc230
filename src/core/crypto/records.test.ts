/*
 * Checks sealing and opening against real keys, first for single texts and then for whole messages
 * with their reply and poll. Two keys from different secrets are made once and shared: `key` seals
 * everything, `otherKey` plays a key of the wrong room. The message tests start from seal(), which
 * builds a wire message with all its texts sealed, and then replace single fields to see what is
 * shown, what is locked and what is dropped.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { deriveGroupRoomKey } from '../../../protocol/crypto/derive';
import { decryptString, encryptString, openSealed, sealedLength } from '../../../protocol/crypto/texts';
import type { PollData, WireMessage } from '../../../protocol/records';
import { decryptMessageRecord, decryptPollData, encryptPollData, encryptReply, isMessageUnreadable } from './records';

/**
 * Written out and not taken from PLACEHOLDERS, so a change of the wording fails here.
 */
const LOCKED = '🔒 [Зашифрованное сообщение]';
let key: CryptoKey;
let otherKey: CryptoKey;

beforeAll(async () => {
  [key, otherKey] = await Promise.all([deriveGroupRoomKey('secret-1'), deriveGroupRoomKey('secret-2')]);
});

describe('texts', () => {
  it('come back as they were, also many at once, and look different each time', async () => {
    // A character outside the basic plane, a leading byte order mark, which a TextDecoder drops
    // unless told otherwise, and a text too long to be spread into the arguments of one call.
    const texts = ['П', 'Привет 👋', '\uFEFFс меткой', 'x'.repeat(100_000), ...'abcdefgh'];
    const sealed = await Promise.all(texts.map((text) => encryptString(key, text)));
    for (const [index, text] of texts.entries()) {
      // The 16 characters of Base64 after the version hold 12 bytes.
      expect(sealed[index]).toMatch(/^e2ee:v1:[\w+/]{16}:[\w+/]+={0,2}$/);
      expect(sealed[index]).toHaveLength(sealedLength(text));
      // Equal texts must not give equal results, or stored messages would show which of them say
      // the same.
      expect(sealed[index]).not.toBe(await encryptString(key, text));
    }
    expect(await Promise.all(sealed.map((text) => decryptString(key, text)))).toEqual(texts);
    expect(await Promise.all(sealed.map((text) => openSealed(key, text)))).toEqual(texts);
    // Nothing is sealed for an empty text, so an empty field stays empty and never turns into a
    // placeholder.
    expect(await encryptString(key, '')).toBe('');
  });

  it('that can not be opened become a placeholder, and never a secret', async () => {
    const sealed = await encryptString(key, 'тайна');
    // All three still look sealed: one with a changed ending, one that is not Base64, one with two
    // empty parts. decryptString answers with the placeholder, openSealed with null.
    const damaged = [`${sealed.slice(0, -6)}AAAA==`, 'e2ee:v1:*:*', 'e2ee:v1::'];
    expect(await decryptString(otherKey, sealed)).toBe(LOCKED);
    expect(await decryptString(null, sealed)).toBe(LOCKED);
    for (const text of damaged) {
      expect(await decryptString(key, text)).toBe(LOCKED);
      expect(await openSealed(key, text)).toBeNull();
    }
  });

  // The last text has the prefix but one part where two belong, so it counts as ordinary text and
  // comes back unchanged, unlike 'e2ee:v1::' above.
  it.each([undefined, null, '', 'из старой программы', 'e2ee:v1:одна часть'])('never sealed: %s', async (text) => {
    expect(await decryptString(key, text)).toBe(text ?? '');
    expect(await openSealed(key, text)).toBeNull();
  });
});

describe('messages', () => {
  const poll: PollData = {
    id: 'poll_1',
    question: 'Когда?',
    options: [{ id: 'a', text: 'Завтра', votes: ['u1'], votesCount: 1, votedByMe: true }],
    isAnonymous: false,
    isMultiple: false,
    totalVotes: 1,
    closed: false,
  };

  // The reply is turned into JSON once and the poll twice, so opening the message also proves that
  // both forms are unpacked.
  async function seal(sealedName = 'отчёт.pdf'): Promise<WireMessage> {
    const [text, fileName, fileMime, forwardedFrom] = await Promise.all(
      ['Подпись', sealedName, 'application/pdf', 'Борис'].map((field) => encryptString(key, field)),
    );
    return {
      id: 'm1',
      roomId: 'r1',
      text,
      fileName,
      fileMime,
      forwardedFrom,
      fileUrl: '/uploads/x',
      replyTo: JSON.stringify(await encryptReply(key, { id: 'm0', senderName: 'Анна', text: 'Где?' })),
      pollData: JSON.stringify(JSON.stringify(await encryptPollData(key, poll))),
    } as WireMessage;
  }

  it('have file names that read as they are', async () => {
    // Browsers leave out what stands behind the ending.
    const message = await decryptMessageRecord(key, await seal('отчёт\u202efdp\u3000\u3000.exe. .'));
    // The direction mark U+202E, which would show the letters after it from right to left, is
    // gone, two wide spaces became one plain space, and the ". ." at the end is cut, so the real
    // ending .exe stands last.
    expect(message.fileName).toBe('отчётfdp .exe');
  });

  it('open with their key', async () => {
    const message = await decryptMessageRecord(key, await seal());
    expect(message).toMatchObject({
      text: 'Подпись',
      fileName: 'отчёт.pdf',
      fileMime: 'application/pdf',
      forwardedFrom: 'Борис',
      replyTo: { id: 'm0', senderName: 'Анна', text: 'Где?' },
      pollData: poll,
    });
    expect(isMessageUnreadable(message)).toBe(false);
  });

  it('show what is locked when there is no key, and what was never sealed', async () => {
    // The reply's id and the vote count were never sealed, so they show without a key as well.
    const message = await decryptMessageRecord(null, { ...(await seal()), text: 'открыто' });
    expect(message).toMatchObject({
      text: 'открыто',
      fileName: '🔒 Зашифрованный файл',
      fileMime: 'application/octet-stream',
      forwardedFrom: '🔒 Скрыто',
      replyTo: { id: 'm0', senderName: '🔒 Отправитель', text: LOCKED },
      pollData: { question: '🔒 [Зашифрованный опрос]', options: [{ text: '🔒 Вариант ответа', votesCount: 1 }] },
    });
    expect(isMessageUnreadable(message)).toBe(true);
  });

  it('ask for another key when a single field stays locked', async () => {
    const wire = await seal();
    const plain = {
      ...wire,
      text: 'a',
      fileName: 'b',
      fileMime: 'c/d',
      forwardedFrom: null,
      replyTo: null,
      pollData: null,
    };
    for (const field of ['text', 'fileName', 'fileMime', 'forwardedFrom', 'replyTo', 'pollData'] as const) {
      // One sealed field among plain ones. The names are tidied after decryption, so this also
      // proves that a placeholder is still recognised afterwards.
      const message = await decryptMessageRecord(otherKey, { ...plain, [field]: wire[field] });
      expect(isMessageUnreadable(message), field).toBe(true);
    }
    expect(isMessageUnreadable(await decryptMessageRecord(otherKey, plain))).toBe(false);
  });

  it('seal a poll without options as one with an empty list', async () => {
    // The type forbids this, but without the fallback in encryptPollData the missing list would
    // throw.
    const sealed = await encryptPollData(key, { ...poll, options: undefined as never });
    expect(await decryptPollData(key, sealed)).toEqual({ ...poll, options: [] });
  });

  it('survive replies and polls that make no sense', async () => {
    // A broken reply or poll becomes null by itself and does not take the caption with it.
    const message = await decryptMessageRecord(key, { ...(await seal()), replyTo: '{"id":', pollData: '[1,2]' });
    expect(message).toMatchObject({ text: 'Подпись', replyTo: null, pollData: null });
    expect(await decryptPollData(key, 'опрос')).toBeNull();
  });
});
