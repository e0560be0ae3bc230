import { clamp } from '../../core/tools/clamp';
import type { Size } from '../../widgets/photo/crop';
import { alphaAt, type Pixels, setAlpha } from '../pixels/grid';

/** The model sees every picture stretched to a square of this side. */
export const MODEL_SIDE = 320;

/** Red, green and blue as the model was trained on them. */
const CHANNELS = [
  { mean: 0.485, deviation: 0.229 },
  { mean: 0.456, deviation: 0.224 },
  { mean: 0.406, deviation: 0.225 },
];

const MODEL_SIZE: Size = { width: MODEL_SIDE, height: MODEL_SIDE };

/** One plane for each channel. Transparent parts are shown to the model as white. */
export function toModelInput(pixels: Pixels, size: Size): Float32Array {
  const input = new Float32Array(CHANNELS.length * MODEL_SIDE * MODEL_SIDE);
  for (const [channel, { mean, deviation }] of CHANNELS.entries()) {
    const plane = new Float32Array(size.width * size.height).map((_, index) => {
      const onWhite = 1 - (1 - (pixels[index * 4 + channel] ?? 0) / 255) * (alphaAt(pixels, index) / 255);
      return (onWhite - mean) / deviation;
    });
    input.set(resample(plane, size, MODEL_SIZE), channel * MODEL_SIDE * MODEL_SIDE);
  }
  return input;
}

/** The mask is not stretched to its own range: in a picture without a subject that would make one out of noise. */
export function applyModelMask(pixels: Pixels, size: Size, mask: Float32Array): void {
  resample(mask, MODEL_SIZE, size).forEach((share, index) => {
    setAlpha(pixels, index, share * alphaAt(pixels, index));
  });
}

/** Bilinear, which is enough: a sticker is less than twice the model's side. */
function resample(plane: Float32Array, from: Size, to: Size): Float32Array {
  const at = (x: number, y: number) => plane[y * from.width + x] ?? 0;
  const mix = (one: number, other: number, share: number) => one + (other - one) * share;
  const result = new Float32Array(to.width * to.height);
  for (let row = 0; row < to.height; row++) {
    const y = clamp(((row + 0.5) * from.height) / to.height - 0.5, 0, from.height - 1);
    for (let column = 0; column < to.width; column++) {
      const x = clamp(((column + 0.5) * from.width) / to.width - 0.5, 0, from.width - 1);
      const upper = mix(at(Math.floor(x), Math.floor(y)), at(Math.ceil(x), Math.floor(y)), x % 1);
      const lower = mix(at(Math.floor(x), Math.ceil(y)), at(Math.ceil(x), Math.ceil(y)), x % 1);
      result[row * to.width + column] = mix(upper, lower, y % 1);
    }
  }
  return result;
}
