import { FRAME_LENGTH } from './denoiser';

/** Clean sound comes in its own time: 40 ms of it lie ready before it is played. */
const CUSHION = 4 * FRAME_LENGTH;
/** After a hitch, more than this may arrive at once: the surplus is skipped. */
const MOST_WAITING = 8 * FRAME_LENGTH;
/** What wasn't needed for three seconds is only delay, and is skipped. These 10 ms stay. */
const RESERVE = FRAME_LENGTH;
const WATCHED_FRAMES = 300;
const CROSS_FADE = 240;
/** A power of two above all that can wait, so that positions wrap by masking. */
const RING_LENGTH = 8192;
const RING_MASK = RING_LENGTH - 1;

/** Sound that comes in frames and bursts, and is played steadily. */
export interface SoundBuffer {
  add(frame: Float32Array, isPause: boolean): void;
  /** While nothing is ready, the live sound is played. */
  play(live: Float32Array, output: Float32Array): void;
  clear(): void;
}

export function createSoundBuffer(): SoundBuffer {
  const ring = new Float32Array(RING_LENGTH);
  let readAt = 0;
  let waiting = 0;
  let isPlaying = false;
  let fadeInLeft = 0;
  let lastPlayed = 0;
  let unused = CUSHION;
  let framesWatched = 0;

  /** Through a fade instead of a jump. */
  function skip(samples: number): void {
    for (let i = 0; i < CROSS_FADE; i++) {
      const next = (readAt + samples + i) & RING_MASK;
      ring[next] = mix(ring[(readAt + i) & RING_MASK] ?? 0, ring[next] ?? 0, i / CROSS_FADE);
    }
    readAt = (readAt + samples) & RING_MASK;
    waiting -= samples;
  }

  function watchAnew(): void {
    unused = RING_LENGTH;
    framesWatched = 0;
  }

  return {
    add(frame, isPause) {
      if (waiting > MOST_WAITING) skip(waiting - CUSHION);
      // In a pause nobody notices.
      if (isPlaying && isPause && framesWatched >= WATCHED_FRAMES) {
        if (unused > RESERVE) skip(unused - RESERVE);
        watchAnew();
      }
      framesWatched++;

      for (const sample of frame) ring[(readAt + waiting++) & RING_MASK] = sample;
      if (!isPlaying && waiting >= CUSHION) {
        isPlaying = true;
        fadeInLeft = CROSS_FADE;
        watchAnew();
      }
    },

    play(live, output) {
      if (!isPlaying) {
        output.set(live);
        return;
      }
      const ready = Math.min(waiting, output.length);
      for (let i = 0; i < ready; i++) {
        const sample = ring[readAt] ?? 0;
        readAt = (readAt + 1) & RING_MASK;
        lastPlayed = fadeInLeft > 0 ? mix(sample, live[i] ?? 0, fadeInLeft-- / CROSS_FADE) : sample;
        output[i] = lastPlayed;
      }
      waiting -= ready;
      unused = Math.min(unused, waiting);

      // The next frame is late: better the live sound than a gap.
      const gap = output.length - ready;
      for (let i = 0; i < gap; i++) output[ready + i] = mix(lastPlayed, live[ready + i] ?? 0, (i + 1) / gap);
      isPlaying = gap === 0;
    },

    clear() {
      waiting = 0;
      isPlaying = false;
    },
  };
}

function mix(from: number, to: number, part: number): number {
  return from + (to - from) * part;
}
