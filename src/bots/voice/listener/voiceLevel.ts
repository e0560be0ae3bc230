import { clamp } from '../../../core/tools/clamp';

const SPEECH_BAND_HZ = { from: 300, to: 3400 };

/**
 * How much a block sounds like a voice, 0 to 100: its loudness, weighted by the share of its spectrum that lies in the
 * band of speech. Rumble and hiss count less than half.
 */
export function measureVoiceLevel(samples: Float32Array, spectrum: Uint8Array, sampleRate: number): number {
  let energy = 0;
  for (const sample of samples) energy += sample * sample;
  const rms = Math.sqrt(energy / Math.max(1, samples.length)) * 100;

  const { average, share } = measureSpeechBand(spectrum, sampleRate);
  // Even noise has about 0.11 of its spectrum in the band.
  const bandScore = clamp((share - 0.11) / 0.34, 0, 1);
  const bandLevel = Math.min(100, (average / 145) * 100);
  return Math.min(100, rms * 5 * (0.45 + 0.55 * bandScore) + bandLevel * 0.45 * bandScore);
}

function measureSpeechBand(spectrum: Uint8Array, sampleRate: number): { average: number; share: number } {
  const binHz = sampleRate / (2 * spectrum.length);
  // Bin 0 is the signal's constant offset, not sound.
  const first = Math.max(1, Math.floor(SPEECH_BAND_HZ.from / binHz));
  const band = spectrum.subarray(first, Math.ceil(SPEECH_BAND_HZ.to / binHz) + 1);
  const bandSum = sum(band);
  return bandSum === 0
    ? { average: 0, share: 0 }
    : { average: bandSum / band.length, share: bandSum / sum(spectrum.subarray(1)) };
}

const sum = (bins: Uint8Array) => bins.reduce((total, bin) => total + bin, 0);
