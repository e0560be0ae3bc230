import { expect, it } from 'vitest';
import { correct, RUNNING_TOLERANCE_SEC, receiveRemoteState } from './remoteSync';
import { sampleState, sampleTrack } from './testing/sampleState';

const running = { currentTime: 10, duration: 60, paused: false, ended: false, playbackRate: 1 };
const finished = { currentTime: 60, paused: true, ended: true };
const party = { playing: true, baseTime: 10, updatedAtMs: 5000, playbackRate: 1 };

it.each([
  ['leaves small differences alone', { currentTime: 10.5, playbackRate: 1.005 }, {}, {}],
  ['seeks over a large one', { currentTime: 11 }, {}, { seekTo: 10 }],
  ['adds the time since the record', {}, { updatedAtMs: 3000, playbackRate: 1.5 }, { seekTo: 13, playbackRate: 1.5 }],
  ['adds nothing to a pause', {}, { updatedAtMs: 0, playing: false }, { transport: 'pause' }],
  ['stays inside the track', { paused: true }, { baseTime: 90 }, { seekTo: 60, transport: 'play' }],
  ['has no bound in a stream', { duration: Number.POSITIVE_INFINITY }, { baseTime: 90 }, { seekTo: 90 }],
  ['does not begin again while the others finish', finished, { baseTime: 59.5 }, {}],
  ['begins again when the party does', finished, { baseTime: 0 }, { seekTo: 0, transport: 'play' }],
])('%s', (_, element, remote, correction) => {
  expect(correct({ ...running, ...element }, { ...party, ...remote }, 5000, RUNNING_TOLERANCE_SEC)).toEqual(correction);
});

const remote = { playing: true, targetTime: 42 };

it('keeps the proxy and the picture of the same track, and takes its new title', () => {
  const shared = sampleTrack('a', { title: 'Море' });
  const local = sampleTrack('a', { src: '/proxied', originalSrc: shared.src, usingProxy: true, kind: 'video' });
  const state = sampleState('A', { currentTrack: local, videoHeight: 720 });
  expect(receiveRemoteState(state, [sampleTrack('b'), shared], 1, remote)).toMatchObject({
    isNewTrack: false,
    change: { currentIndex: 1, currentTrack: { ...local, title: 'Море' } },
  });
});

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
