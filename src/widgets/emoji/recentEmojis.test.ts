/*
 * Checks the recent emojis against a storage in memory: order, limit and separate lists per
 * person, then unreadable contents and a storage that refuses to write.
 */
import { expect, test } from 'vitest';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { loadRecentEmojis, saveRecentEmoji } from './recentEmojis';

test('the latest 24 stay, each once, and each person has their own', () => {
  const storage = createMemoryStorage();
  // 25 letters, one more than the limit: 'a', the oldest, drops out and 'y' leads.
  const letters = [...'abcdefghijklmnopqrstuvwxy'];
  for (const letter of letters) saveRecentEmoji(storage, 'anna', letter);
  expect(loadRecentEmojis(storage, 'anna')).toEqual(letters.toReversed().slice(0, 24));

  const recent = saveRecentEmoji(storage, 'anna', 'm');
  // 'm' was already in the list, so it moves to the front instead of standing there twice.
  expect(recent.slice(0, 2)).toEqual(['m', 'y']);
  expect(recent.filter((emoji) => emoji === 'm')).toHaveLength(1);

  expect(loadRecentEmojis(storage, 'boris')).toEqual([]);
  saveRecentEmoji(storage, undefined, 'z');
  // Without a user id the name has no suffix. Loading for 'boris' has written nothing.
  expect(storage.names()).toEqual(['qel_recent_emojis_anna', 'qel_recent_emojis']);
});

test('damaged lists and a full storage do no harm', () => {
  const stored = (text: string) => loadRecentEmojis(createMemoryStorage({ qel_recent_emojis_me: text }), 'me');
  expect(stored('not json')).toEqual([]);
  expect(stored('{"a":1}')).toEqual([]);
  expect(stored('["🔥",1,null]')).toEqual(['🔥']);

  const setItem = () => {
    throw new Error('full');
  };
  // The write throws, yet the caller still gets the new list.
  expect(saveRecentEmoji({ ...createMemoryStorage(), setItem }, 'me', '🔥')).toEqual(['🔥']);
});
