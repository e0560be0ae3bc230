/*
 * Checks how pasted links become a service and an id, then track fields, then a player's address.
 * Two tables run `findServiceVideo` over links that name a video and links that don't; the later
 * tests compare results of `parseMediaUrl`, `isYouTubeUrl` and `buildEmbedUrl`. Everything is
 * string work without a network, and the tests share only `ID`.
 */
import { describe, expect, test } from 'vitest';
import { buildEmbedUrl, findServiceVideo, isYouTubeUrl, parseMediaUrl } from './links';

/**
 * Eleven characters, so it also passes `YOUTUBE_FULL_ID_RE`.
 */
const ID = 'abcDEF123_-';

describe('links of video services', () => {
  // The 40 letters fail `YOUTUBE_ID_RE`, and the fallback pattern then captures the first 32.
  test.each([
    [`https://youtu.be/${ID}?t=5`, 'youtube', ID],
    [` www.youtube.com/watch?list=x&v=${ID} `, 'youtube', ID],
    [`https://m.youtube.com/shorts/${ID}`, 'youtube', ID],
    [`https://www.youtube-nocookie.com/embed/${ID}`, 'youtube', ID],
    [`https://youtu.be/${'a'.repeat(40)}`, 'youtube', 'a'.repeat(32)],
    ['https://rutube.ru/play/embed/0123456789abcdef/', 'rutube', '0123456789abcdef'],
    ['https://m.vk.com/clip-12_34', 'vk', '-12_34'],
    ['https://vk.ru/video-12_34', 'vk', '-12_34'],
    ['https://m.vkvideo.ru/video-12_34', 'vk', '-12_34'],
    ['https://player.vimeo.com/video/1234', 'vimeo', '1234'],
    ['https://www.dailymotion.com/embed/video/x7abc', 'dailymotion', 'x7abc'],
    ['dai.ly/x7abc', 'dailymotion', 'x7abc'],
  ])('%s', (link, provider, id) => {
    expect(findServiceVideo(link)).toEqual({ provider, id });
  });

  // Near misses: three digits are too few for Vimeo and four characters for Dailymotion, "vk.com@"
  // is only a user name before the real host, and the last one doesn't parse.
  test.each([
    'https://www.youtube.com/@channel',
    'https://vimeo.com/123',
    'https://dai.ly/x7ab',
    'https://www.dailymotion.com/video/x7ab',
    'https://rutube.ru.example.org/video/abc',
    'https://vk.com@example.org/video1_2',
    'https://files.vk.ru/video1_2.mp4',
    'http://[',
  ])('%s names no video', (link) => {
    expect(findServiceVideo(link)).toBeNull();
  });

  test('a link becomes a track with a placeholder title', () => {
    expect(parseMediaUrl(`youtu.be/${ID}`)).toEqual({
      normalizedUrl: `https://youtu.be/${ID}`,
      kind: 'video',
      title: `YouTube (${ID})`,
      artist: 'YouTube',
      embedProvider: 'youtube',
      embedUrl: `https://www.youtube-nocookie.com/embed/${ID}?playsinline=1&rel=0&modestbranding=1&autoplay=1`,
      youtubeVideoId: ID,
    });
    // Ten characters still make a player's address, but not a `youtubeVideoId`.
    expect(parseMediaUrl('youtube.com/watch?v=0123456789')).not.toHaveProperty('youtubeVideoId');
    expect(parseMediaUrl('rutube.ru/video/0123456789abcdef').title).toBe('Rutube (0123456789)');
  });

  test('a channel page is still a YouTube link, a look-alike is none', () => {
    expect(['youtube.com/@channel', 'https://notyoutube.com/', ''].map(isYouTubeUrl)).toEqual([true, false, false]);
  });

  test("quality and API mode go into the player's address", () => {
    // "auto" has no level of its own and gets the default 2.
    expect(buildEmbedUrl('vk', '-12_34')).toBe('https://vk.com/video_ext.php?oid=-12&id=34&hd=2');
    expect(buildEmbedUrl('vk', '-12_34', '360p')).toMatch(/&hd=0$/);
    expect(buildEmbedUrl('youtube', ID, '720p', true, 'https://qel.example')).toMatch(
      /&enablejsapi=1&origin=https%3A%2F%2Fqel.example&vq=hd720$/,
    );
  });
});

// The slash inside the query must not end up in the title, and only the last extension decides the
// kind.
test.each([
  ['example.org/song.MP3?signature=a/b', 'audio', 'song.MP3'],
  ['https://example.org/song.mp3.mp4', 'video', 'song.mp3.mp4'],
  ['https://example.org/live/', 'video', 'Медиапоток'],
])('the direct link %s is %s named %s', (link, kind, title) => {
  expect(parseMediaUrl(link)).toMatchObject({ kind, title, artist: 'URL' });
});
