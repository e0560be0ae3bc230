/*
 * Checks `follow` with a table of cases. Each row lays its differences over a baseline in which
 * player and party agree, runs one step and compares the correction; the returned memory isn't
 * compared.
 */
import { expect, it } from 'vitest';
import { follow, NEW_FOLLOWER, type Occasion } from './follow';

/**
 * A single range from 0 to `end`, with just the members that `TimeRanges` has.
 */
const whole = (end: number) => ({ length: 1, start: () => 0, end: () => end }) as TimeRanges;
const running = {
  currentTime: 10,
  duration: 60,
  paused: false,
  ended: false,
  playbackRate: 1,
  seeking: false,
  readyState: 4,
  seekable: whole(1000),
  buffered: whole(1000),
};
const finished = { currentTime: 60, paused: true, ended: true };
/**
 * Rows must pass this very object: the test recognises an outside track by identity, so a copy
 * would count as the own server's.
 */
const stream = { duration: Number.POSITIVE_INFINITY, buffered: whole(12) };
/**
 * The record is as old as the test's `now`, so the party stands at 10, like the player. Dated 3000
 * at rate 1.5, it would be at 10 + 2 × 1.5 = 13.
 */
const party = { playing: true, baseTime: 10, updatedAtMs: 5000, playbackRate: 1 };

// Columns are name, occasion, player differences, party differences and expected correction. At 9
// the player is 1 s behind; closing that in 4 s would need 25%, so the cap of 6% gives 1.06. At
// party rate 2 and 1 s ahead, it gives 2 × 0.94 = 1.88.
it.each<[string, Occasion, object, object, object]>([
  ['leaves a tiny difference alone', 'check', { currentTime: 10.05 }, {}, {}],
  ['plays a small one away', 'check', { currentTime: 9 }, {}, { playbackRate: 1.06 }],
  [
    'does so within the speed that the party chose',
    'beat',
    { currentTime: 11, playbackRate: 2 },
    { playbackRate: 2 },
    { playbackRate: 1.88 },
  ],
  ['then goes back to it', 'beat', { playbackRate: 1.06 }, {}, { playbackRate: 1 }],
  ['jumps over a large one', 'check', { currentTime: 12 }, {}, { seekTo: 10 }],
  ['jumps only at a check', 'beat', { currentTime: 12 }, {}, { playbackRate: 0.94 }],
  ['jumps over a small one that somebody made', 'moved', { currentTime: 11 }, {}, { seekTo: 10 }],
  [
    'adds the time since the record',
    'check',
    {},
    { updatedAtMs: 3000, playbackRate: 1.5 },
    { seekTo: 13, playbackRate: 1.5 },
  ],
  ['adds nothing to a pause', 'record', {}, { updatedAtMs: 0, playing: false }, { transport: 'pause' }],
  [
    'shows the same picture in a pause',
    'record',
    { currentTime: 10.5 },
    { playing: false },
    { seekTo: 10, transport: 'pause' },
  ],
  ['leaves a player paused that a record has not started', 'check', { paused: true }, {}, {}],
  ['stays inside the track', 'record', { paused: true }, { baseTime: 90 }, { seekTo: 60, transport: 'play' }],
  [
    'goes on waiting for the party where it got there early',
    'check',
    { currentTime: 12, playbackRate: 0 },
    {},
    { waitMs: 2000 },
  ],
  ['then goes on with it', 'beat', { playbackRate: 0 }, {}, { playbackRate: 1 }],
  [
    'shows the same picture where the party pauses meanwhile',
    'record',
    { currentTime: 11, playbackRate: 0 },
    { playing: false },
    { seekTo: 10, playbackRate: 1, transport: 'pause' },
  ],
  ['waits for data', 'check', { currentTime: 0, readyState: 2 }, {}, {}],
  ['neither hurries nor jumps in a live stream', 'check', stream, { baseTime: 90 }, {}],
  ['does not begin again while the others finish', 'record', finished, { baseTime: 59.5 }, {}],
  ['begins again when the party does', 'moved', finished, { baseTime: 0 }, { seekTo: 0, transport: 'play' }],
])('%s', (_name, occasion, player, remote, correction) => {
  // A new follower starts with an arrival pending, which may jump on at once. Without clearing it,
  // the row that is 1 s behind would seek to 10 instead of speeding up.
  const step = follow({
    player: { ...running, ...player },
    isOutside: player === stream,
    remote: { ...party, ...remote },
    occasion,
    memory: { ...NEW_FOLLOWER, arrival: null },
    now: 5000,
  });
  // The correction leaves out whatever needs no change, so an empty object means that the player
  // is left alone.
  expect(step.correction).toEqual(correction);
});
