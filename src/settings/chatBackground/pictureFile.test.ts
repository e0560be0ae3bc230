/*
 * Checks a background file in two stages: by its name, type and size alone, then by its leading
 * bytes, which outweigh both name and declared type.
 */
import { expect, it } from 'vitest';
import { MAX_CHAT_BG_BYTES, readPictureFile, validateChatBgFileMeta } from './pictureFile';

/**
 * A bare object with the three fields the check reads, so the 20 MB limit is tried without
 * allocating 20 MB.
 */
const file = (name: string, type: string, size = 10) => ({ name, type, size }) as File;
const TYPES = 'Допустимы только изображения JPEG, PNG, WebP или GIF';

it.each([
  [null, 'Файл не выбран'],
  [file('a.png', 'image/png', 0), 'Выбран пустой файл'],
  [file('a.png', 'image/png', MAX_CHAT_BG_BYTES), null],
  [file('a.png', 'image/png', MAX_CHAT_BG_BYTES + 1), 'Файл слишком большой (максимум 20 МБ)'],
  [file('IMG.JPG', 'image/JPEG'), null],
  [file('a.bmp', ''), TYPES],
  [file('a.png', 'image/bmp'), TYPES],
  [file('', ''), null],
])('%j: %s', (chosen, complaint) => expect(validateChatBgFileMeta(chosen)).toBe(complaint));

it('a PNG named .gif is taken for what it is, a text named .png is refused', async () => {
  // One byte per character code: a string handed to File would be encoded as UTF-8, where \x89
  // takes two bytes and spoils the signature.
  const signature = Uint8Array.from('\x89PNG\r\n\x1a\n', (sign) => sign.charCodeAt(0));
  const picture = new File([signature], 'cat.gif', { type: 'image/gif' });
  expect((await readPictureFile(picture)).blob.type).toBe('image/png');
  const text = new File(['text'], 'note.png', { type: 'image/png' });
  await expect(readPictureFile(text)).rejects.toThrow(TYPES);
});
