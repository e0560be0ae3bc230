/*
 * Runs choosePicture over combinations of database record, small data URL and last decision, with
 * no real storage involved. The times are plain small numbers, since only their order matters.
 */
import { describe, expect, it } from 'vitest';
import { type ChatBgMeta, choosePicture, type StoredChatBackground } from './pictureStore';

const blob = new Blob(['bytes'], { type: 'image/png' });
const stored = (updatedAt: number): StoredChatBackground => ({ blob, mime: 'image/png', name: 'a.png', updatedAt });
const small = 'data:image/png;base64,AA==';
const set = (updatedAt: number): ChatBgMeta => ({ hasImage: true, updatedAt, mime: 'image/png' });
/**
 * Against a picture stored at 5, a removal at 5 wins because 5 + 1 > 5; against one stored at 9 it
 * loses.
 */
const removed = (updatedAt: number): ChatBgMeta => ({ hasImage: false, updatedAt });

describe('which picture the device shows after a restart', () => {
  it.each([
    ['the stored one', stored(5), null, set(5), blob],
    ['the stored one, when only its note is missing', stored(5), null, null, blob],
    ['a newer one whose note could not be written', stored(9), null, removed(5), blob],
    ['the small copy, when it is newer than what could not be replaced', stored(5), small, set(9), small],
    ['nothing, when the removed one could not be deleted', stored(5), null, removed(9), null],
    ['nothing, removed in the same millisecond', stored(5), null, removed(5), null],
    ['nothing, when the small copy is no picture', null, 'https://example.org/a.png', set(5), null],
  ])('%s', (_, record, fallback, decision, shown) => {
    // Compares by identity: the record's mime equals the blob's type, so the same blob comes back,
    // not a slice.
    expect(choosePicture(record, fallback, decision)).toBe(shown);
  });
});
