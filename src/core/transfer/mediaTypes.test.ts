/*
 * Checks which type a file gets from its declared type and its name, and which attachments load
 * without a tap, mostly right at the size limits.
 */
import { expect, it } from 'vitest';
import { normalizeMessage } from '../../../protocol/message';
import { inferMediaMime, shouldAutoDecryptAttachment } from './mediaTypes';

// The name is cut at the first ? or #, so the third case ends in MOV and not in png. The last one
// would find an inherited property if the types lay in a plain object.
it.each([
  ['', 'audio/webm;codecs=opus', 'audio/webm'],
  ['a.png', ' Image/JPEG ', 'image/jpeg'],
  ['Отпуск.MOV?v=1.png', '', 'video/quicktime'],
  ['a.b.svg#top', 'application/octet-stream', 'image/svg+xml'],
  ['a.png', '🔒 [Зашифрованное сообщение]', 'image/png'],
  ['a.', '', 'application/octet-stream'],
  ['png', '', 'application/octet-stream'],
  ['a.constructor', '', 'application/octet-stream'],
])('%j declared as %j is %s', (name, declared, expected) => {
  expect(inferMediaMime(name, declared)).toBe(expected);
});

const MIB = 1024 * 1024;

// A sticker's name is looked at first: as a mere picture, the png of 10 MiB and one byte would
// load.
it.each([
  [{ fileMime: 'video/mp4', fileSize: 25 * MIB }, true],
  [{ fileMime: 'video/mp4', fileSize: 25 * MIB + 1 }, false],
  [{ fileName: 'a.HEIC', fileSize: 6 * MIB }, true],
  [{ fileName: 'a.pdf', fileSize: 5 * MIB }, true],
  [{ fileName: 'a.pdf', fileSize: 6 * MIB }, false],
  [{ fileName: 'QEL_sticker_1.tgs', fileSize: 10 * MIB }, true],
  [{ fileName: 'qel_sticker_1.png', fileSize: 10 * MIB + 1 }, false],
  [{ type: 'voice', fileSize: 25 * MIB }, true],
  [{ type: 'video_note', fileSize: 60 * MIB }, true],
  [{ type: 'video_note', fileSize: 99 * MIB }, false],
])('%o loads without a tap: %s', (message, expected) => {
  expect(shouldAutoDecryptAttachment(normalizeMessage(message))).toBe(expected);
});
