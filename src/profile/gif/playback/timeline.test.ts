/*
 * Builds small GIFs in memory, parses them and checks which frame is due at an elapsed time.
 */
import { expect, it } from 'vitest';
import { type ParsedGif, parseGif } from '../parseGif';
import { buildGif } from '../testing/buildGif';
import { buildTimeline, findFrameAtElapsed } from './timeline';

// With three delays of 10 a pass lasts 300 ms, so 3100 leaves 100, exactly where frame 0 ends and
// frame 1 begins.
it.each([
  ['a frame ends where the next begins', [10, 10, 10], 0, 200, 2],
  ['a pass starts again', [10, 10, 10], 0, 3100, 1],
  ['next to no delay is a tenth of a second', [0, 1, 2], 0, 199, 1],
  ['a very short pass waits on its last frame', [2, 2], 0, 90, 1],
  ['the last pass still plays', [10, 10, 10], 2, 300, 0],
  ['after it the last frame stays', [10, 10, 10], 2, 600, 2],
])('%s', (_, delays, loopCount, elapsedMs, frame) => {
  const frames = delays.map((delayCs) => ({ pixels: 0, control: { delayCs } }));
  const gif = parseGif(buildGif({ width: 1, height: 1, frames, loopCount })) as ParsedGif;
  expect(findFrameAtElapsed(buildTimeline(gif), elapsedMs)).toBe(frame);
});
