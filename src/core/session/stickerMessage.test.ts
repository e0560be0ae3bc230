/*
 * Checks that a sticker is recognised by its file name, that the name built for it yields the pack
 * id again, and that type and name together decide how it plays.
 */
import { expect, test } from 'vitest';
import { buildStickerFileName, extractStickerPackId, getStickerKind, isStickerMessage } from './stickerMessage';

/**
 * 36 hex digits and hyphens, within the 8 to 64 that the pack pattern accepts.
 */
const packId = '0f8fad5b-d9cb-469f-a165-70867728950e';

test('only a file with the sticker name is a sticker', () => {
  expect(isStickerMessage({ type: 'file', fileName: 'QEL_Sticker_1.webp' })).toBe(true);
  expect(isStickerMessage({ type: 'file', fileName: 'my qel_sticker_1.webp' })).toBe(false);
  expect(isStickerMessage({ type: 'voice', fileName: 'qel_sticker_1.webp' })).toBe(false);
  expect(isStickerMessage({ type: 'file' })).toBe(false);
  expect(isStickerMessage(null)).toBe(false);
});

test('the pack travels in the name and is found again', () => {
  const name = buildStickerFileName({ id: 's1', packId }, 'tgs');
  expect(isStickerMessage({ type: 'file', fileName: name })).toBe(true);
  expect(extractStickerPackId(name)).toBe(packId);
  expect(extractStickerPackId(buildStickerFileName({ id: 's1' }, 'tgs'))).toBeNull();
  expect(extractStickerPackId(buildStickerFileName({ id: 's1', packId: '' }, 'tgs'))).toBeNull();
  // "abc" is hex but shorter than eight characters, so it isn't taken for a pack.
  expect(extractStickerPackId('qel_sticker_abc__s1.tgs')).toBeNull();
  expect(extractStickerPackId(undefined)).toBeNull();
});

// Parameters are cut off first: the second row loses "profile=lottie" and is "tgs" only through
// its name, lowercased to "a.tgs".
test.each([
  ['application/x-tgsticker', '', 'tgs'],
  ['application/json; profile=lottie', 'a.TGS?v=1', 'tgs'],
  ['video/webm;codecs=vp9', undefined, 'webm'],
  [undefined, 'https://x.test/a.webm?download=a.png', 'webm'],
  ['image/gif', 'a.gif', 'image'],
  [null, null, 'image'],
])('type %j and name %j play as %s', (mime, name, kind) => {
  expect(getStickerKind(mime, name)).toBe(kind);
});
