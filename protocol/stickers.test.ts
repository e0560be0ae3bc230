/*
 * Checks that sticker packs, limits and import jobs from outside are completed where possible and
 * refused where not.
 */
import { expect, it } from 'vitest';
import { DEFAULT_STICKER_LIMITS, normalizeImportJob, normalizeStickerLimits, normalizeStickerPacks } from './stickers';

it('drops packs and stickers that are unusable, and completes the others', () => {
  // Only the last sticker has both an id and an image; it takes its `packId` from the pack around
  // it.
  const stickers = [null, { id: 'no file' }, { id: 's', imageUrl: '/a', emoji: {} }];
  expect(normalizeStickerPacks([7, { name: 'no id' }, { id: 'p', name: [], stickers }])).toMatchObject([
    { id: 'p', name: '', isOwned: true, stickers: [{ id: 's', packId: 'p', emoji: '' }] },
  ]);
});

it('replaces each unusable limit by its default', () => {
  // Zero counts as unusable, just like a text.
  const limits = normalizeStickerLimits({ maxPacks: 0, maxStickersPerPack: 'many', maxTitleLength: 10 });
  expect(limits).toEqual({ ...DEFAULT_STICKER_LIMITS, maxTitleLength: 10 });
  expect(normalizeStickerLimits(undefined)).toBeNull();
});

it('takes no job of an unknown status', () => {
  expect(normalizeImportJob({ id: 'j', status: 'paused' })).toBeNull();
});
