/*
 * Feeds malformed and misleading records to the normalizers and checks what is left of them:
 * addresses that were rebuilt or emptied, numbers within range, lists without broken entries.
 */
import { expect, test } from 'vitest';
import { normalizePartyLobby, normalizePartyState, normalizePartyTrack } from './normalizeParty';

/**
 * A web address that `readSource` accepts but that names no video.
 */
const HOSTILE = 'https://example.org/sign-in';

// Each row is sent with `HOSTILE` as its `embedUrl`. The address must come from the id or the
// link, or be absent.
test.each([
  [{ embedProvider: 'vimeo', src: 'https://vimeo.com/1234' }, 'https://player.vimeo.com/video/1234?autoplay=1'],
  [{ embedProvider: 'youtube', youtubeVideoId: 'abcdefghijk' }, expect.stringContaining('.com/embed/abcdefghijk?')],
  [{ embedProvider: 'youtube', youtubeVideoId: '../../other' }, undefined],
  [{ embedProvider: 'vimeo', src: HOSTILE }, undefined],
  [{ src: 'https://example.org/film.mp4' }, undefined],
])("a frame's address is never the sender's: %j", (track, embedUrl) => {
  expect(normalizePartyTrack({ ...track, embedUrl: HOSTILE }).embedUrl).toEqual(embedUrl);
});

// Starting with "/" isn't enough: only paths under `PARTY_MEDIA_PREFIX` pass.
test.each(['javascript:alert(1)', 'blob:x', '/api/auth/me', '//example.org/a.mp4'])('%s is no source', (src) => {
  expect(normalizePartyTrack({ src, originalSrc: src })).toMatchObject({ src: '', originalSrc: '' });
});

test('a broken queue entry keeps its place, and the record stays playable', () => {
  // Index 1 finds "b" only because the null before it stays in the queue as a blank track.
  const playback = { currentIndex: 1, playbackRate: 100, baseTime: -5, repeat: 'twice' };
  const party = normalizePartyState({ party: { id: 'p', queue: [null, { id: 'b' }], members: [7], playback } })?.party;
  expect(party?.playback).toMatchObject({
    currentIndex: 1,
    currentTrackId: 'b',
    playbackRate: 2,
    baseTime: 0,
    repeat: 'off',
  });
  // Members, unlike tracks, are dropped when broken.
  expect(party?.members).toEqual([]);
  expect(party).not.toHaveProperty('chat');
});

test('answers without their lists or party', () => {
  expect(normalizePartyState({ serverNowMs: 1 })).toBeNull();
  expect(normalizePartyLobby({ rooms: 'none' })).toEqual({ rooms: [], invites: [] });
});
