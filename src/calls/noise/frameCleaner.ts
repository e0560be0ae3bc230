import { type CreateDenoiser, type Denoiser, FRAME_LENGTH } from './denoiser';

const PEAK = 32_767;
/** No sound is louder: the denoiser has lost itself. */
const IMPOSSIBLE_PEAK = 38_000;
/** What passes for a frame whose cleaning failed. */
const UNKNOWN_VOICE = 0.5;
const GLITCHES_TO_RENEW = 3;

export interface FrameCleaner {
  /** Cleans a frame in place and tells how likely it holds a voice (0 to 1). Never fails. */
  clean(frame: Float32Array): number;
  /** Forgets the sound before, as for another microphone. */
  reset(): void;
  destroy(): void;
}

/** Guards the ear against a denoiser that fails or runs wild: the sound before it takes the frame's place. */
export function createFrameCleaner(createDenoiser: CreateDenoiser): FrameCleaner {
  let denoiser = renew(null);
  let glitches = 0;
  let raw = new Float32Array(FRAME_LENGTH);
  let rawBefore = new Float32Array(FRAME_LENGTH);

  function renew(old: Denoiser | null): Denoiser | null {
    try {
      old?.destroy();
      return createDenoiser();
    } catch {
      return null;
    }
  }

  function reset(): void {
    denoiser = renew(denoiser);
    glitches = 0;
    rawBefore.fill(0);
  }

  function denoise(frame: Float32Array): number {
    try {
      return denoiser?.processFrame(frame) ?? Number.NaN;
    } catch {
      return Number.NaN;
    }
  }

  return {
    clean(frame) {
      if (!denoiser) return 1;
      raw.set(frame);
      let voice = denoise(frame);

      const state = Number.isFinite(voice) ? judge(frame, Math.max(energy(raw), energy(rawBefore))) : 'broken';
      glitches = state === 'glitch' ? glitches + 1 : 0;
      if (state === 'broken' || glitches === GLITCHES_TO_RENEW) {
        frame.set(rawBefore);
        voice = UNKNOWN_VOICE;
        reset();
      } else {
        for (let i = 0; i < frame.length; i++) frame[i] = Math.min(PEAK, Math.max(-PEAK, frame[i] ?? 0));
      }

      [raw, rawBefore] = [rawBefore, raw];
      return voice;
    },
    reset,
    destroy: () => {
      denoiser?.destroy();
      denoiser = null;
    },
  };
}

/** A cleaned frame may be far louder than what went in, or a loud buzz, only by accident. */
function judge(frame: Float32Array, rawEnergy: number): 'sound' | 'glitch' | 'broken' {
  let loudness = 0;
  let roughness = 0;
  let crossings = 0;
  let before = frame[0] ?? 0;
  for (const sample of frame) {
    if (!(Math.abs(sample) <= IMPOSSIBLE_PEAK)) return 'broken';
    loudness += sample * sample;
    roughness += (sample - before) ** 2;
    if (sample >= 0 !== before >= 0) crossings++;
    before = sample;
  }
  const atLevel = (level: number) => frame.length * level * level;
  if (loudness <= atLevel(6000)) return 'sound';

  const isBlast = loudness > Math.max(25 * rawEnergy, atLevel(12_000));
  const isBuzz = crossings > 360 && roughness > 3.2 * loudness && loudness > Math.max(6 * rawEnergy, atLevel(8000));
  return isBlast || isBuzz ? 'glitch' : 'sound';
}

function energy(frame: Float32Array): number {
  let sum = 0;
  for (const sample of frame) sum += sample * sample;
  return sum;
}
