/** 10 ms at 48 kHz: what the denoiser takes at a time. */
export const FRAME_LENGTH = 480;
export const DENOISER_RATE = 48_000;

/** Remembers the sound before, so each voice needs one of its own. */
export interface Denoiser {
  /** Cleans a frame in place, its samples as 16-bit numbers, and tells how likely it holds a voice (0 to 1). */
  processFrame(frame: Float32Array): number;
  destroy(): void;
}

export type CreateDenoiser = () => Denoiser;

/** Several megabytes: for the noise worker, and for the page only where there can't be one. */
export async function loadDenoiser(): Promise<CreateDenoiser> {
  const { Rnnoise } = await import('@shiguredo/rnnoise-wasm');
  const library = await Rnnoise.load();
  return () => library.createDenoiseState();
}
