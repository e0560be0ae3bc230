/*
 * Drives the sound buffer by a counted clock instead of real audio, one block of 128 samples after
 * the other. Each spoken sample has its own position as its value and live sound is -1, so the
 * output itself tells what was heard and how late.
 */
import { describe, expect, it } from 'vitest';
import { createSoundBuffer } from './soundBuffer';

const MS = 48;
const BLOCK = 128;
const LIVE = -1;

/** Frames arrive late by some time; their samples tell when they were spoken. */
function createTestBuffer() {
  const buffer = createSoundBuffer();
  let now = 0;
  let added = 0;
  return {
    run(ms: number, { lateMs = 0, isPause = false } = {}): { played: number[]; delayMs: number } {
      const played: number[] = [];
      for (let block = 0; block * BLOCK < ms * MS; block++) {
        now += BLOCK;
        const output = new Float32Array(BLOCK);
        buffer.play(new Float32Array(BLOCK).fill(LIVE), output);
        played.push(...output);
        // A frame is whole only 480 samples after its start. At 25 ms late the first one is due at
        // 480 + 1200 = 1680, so it comes with the 14th block, at 1792.
        for (; added + 480 + lateMs * MS <= now; added += 480) {
          const spoken = added;
          buffer.add(
            Float32Array.from({ length: 480 }, (_, i) => spoken + i),
            isPause,
          );
        }
      }
      return { played, delayMs: Math.round((now - (played.at(-1) ?? 0)) / MS) };
    },
  };
}

describe('sound buffer', () => {
  it('plays the live sound while frames hang, then goes on with the newest ones', () => {
    const buffer = createTestBuffer();
    buffer.run(200);
    expect(buffer.run(100, { lateMs: 1000 }).played.at(-1)).toBe(LIVE);
    buffer.run(300, { lateMs: 1000 });
    // The held frames come all at once. Up to 80 ms may wait before another 10 ms are added, so
    // the delay stays near 90 ms at most.
    expect(buffer.run(100).delayMs).toBeLessThan(95);
  });

  it('makes up for a slow start in a pause, and not while somebody speaks', () => {
    const buffer = createTestBuffer();
    buffer.run(200, { lateMs: 25 });
    // In 4 seconds come 400 frames, more than the 300 watched before a skip: only the missing
    // pause keeps the delay.
    expect(buffer.run(4000).delayMs).toBeGreaterThan(60);
    const { played, delayMs } = buffer.run(4000, { isPause: true });
    expect(delayMs).toBeLessThan(30);
    expect(played).not.toContain(LIVE);
  });
});
