/*
 * Checks the rules around a recording with plain values, without a camera or a recorder on a page:
 * the type and length of a finished note, the choice of a format, the steps that a state allows
 * and the point where the time scale warns.
 */
import { expect, test } from 'vitest';
import { readTimeScale } from './noteLength';
import { chooseFormat, finishNote } from './recordedNote';
import { openingRecorder, possibleSteps, type RecorderState } from './recorderState';

// An empty recorded type falls back to video/webm, and 400 ms is raised to 1 s, while 12 350 ms
// keeps its fraction as 12.35 s.
test.each([
  ['video/mp4', 12_350, 'video/mp4', 12.35],
  ['', 400, 'video/webm', 1],
])('a recording of type "%s" and %s ms is a %s of %s s', (recorded, ms, type, duration) => {
  const note = finishNote('video_note', [new Blob(['film'])], recorded, ms);
  expect([note.recording.type, note.duration]).toEqual([type, duration]);
});

test('the first format that the browser records is taken', () => {
  expect(chooseFormat('voice', (type) => type.startsWith('audio/mp4'))).toBe('audio/mp4');
  expect(chooseFormat('video_note', () => false)).toBeUndefined();
});

test.each([
  [{ phase: 'preparing' }, ''],
  [{ phase: 'ready' }, 'start, switchCamera'],
  [{ phase: 'recording' }, 'stop, switchCamera'],
  [{ phase: 'recording', isSwitching: true }, ''],
  [{ phase: 'ready', error: 'Не удалось' }, ''],
  [{ phase: 'preview' }, ''],
] satisfies [Partial<RecorderState>, string][])('in %o one can: %s', (state, steps) => {
  const possible = Object.entries(possibleSteps({ ...openingRecorder('user'), ...state }));
  // Names are joined in the order in which possibleSteps lists its keys, so reordering those keys
  // breaks the expected texts.
  expect(possible.flatMap(([step, isPossible]) => (isPossible ? [step] : [])).join(', ')).toBe(steps);
});

test('there is no limit at one minute, only a warning before it', () => {
  expect(readTimeScale(49).warns).toBe(false);
  expect(readTimeScale(50).warns).toBe(true);
  expect(readTimeScale(75)).toEqual({ part: 1, warns: true });
});
