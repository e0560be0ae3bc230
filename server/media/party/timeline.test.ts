/*
 * Checks the rules of a party's timeline without a server, a database or a clock. Each case builds
 * a timeline from letters, applies actions or reports at a given second, and compares a short text
 * such as "a plays at 10". Since the functions are pure, one starting value can serve several
 * calls, and `toBe` on a timeline proves that nothing was changed. Many cases send a report that
 * was made against an older record, as happens when messages cross.
 */
import { expect, test } from 'vitest';
import { normalizePartyTrack } from '../../../protocol/media/normalizeParty';
import type { PlaybackAction } from '../../../protocol/media/partyEvents';
import { addTrack, applyAction, emptyTimeline, failTrack, moveTrack, removeTrack, type Timeline } from './timeline';

const at = (seconds: number) => ({ actorName: 'Анна', now: seconds * 1000 });
/**
 * With `autoPlay` on, the first track starts in the empty queue. The others only join it, since by
 * then one is current.
 */
const add = (timeline: Timeline, id: string) => addTrack(timeline, normalizePartyTrack({ id }), true, at(0));

/** One track for each letter. The first has played since second 0, when these actions followed. */
function playing(ids: string, ...actions: PlaybackAction[]): Timeline {
  // The inner `reduce` fills the queue, and the outer one applies the actions to it. No time
  // passes between them, so a position other than 0 comes from an action itself.
  return actions.reduce(
    (timeline, action) => applyAction(timeline, action, at(0)),
    [...ids].reduce(add, emptyTimeline(0)),
  );
}

/**
 * What a player sends at the end of its track, naming the record it saw. Once the timeline has
 * moved past that record, the report is stale.
 */
function endOf({ playback }: Timeline): PlaybackAction {
  return { action: 'next', fromEnded: true, expectedSeq: playback.seq, expectedTrackId: playback.currentTrackId };
}

function describePlayback({ playback, queue }: Timeline): string {
  // Checked with every description: index and id must point to the same track, or to none.
  expect(queue[playback.currentIndex]?.id ?? null).toBe(playback.currentTrackId);
  return `${playback.currentTrackId} ${playback.playing ? 'plays' : 'stands'} at ${playback.baseTime}`;
}

/**
 * Each press goes one mode further, from "off" to "all" to "one". Two of them give repeat "one".
 */
const REPEAT: PlaybackAction = { action: 'repeat' };
const PAUSE: PlaybackAction = { action: 'pause', currentTime: 59 };
const SECOND: PlaybackAction = { action: 'select', index: 1 };

// The number is the second of the action. Ten seconds at rate 2 put "a" at 20 before the rate goes
// back to 1. "Previous" restarts "b" after 4 seconds, but after 2 it goes to "a", because the
// limit is 3.
test.each<[Timeline, PlaybackAction, number, string]>([
  [playing('ab'), { action: 'pause', currentTime: 7 }, 10, 'a stands at 7'],
  [playing('ab', { action: 'pause', currentTime: 7 }), { action: 'seek', currentTime: 30 }, 10, 'a stands at 30'],
  [playing('ab', { action: 'rate', playbackRate: 2 }), { action: 'rate', playbackRate: 1 }, 10, 'a plays at 20'],
  [playing('ab'), REPEAT, 10, 'a plays at 10'],
  [playing('ab'), { action: 'next' }, 10, 'b plays at 0'],
  [playing('ab', SECOND, REPEAT), { action: 'next' }, 10, 'a plays at 0'],
  [playing('ab', SECOND), { action: 'prev' }, 4, 'b plays at 0'],
  [playing('ab', SECOND), { action: 'prev' }, 2, 'a plays at 0'],
  [playing('ab'), { action: 'prev' }, 2, 'a plays at 0'],
  [playing('ab', REPEAT), { action: 'prev' }, 2, 'b plays at 0'],
])('%#: an action makes one new record', (before, action, seconds, expected) => {
  const after = applyAction(before, action, at(seconds));
  expect(describePlayback(after)).toBe(expected);
  expect(after.playback).toMatchObject({ seq: before.playback.seq + 1, updatedAtMs: seconds * 1000 });
});

