/*
 * Checks three pure rules by tables: which commands bring a player in step, which reported
 * positions are out of date, and which details are worth reporting for a queue entry. The rows sit
 * on both sides of each tolerance.
 */
import { expect, test } from 'vitest';
import { normalizePartyTrack } from '../../../protocol/media/normalizeParty';
import { PLAYER_STATE } from '../youtube/driver';
import { correctPlayer, findMissingMeta, isStalePosition } from './youTubeRules';

// The party is at 10 s in each row. 10.4 is within the 0.5 s allowed, while 0 and 200 are not and
// need a seek.
test.each([
  ['a small difference is left alone', 'playing', 10.4, true, {}],
  ['a seek is followed by the pause that it would undo', 'cued', 0, false, { mustSeek: true, transport: 'pause' }],
  ['a paused player starts', 'paused', 10, true, { transport: 'play' }],
  ['a player at the end waits for the others', 'ended', 10, true, {}],
  ['a player at the end starts again for a repeat', 'ended', 200, true, { mustSeek: true, transport: 'play' }],
] as const)('%s', (_name, state, currentTime, playing, correction) => {
  expect(correctPlayer({ state: PLAYER_STATE[state], currentTime }, playing, 10)).toEqual(correction);
});

// 0.4 is far from 95, yet it counts as a real move when the party plays and the report is no echo.
// 94 is within 1.5 s.
test.each([
  { position: 0.4, playing: true, isEcho: true, isStale: true },
  { position: 0.4, playing: false, isEcho: false, isStale: true },
  { position: 0.4, playing: true, isEcho: false, isStale: false },
  { position: 94, playing: false, isEcho: true, isStale: false },
])('a report while the party is at 95 s: %o', ({ position, playing, isEcho, isStale }) => {
  expect(isStalePosition(position, 95, playing, isEcho)).toBe(isStale);
});

// The entry lasts 211 s: 212.4 rounds to 212, one second off, and 215 is four off. Neither side
// names an artist, hence 'YouTube'.
test.each([
  ['a duration within 2 s', 'Клип', '', 212.4, true, null],
  ['another duration', 'Клип', '', 215, true, { title: 'Клип', artist: 'YouTube', duration: 215 }],
  ['another duration without the right', 'Клип', '', 215, false, null],
  ['a duration while the title is a placeholder', 'YouTube (abc)', '', 215, true, null],
  ['a title for a placeholder', 'YouTube (abc)', ' Клип ', 0, false, { title: 'Клип', artist: 'YouTube', duration: 0 }],
  ['a title for an entry that has one', 'Клип', 'Другой', 211, true, null],
])('what is reported of %s', (_name, entryTitle, title, duration, mayReportDuration, meta) => {
  const entry = normalizePartyTrack({ id: 'one', title: entryTitle, duration: 211 });
  expect(findMissingMeta(entry, { title, author: '', duration }, mayReportDuration)).toEqual(meta);
});
