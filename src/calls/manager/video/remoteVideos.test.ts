/*
 * Checks how sortVideos tells cameras from screens. In the table a missing `camera` or `screen`
 * means switched off, while an empty string means switched on without a name.
 */
import { expect, it } from 'vitest';
import { sortVideos } from './remoteVideos';

it.each<[string, string[], { camera?: string; screen?: string }, string]>([
  ['by their names', ['s', 'c'], { camera: 'c', screen: 's' }, 'screen camera'],
  ['a nameless screen', ['?'], { screen: '' }, 'screen'],
  ['nameless ones in their usual order', ['?', '??'], { camera: '', screen: '' }, 'camera screen'],
  ['a nameless one by what is left', ['?', 'c'], { camera: 'c', screen: '' }, 'screen camera'],
  ['nothing that was switched off', ['c', 's'], {}, '- -'],
  ['an old screen not as the camera that is still to come', ['s'], { camera: 'c' }, '-'],
])('sorts %s', (_, streamIds, { camera, screen }, expected) => {
  const kinds = sortVideos(streamIds, {
    video: camera !== undefined,
    screenSharing: screen !== undefined,
    cameraStreamId: camera ?? '',
    screenStreamId: screen ?? '',
  });
  // A dash stands for null, a stream that is not to be shown.
  expect(kinds.map((kind) => kind ?? '-').join(' ')).toBe(expected);
});