const SEEK: PlaybackAction = { action: 'seek', currentTime: 300 };
const NEXT_SEEK: PlaybackAction = { action: 'seek', currentTime: 310 };

// The late action arrives at second 61, one second after the news. The end started "b" at 60, so
// the pause loses its own 59 and "b" stands at 1. After the seek to 300 it stands at 301. A late
// seek counts as long as its track is still current.
test.each([
  { sent: 'a pause', action: PAUSE, news: 'the track ends', first: endOf(playing('ab')), expected: 'b stands at 1' },
  { sent: 'a seek', action: SEEK, news: 'the track ends', first: endOf(playing('ab')), expected: 'b plays at 0' },
  { sent: 'a pause', action: PAUSE, news: 'somebody seeks', first: SEEK, expected: 'a stands at 301' },
  { sent: 'a seek', action: NEXT_SEEK, news: 'an earlier one arrives', first: SEEK, expected: 'a plays at 310' },
])('while $sent is under way, $news', ({ action, first, expected }) => {
  const { playback } = playing('ab');
  const seen = { expectedSeq: playback.seq, expectedTrackId: playback.currentTrackId };
  const after = applyAction(applyAction(playing('ab'), first, at(60)), { ...action, ...seen }, at(61));
  expect(describePlayback(after)).toBe(expected);
});

test('"next" after the last track changes nothing', () => {
  const last = playing('a');
  expect(applyAction(last, { action: 'next' }, at(1))).toBe(last);
});

test.each([
  ['in the middle', playing('abc'), 'b plays at 0'],
  ['of the last track', playing('ab', SECOND), 'b stands at 0'],
  ['with repeat "all"', playing('ab', SECOND, REPEAT), 'a plays at 0'],
  ['with repeat "all" and one track', playing('a', REPEAT), 'a plays at 0'],
  ['with repeat "one"', playing('ab', REPEAT, REPEAT), 'a plays at 0'],
  ['that crosses a pause', playing('ab', PAUSE), 'b stands at 0'],
  ['that crosses a pause with repeat "one"', playing('ab', REPEAT, REPEAT, PAUSE), 'a stands at 0'],
])('an end %s counts once, however many report it', (_case, before, expected) => {
  const after = applyAction(before, endOf(before), at(60));
  expect(describePlayback(after)).toBe(expected);
  expect(after.playback.updatedAtMs).toBe(60_000);
  // The first report moved the position, so the second names a record that is too old.
  expect(applyAction(after, endOf(before), at(61))).toBe(after);
});

// The last track stops whatever the repeat mode, otherwise dead links would go round without end.
test.each([
  ['in the middle', playing('abc'), 'b plays at 0'],
  ['in the middle of a pause', playing('abc', PAUSE), 'b stands at 0'],
  ['at the end, also with repeat "all"', playing('ab', SECOND, REPEAT), 'b stands at 0'],
  ['alone, also with repeat "one"', playing('a', REPEAT, REPEAT), 'a stands at 0'],
])('a dead link %s counts as ended once everybody present has failed', (_case, before, expected) => {
  const report = { expectedSeq: before.playback.seq, expectedTrackId: before.playback.currentTrackId };
  const fail = (timeline: Timeline, userId: string) =>
    failTrack(timeline, report, userId, new Set(['anna', 'boris']), at(60));
  // Two reports from one person count once. Until Boris fails too, the failure is only noted and
  // playback stays the same object.
  const half = fail(fail(before, 'anna'), 'anna');
  expect(half.playback).toBe(before.playback);
  const after = fail(half, 'boris');
  expect(describePlayback(after)).toBe(expected);
  expect(fail(after, 'anna')).toBe(after);
});

