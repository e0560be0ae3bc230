/*
 * Plays rows of sound levels through the voice detection as blocks of 50 ms and checks the events
 * and the state that come out. Each step's state goes into the next, as the detection itself
 * remembers nothing. Times in the expected events are those of the block that caused them, so they
 * follow from counting blocks.
 */
import { describe, expect, it } from 'vitest';
import {
  beginManually,
  type Detection,
  type DetectionSettings,
  detectVoice,
  findThresholds,
  initialDetection,
} from './voiceDetection';

const BLOCK_MS = 50;

interface Scene extends Partial<DetectionSettings> {
  isEchoGuarded?: boolean;
  /**
   * The state before the first block, such as one where push-to-talk has already begun.
   */
  from?: Detection;
}

/** The first block is heard at 50 ms. */
function hear(levels: number[], { isEchoGuarded = false, from = initialDetection, ...chosen }: Scene = {}) {
  const settings = { sensitivity: 55, bargeIn: true, startsByVoice: true, ...chosen };
  const events: string[] = [];
  let state = from;
  levels.forEach((level, index) => {
    const now = (index + 1) * BLOCK_MS;
    const step = detectVoice(state, { level, now, durationMs: BLOCK_MS, isEchoGuarded }, settings);
    state = step.state;
    if (step.event) events.push(`${step.event.kind} ${now}`);
  });
  return { state, events };
}

/**
 * The time must be a multiple of the block's length, or the array's length would be a fraction and
 * throw.
 */
const lasting = (ms: number, level: number): number[] => Array(ms / BLOCK_MS).fill(level);
const guarded = { isEchoGuarded: true };
const manual = { from: beginManually(initialDetection, 0) };

// At 55 the margin is 20 - 45 / 85 * 14 = 12.59, so over a floor of 4 a start takes 16.59. The
// other rows reach the limits: 26 and 82 for a barge-in, and a hold of floor + 2.5 where 0.68 of
// the start would be less, as 30.5 against 23.12.
it.each([
  [10, 4, [24, 16.32, 45.6, 20]],
  [55, 4, [16.59, 11.28, 31.52, 14.07]],
  [95, 4, [10, 6.8, 26, 8.8]],
  [95, 28, [34, 30.5, 64.6, 32.8]],
  [10, 28, [48, 32.64, 82, 44]],
])('thresholds at sensitivity %i over a floor of %i', (sensitivity, floor, expected) => {
  const { start, hold, bargeIn, noise } = findThresholds(sensitivity, floor);
  expect([start, hold, bargeIn, noise]).toEqual(expected.map((value) => expect.closeTo(value, 2)));
});

// Levels sit just beside the thresholds for 55 over a floor of 4: 17 starts, 12 only holds, 31 is
// under the barge-in's 31.52 and 32 is over. In the first row the last voice is at 150, so the
// silence is long enough at 1500. The cut at 15100 raises the floor to 28 and the start to 40.59,
// which a level of 50 still passes.
it.each<[string, number[], Scene, string[]]>([
  ['a phrase ends after its silence', [17, 17, 17, ...lasting(2000, 0)], {}, ['start 100', 'finish 1500']],
  ['clicks begin nothing', [90, 4, 90, 4], {}, []],
  ['a quiet voice is missed', [12, 12, 12], {}, []],
  ['unless the sensitivity is high', [12, 12, 12], { sensitivity: 95 }, ['start 100']],
  ['a quiet voice holds a phrase', [17, 17, ...lasting(3000, 12)], {}, ['start 100']],
  ['a pause belongs to the phrase', [17, 17, ...lasting(1300, 0), 17, ...lasting(1300, 0)], {}, ['start 100']],
  ['endless talk is cut and goes on', lasting(15_200, 50), {}, ['start 100', 'finish 15100', 'start 15200']],
  ['the echo of the bot begins nothing', lasting(1000, 31), guarded, []],
  ['talking over the bot stops it once', lasting(1000, 32), guarded, ['bargeIn 250']],
  ['short peaks of the echo do not', [90, 90, 90, 90, 20, 90], guarded, []],
  ['nor does a shout when it is turned off', lasting(1000, 90), { ...guarded, bargeIn: false }, []],
  ['the platform recognises: no start', lasting(1000, 90), { startsByVoice: false }, []],
  ['the platform recognises: no barge-in', lasting(1000, 90), { ...guarded, startsByVoice: false }, []],
  ['push-to-talk outlasts silence, up to the limit', lasting(16_000, 0), manual, ['finish 15000']],
])('%s', (_, levels, scene, events) => {
  expect(hear(levels, scene).events).toEqual(events);
});

// A start credits its two onset blocks, and the last 50 adds one more: 150 ms. A barge-in takes
// five blocks to notice but is credited with two as well.
it('counts only blocks with voice as speech, and two for a barge-in', () => {
  expect(hear([50, 50, 0, 0, 50]).state.recording?.activeSpeechMs).toBe(150);
  expect(hear(lasting(250, 50), guarded).state.recording?.activeSpeechMs).toBe(100);
});

describe('the noise floor', () => {
  it('rises with a fan that would otherwise speak, and a voice still gets through', () => {
    // The first 3 s bring the floor close to 12, which lifts the start to about 24. The louder fan
    // then stays below it and is learnt in turn, while without the first step 20 begins a phrase
    // at once.
    const fan = [...lasting(3000, 12), ...lasting(3000, 20)];
    expect(hear(lasting(3000, 20)).events).toEqual(['start 100']);
    expect(hear([...fan, 45, 45]).events).toEqual(['start 6100']);
  });

  it('learns a fan that is loud from the first moment, after one phrase of it', () => {
    // The phrase is cut at its limit with 20 as its lowest level, which becomes the floor. A start
    // then takes 32.59: too much for the fan, but not for 45.
    expect(hear([...lasting(40_000, 20), 45, 45]).events).toEqual(['start 100', 'finish 15100', 'start 40100']);
  });

  // The levels for the upper bound climb in steps, as each must stay under the noise threshold to
  // be learnt. In the last row the single 3 is the lowest level, and the floor never drops below
  // its old value when a phrase is cut.
  it.each<[string, number[], Scene, number]>([
    ['has a lower bound', lasting(9000, 0), {}, 1.5],
    ['has an upper bound', [12, 20, 28, 35].flatMap((level) => lasting(3000, level)), {}, 28],
    ['does not learn from the bot', lasting(3000, 12), guarded, 4],
    ['does not learn from a phrase', lasting(15_000, 12), manual, 4],
    ['does not learn from long talk with a pause', [...lasting(7000, 50), 3, ...lasting(8050, 50)], {}, 4],
  ])('%s', (_, levels, scene, floor) => {
    expect(hear(levels, scene).state.noiseFloor).toBe(floor);
  });
});
