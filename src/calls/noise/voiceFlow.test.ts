/*
 * Drives the voice flow with a fake cleaner that overwrites each frame with known samples and
 * hands it back once enough sound has been heard. Time is counted in samples fed in, not by a
 * clock, so delays are exact. The made-up sound carries its own position, so the output alone
 * shows whether a sample came from the microphone or the cleaner, and whether one was lost or
 * doubled.
 */
import { describe, expect, it } from 'vitest';
import { createVoiceFlow, type Frame } from './voiceFlow';

const MS = 48;
const PLACES = 8192;
/** Clean sound whose every sample tells its place. Exact in 32 bits, and never silence. */
const tellPlace = (place: number) => 0.25 + (place % PLACES) / (2 * PLACES);
const placeOf = (sample = 0) => (sample - 0.25) * 2 * PLACES;
/**
 * Wraps round: from place 8191 to 0 is a distance of 1. A repeated sample gives 0, a skipped one
 * 2.
 */
const distance = (from: number, to: number) => (to - from + PLACES) % PLACES;

/** A flow whose frames come back after some time, filled with known sound. */
function createTestFlow({
  answerMs = 0,
  clean = tellPlace,
}: {
  answerMs?: number;
  clean?(place: number): number;
} = {}) {
  const underWay: { frame: Frame; due: number }[] = [];
  const state = { answerMs, voice: 1, heard: 0 };
  const settings = { enabled: true, strength: 0.75, muted: false };
  let cleaned = 0;
  const flow = createVoiceFlow({
    clean: (frame) => {
      for (let i = 0; i < frame.length; i++) frame[i] = clean(cleaned++) * 32_768;
      underWay.push({ frame, due: state.heard + state.answerMs * MS });
    },
  });
  flow.change(settings);

  return {
    state,
    // Starts from the first settings each time, so an empty change takes back the one before.
    change: (changed: Partial<typeof settings>) => flow.change({ ...settings, ...changed }),
    /** What is played while the microphone hears a steady sound. */
    run(ms: number, { block = 128, sound = 0 } = {}): number[] {
      const blocks = Array.from({ length: Math.round((ms * MS) / block) }, () => {
        const output = new Float32Array(block);
        state.heard += block;
        flow.process(new Float32Array(block).fill(sound), output);
        // Frames return only after `process` has ended, even with no delay, and in the order they
        // left.
        while (underWay[0] && underWay[0].due <= state.heard) {
          flow.receive(underWay[0].frame, state.voice);
          underWay.shift();
        }
        return [...output];
      });
      return blocks.flat();
    },
  };
}

describe('flow of a voice', () => {
  it.each([
    { block: 128, answerMs: 0 },
    { block: 128, answerMs: 25 },
    { block: 1024, answerMs: 0 },
    { block: 100, answerMs: 3 },
  ])('loses and repeats nothing: blocks of $block, cleaned after $answerMs ms', ({ block, answerMs }) => {
    const test = createTestFlow({ answerMs });
    test.run(200, { block });
    const places = test.run(500, { block }).map(placeOf);
    expect(new Set(places.slice(1).map((place, i) => distance(places[i] ?? 0, place)))).toEqual(new Set([1]));
  });

  it('lets the microphone through until clean sound is there', () => {
    const output = createTestFlow({ answerMs: 5 }).run(100, { sound: 0.125 });
    expect(new Set(output.slice(0, 40 * MS))).toEqual(new Set([0.125]));
    expect(placeOf(output[60 * MS])).toBeGreaterThan(0);
  });

  it('keeps the gate open for 380 ms after the last voice, then lowers what is left', () => {
    const test = createTestFlow({ clean: () => 0.5 });
    test.run(300);
    // Below the threshold of 0.04 + 0.08 * 0.75 = 0.1, so the hold of 38 frames runs out and the
    // gain sinks towards 1 - 0.55 * 0.75 = 0.5875.
    test.state.voice = 0.05;
    const gains = test.run(2000).map((sample) => sample / 0.5);
    expect(gains[400 * MS]).toBe(1);
    expect(gains[480 * MS]).toBeLessThan(0.9);
    expect(gains.at(-1)).toBeCloseTo(1 - 0.55 * 0.75, 3);
  });

  it.each([
    { change: { muted: true }, heard: 0 },
    { change: { enabled: false }, heard: 0.125 },
    { change: { strength: 0 }, heard: 0.125 },
  ])('follows $change at once, and starts anew when it is taken back', ({ change, heard }) => {
    const test = createTestFlow();
    test.run(200);
    test.change(change);
    expect(new Set(test.run(100, { sound: 0.125 }))).toEqual(new Set([heard]));
    test.change({});
    // Clean sound kept from before the change would show here as 0.25 or more.
    expect(new Set(test.run(30, { sound: 0.125 }))).toEqual(new Set([0.125]));
  });

  it('goes on after broken samples', () => {
    const sent: Frame[] = [];
    const flow = createVoiceFlow({ clean: (frame) => sent.push(frame) });
    flow.change({ enabled: true, strength: 1, muted: false });
    for (const sample of [Number.NaN, Number.POSITIVE_INFINITY, 0.5])
      flow.process(new Float32Array(480).fill(sample), new Float32Array(480));
    expect(sent.flatMap((frame) => [...frame]).every(Number.isFinite)).toBe(true);
    // Both broken blocks count as zeros and leave the offset at 0. The first 0.5 then becomes
    // 16384 less about 65.5 of new offset, within the 500 that -3 digits allow.
    expect(sent[2]?.[0]).toBeCloseTo(0.5 * 32_768, -3);
  });
});