// At second 60 the position is 3660, far beyond the 300 seconds within which a link can count as
// dead.
test('whoever fails far into a film finds their place again', () => {
  const film = playing('ab', { action: 'seek', currentTime: 3600 });
  const report = { expectedSeq: film.playback.seq, expectedTrackId: 'a' };
  const after = failTrack(film, report, 'anna', new Set(['anna']), at(60));
  expect(describePlayback(after)).toBe('a plays at 3600');
});

// A new rate makes a new record but leaves `movedAtSeq` alone, so the end seen before it still
// holds. A seek raises `movedAtSeq` above the report's `seq`.
test('an end still counts after a change of rate, but not after a seek', () => {
  const end = endOf(playing('ab'));
  const after = (action: PlaybackAction) => describePlayback(applyAction(playing('ab', action), end, at(60)));
  expect(after({ action: 'rate', playbackRate: 2 })).toBe('b plays at 0');
  expect(after({ action: 'seek', currentTime: 5 })).toBe('a plays at 5');
});

// A paused track isn't at its end, so the addition waits. Playing "a" again after its end clears
// `hasEnded`, and then "b" has to wait as well.
test('an added track starts only when the queue has played to its end', () => {
  const end = endOf(playing('a'));
  expect(describePlayback(add(playing('a', { action: 'pause', currentTime: 0 }), 'b'))).toBe('a stands at 0');
  expect(describePlayback(add(playing('a', end), 'b'))).toBe('b plays at 0');
  expect(describePlayback(add(playing('a', end, { action: 'play', currentTime: 0 }), 'b'))).toBe('a plays at 0');
});

// A current track that stays keeps its 9 seconds, even where its index changes. If it is removed,
// the one that takes its index starts from 0, or the new last one if there is none.
test.each([
  ['moving it', moveTrack(playing('abc'), { from: 0, to: 2 }, at(9)), 'a plays at 9'],
  ['removing an earlier one', removeTrack(playing('abc', SECOND), 'a', at(9)), 'b plays at 9'],
  ['removing it', removeTrack(playing('abc', SECOND), 'b', at(9)), 'c plays at 0'],
  ['removing it from the end', removeTrack(playing('ab', SECOND), 'b', at(9)), 'a plays at 0'],
  ['removing the only one', removeTrack(playing('a'), 'a', at(9)), 'null stands at 0'],
])('the current track after %s', (_case, timeline, expected) => {
  expect(describePlayback(timeline)).toBe(expected);
});

/**
 * The client still saw "d" at 3 when it sent both. Only the distance of -1 counts, from where "d"
 * is now: 3 to 2, then 2 to 1.
 */
const D_UP = { from: 3, to: 2, trackId: 'd' };

test.each([
  ['pressed twice before the first answer', [D_UP, D_UP], 'adbc'],
  ['of the first track', [{ from: 1, to: 0, trackId: 'a' }], 'abcd'],
  ['of one that somebody has removed', [{ from: 3, to: 2, trackId: 'e' }], 'abcd'],
  ['from a client that names no track', [{ from: 3, to: 2 }], 'abdc'],
])('"up" %s', (_case, moves, expected) => {
  const after = moves.reduce((timeline, move) => moveTrack(timeline, move, at(1)), playing('abcd'));
  expect(after.queue.map(({ id }) => id).join('')).toBe(expected);
});

// Without "b", index 2 holds "d". The id finds "c" at index 1, and refuses "b" instead of playing
// its neighbour.
test('a track that is chosen while somebody shortens the queue is the one that plays', () => {
  const shorter = removeTrack(playing('abcd'), 'b', at(1));
  const choose = (trackId: string) => applyAction(shorter, { action: 'select', index: 2, trackId }, at(2));
  expect(describePlayback(choose('c'))).toBe('c plays at 0');
  expect(() => choose('b')).toThrow('Такого трека в очереди нет');
});
