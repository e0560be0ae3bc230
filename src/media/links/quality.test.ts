/*
 * Checks the quality menu by its labels, and the picture size by its numbers. The menu cases cover
 * plain films, sound, streams from the server and embedded players; the size cases cover
 * shrinking, rounding and an unknown size.
 */
import { expect, it } from 'vitest';
import { buildQualityOptions, computeEffectiveDimensions, STANDARD_QUALITY_TIERS } from './quality';

const film = { kind: 'video', src: 'https://a.example/film.mp4' } as const;
const streams = [480, 360].map((height) => ({ id: `${height}p`, label: `${height}p`, height }));

it.each([
  ['a film', film, 720, 'Авто (720p), 720p, 480p, 360p, 240p'],
  ['a small film', film, 360, 'Авто (360p), 360p, 240p'],
  ['a film of unknown size', film, 0, ''],
  ['sound', { ...film, kind: 'audio' }, 720, ''],
  ['streams without a picture yet', { ...film, qualities: streams }, 0, 'Авто (720p), 480p, 360p'],
  ['streams that play', { ...film, qualities: streams }, 360, 'Авто (480p), 480p, 360p'],
  ['VK', { ...film, embedUrl: 'e', embedProvider: 'vk' }, 0, 'Авто, 1080p, 720p, 480p, 360p'],
  ['Vimeo', { ...film, embedUrl: 'e', embedProvider: 'vimeo' }, 0, ''],
] as const)('offers the qualities of %s', (_, track, height, labels) => {
  // The width follows from the height, so a height of 0 stands for a picture whose size isn't
  // known yet.
  const options = buildQualityOptions(track, height * 2, height);
  expect(options.map(({ label }) => label).join(', ')).toBe(labels);
});

// At 480p the exact width is 853.3, shown as 854. The upright film's exact width is 405, which is
// odd and becomes 406.
it.each([
  [1280, 720, '360p', 640, 360],
  [1280, 720, '480p', 854, 480],
  [720, 1280, '720p', 406, 720],
  [640, 360, '720p', 640, 360],
  [1280, 720, 'auto', 1280, 720],
  [0, 0, '360p', 0, 0],
])('shows %d×%d at %s as %d×%d', (nativeWidth, nativeHeight, id, width, height) => {
  expect(computeEffectiveDimensions(nativeWidth, nativeHeight, id, STANDARD_QUALITY_TIERS)).toEqual({ width, height });
});
