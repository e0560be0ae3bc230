/*
 * Checks both outcomes of a remote record: the same track keeps what this device knows about it,
 * and a different one is loaded from the shared position.
 */
import { expect, it } from 'vitest';
import { receiveRemoteState } from './remoteSync';
import { sampleState, sampleTrack } from './testing/sampleState';

const remote = { playing: true, targetTime: 42 };

it('keeps the proxy and the picture of the same track, and takes its new title', () => {
  const shared = sampleTrack('a', { title: 'Море' });
  // The sources differ, but `originalSrc` equals the shared link. Sameness is judged by that link,
  // so a proxied track isn't loaded again.
  const local = sampleTrack('a', { src: '/proxied', originalSrc: shared.src, usingProxy: true, kind: 'video' });
  const state = sampleState('A', { currentTrack: local, videoHeight: 720 });
  expect(receiveRemoteState(state, [sampleTrack('b'), shared], 1, remote)).toMatchObject({
    isNewTrack: false,
    change: { currentIndex: 1, currentTrack: { ...local, title: 'Море' } },
  });
});

// Each row breaks sameness differently: by link, by an embed on one side only, or by an index
// without a track. Only the embed takes `playing` from the remote record, as no element will
// report it.
it.each([
  ['another link', sampleTrack('a', { src: '/stream' }), 0, { currentTime: 42, loading: true }],
  ['an embed', sampleTrack('a', { embedUrl: 'e' }), 0, { currentTime: 42, loading: false, playing: true }],
  ['no track', sampleTrack('a'), -1, { currentTrack: null, currentIndex: -1, playing: false }],
])('loads anew for %s', (_, track, index, change) => {
  expect(receiveRemoteState(sampleState('A', { error: 'Ошибка' }), [track], index, remote)).toMatchObject({
    isNewTrack: true,
    change: { ...change, queue: [track], error: null },
  });
});
