import type { Recording } from './voiceDetection';

/** Half a second at 16 kHz. A phrase is noticed only after it has begun: without this its first syllable is lost. */
export const PRE_ROLL_MAX_SAMPLES = 8000;
export const MIN_SPEECH_MS = 260;
const MIN_MANUAL_SAMPLES = 1600;
/** As parts of full scale. */
const MIN_PEAK = { manual: 0.008, automatic: 0.012 };

/** The sound of the next utterance: the last half second while nobody speaks, and everything from then on. */
export class UtteranceBuffer {
  #chunks: Int16Array[] = [];

  pushPreRoll(pcm: Int16Array): void {
    this.#chunks.push(pcm);
    while (countSamples(this.#chunks.slice(1)) >= PRE_ROLL_MAX_SAMPLES) this.#chunks.shift();
  }

  record(pcm: Int16Array): void {
    this.#chunks.push(pcm);
  }

  /** Leaves the buffer empty. */
  take(): Int16Array[] {
    return this.#chunks.splice(0);
  }
}

/** A cough, a slip of the finger or silence is not worth the provider's time, and it would invent words for them. */
export function isWorthSending(
  chunks: readonly Int16Array[],
  { isManual, activeSpeechMs }: Pick<Recording, 'isManual' | 'activeSpeechMs'>,
): boolean {
  const isLongEnough = isManual ? countSamples(chunks) >= MIN_MANUAL_SAMPLES : activeSpeechMs >= MIN_SPEECH_MS;
  const minPeak = 32_768 * (isManual ? MIN_PEAK.manual : MIN_PEAK.automatic);
  return isLongEnough && chunks.some((chunk) => chunk.some((sample) => Math.abs(sample) >= minPeak));
}

function countSamples(chunks: readonly Int16Array[]): number {
  return chunks.reduce((sum, chunk) => sum + chunk.length, 0);
}
