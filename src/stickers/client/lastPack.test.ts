/*
 * Checks the order in which the picker chooses the pack to open.
 */
import { expect, it } from 'vitest';
import { normalizeStickerPacks } from '../../../protocol/stickers';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { createLastPack } from './lastPack';

const packs = normalizeStickerPacks([{ id: 'empty' }, { id: 'filled', stickers: [{ id: 's', imageUrl: '/a' }] }]);

it.each([
  ['the remembered pack', 'empty', packs, 'empty'],
  ['else the first with stickers', 'gone', packs, 'filled'],
  ['else the first', 'gone', packs.slice(0, 1), 'empty'],
  ['else none', 'gone', [], null],
])('opens %s', (_, storedId, list, expected) => {
  // One instance writes and another reads, so the id has to pass through the storage. "gone" is in
  // no list and leads to the fallbacks.
  const storage = createMemoryStorage();
  createLastPack(storage).writeStoredPackId(storedId);
  expect(createLastPack(storage).pickInitialPackId(list)).toBe(expected);
});
