/*
 * Drives watchSpeech with a manual clock, one level per 50 ms tick, and writes one sign per tick:
 * + for a start, - for an end, a dot for no change.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../../core/session/testing/manualClock';
import { watchSpeech } from './speech';

const QUIET = 5;

it.each<[string, (number | null)[], string]>([
  ['a pause of 300 ms ends it', [12, ...Array(6).fill(QUIET)], '+.....-'],
  ['a shorter one does not', [12, QUIET, QUIET, 12, ...Array(6).fill(QUIET)], '+........-'],
  ['quiet sounds are no speech', [10, 10, 10], '...'],
  ['muting ends it at once, and the next word begins anew', [50, null, null, QUIET, 50], '+-..+'],
])('speaking: %s', (_, levels, expected) => {
  const clock = createManualClock();
  let now: number | null = null;
  let seen = '';
  const heard: number[] = [];
  const stop = watchSpeech({
    clock,
    // Undoes the scaling by 120: level 12 is stored as 14 and read back as 12.
    getSpectrum: () => (now === null ? null : new Uint8Array(128).fill(now * 1.2)),
    onLevel: (level) => heard.push(level),
    onSpeaking: (speaking) => {
      seen += speaking ? '+' : '-';
    },
  });
  for (const [tick, level] of levels.entries()) {
    now = level;
    clock.pass(50);
    if (seen.length === tick) seen += '.';
  }
  stop();
  // A tick after stopping would add a level to heard.
  clock.pass(50);
  expect(seen).toBe(expected);
  expect(heard).toEqual(levels.map((level) => level ?? 0));
});
