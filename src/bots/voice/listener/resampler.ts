import { clamp } from '../../../core/tools/clamp';

const TARGET_SAMPLE_RATE = 16_000;

/**
 * Turns blocks of a stream into 16-bit samples at 16 kHz, each the average of the input that it covers. A block rarely
 * ends where an output sample does, so the remainder is carried over: dropping it would click at every block.
 */
export class Resampler {
  /** Input at 16 kHz or below keeps its rate. */
  readonly outputRate: number;
  /** Input samples for each output sample. */
  readonly #step: number;
  #tail = new Float32Array(0);
  /** Where in the tail's first sample the next output begins, 0 to 1. */
  #fraction = 0;

  constructor(inputRate: number) {
    this.outputRate = Math.min(inputRate, TARGET_SAMPLE_RATE);
    this.#step = inputRate / this.outputRate;
  }

  downsampleToPcm16(block: Float32Array): Int16Array {
    const input = new Float32Array(this.#tail.length + block.length);
    input.set(this.#tail);
    input.set(block, this.#tail.length);

    const output = new Int16Array(Math.floor((input.length - this.#fraction) / this.#step));
    let position = this.#fraction;
    for (let i = 0; i < output.length; i++) {
      output[i] = toPcm16(average(input, position, position + this.#step));
      position += this.#step;
    }

    const consumed = Math.min(input.length, Math.floor(position));
    this.#tail = input.slice(consumed);
    this.#fraction = position - consumed;
    return output;
  }
}

/** The samples at the edges count by the part of them that lies inside. */
function average(samples: Float32Array, from: number, to: number): number {
  let sum = 0;
  for (let i = Math.floor(from); i < to; i++) sum += (samples[i] ?? 0) * (Math.min(to, i + 1) - Math.max(from, i));
  return sum / (to - from);
}

function toPcm16(sample: number): number {
  const clamped = clamp(sample, -1, 1);
  return Math.round(clamped * (clamped < 0 ? 32_768 : 32_767));
}
