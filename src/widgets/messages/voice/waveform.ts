import { clamp } from '../../../core/tools/clamp';

/** The silhouette of somebody speaking, in percent of the height. */
const DEFAULT_BARS = [35, 65, 45, 80, 55, 90, 40, 70, 85, 50, 60, 95, 45, 75, 60, 40, 80, 55, 70, 45, 65, 80, 50, 40];

const BAR_COUNT = DEFAULT_BARS.length;

/** Bars for a note that nobody has measured yet: always the same ones for the same text. */
export function getDeterministicBars(seed: string, count = BAR_COUNT): number[] {
  if (!seed) return DEFAULT_BARS;
  // FNV-1a, then xorshift.
  let state = 2166136261;
  for (let index = 0; index < seed.length; index += 1) state = Math.imul(state ^ seed.charCodeAt(index), 16777619);

  return Array.from({ length: count }, (_, index) => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    const jitter = ((state >>> 0) % 34) - 17;
    const base = DEFAULT_BARS[index % BAR_COUNT] ?? 0;
    return clamp(Math.round(base * 0.65 + 24 + jitter), 20, 96);
  });
}

/** The loudness of the samples in equal stretches, against the loudest one. */
export function measureBars(samples: Float32Array, count = BAR_COUNT): number[] {
  const stretch = Math.max(1, Math.floor(samples.length / count));
  const loudness = Array.from({ length: count }, (_, index) => {
    const part = samples.subarray(index * stretch, (index + 1) * stretch);
    return Math.sqrt(part.reduce((sum, sample) => sum + sample * sample, 0) / Math.max(1, part.length));
  });
  const peak = Math.max(0.001, ...loudness);
  return loudness.map((level) => clamp(Math.round(18 + (level / peak) ** 0.72 * 82), 18, 100));
}
