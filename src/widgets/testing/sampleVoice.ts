import { encodePcm16ToWavBlob } from '../../core/tools/wav';

const SAMPLE_RATE = 8000;

/** A sound file for developers' pages and tests: somebody hums words and pauses between them. */
export function sampleVoice(seconds: number, pitch = 180): Blob {
  const samples = Int16Array.from({ length: seconds * SAMPLE_RATE }, (_, index) => {
    const time = index / SAMPLE_RATE;
    const words = Math.max(0, Math.sin(time * 7) + 0.6 * Math.sin(time * 2.3));
    return 5000 * words * Math.sin(2 * Math.PI * pitch * time);
  });
  return encodePcm16ToWavBlob([samples], SAMPLE_RATE);
}
