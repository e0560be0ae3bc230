/*
 * Synthesises short chord loops sample by sample and wraps each as a WAV behind an object URL.
 * `createDemoTracks` passes each entry's chords and tremolo rate to `synthesizeDemoWavBlob`, which
 * does all its work synchronously before returning.
 */
import { encodePcm16ToWavBlob } from '../../core/tools/wav';
import type { MediaTrack } from './playerState';

type Chord = readonly number[];

const SAMPLE_RATE = 22_050;
const PEAK = 14_000;
const DEMO_SECONDS = 8;

const DEMOS = [
  {
    title: 'QEL Ambient Synth (Demo)',
    tremoloHz: 2,
    chords: [
      [220, 277.18, 329.63],
      [196, 246.94, 293.66],
      [174.61, 220, 261.63],
      [164.81, 207.65, 246.94],
    ],
  },
  {
    title: 'QEL Lo-Fi Pulse (Demo)',
    tremoloHz: 3.5,
    chords: [
      [261.63, 329.63, 392],
      [293.66, 369.99, 440],
      [246.94, 311.13, 369.99],
      [220, 261.63, 329.63],
    ],
  },
] satisfies { title: string; tremoloHz: number; chords: Chord[] }[];

/**
 * Every call makes new object URLs, which hold their blobs in memory until revoked. The index
 * keeps ids apart within one millisecond.
 */
export function createDemoTracks(): MediaTrack[] {
  return DEMOS.map(({ title, chords, tremoloHz }, index) => ({
    id: `demo_${Date.now()}_${index + 1}`,
    title,
    artist: 'Аудио',
    kind: 'audio',
    src: URL.createObjectURL(synthesizeDemoWavBlob(chords, DEMO_SECONDS, tremoloHz)),
    duration: DEMO_SECONDS,
    isObjectUrl: true,
  }));
}

export function synthesizeDemoWavBlob(chords: readonly Chord[], seconds: number, tremoloHz: number): Blob {
  const samples = new Int16Array(Math.floor(SAMPLE_RATE * seconds));
  // Eight seconds give 176,400 samples, so four chords get 44,100 each. Rounding down can leave a
  // remainder, which the clamp below gives to the last chord.
  const chordLength = Math.floor(samples.length / chords.length);
  for (const index of samples.keys()) {
    const phase = (2 * Math.PI * index) / SAMPLE_RATE;
    const chord = chords[Math.min(Math.floor(index / chordLength), chords.length - 1)] ?? [];
    const place = (index % chordLength) / chordLength;
    // Fades in over a chord's first tenth and out over its last sixth, so the frequencies change
    // in silence, without a click.
    const envelope = Math.min(1, 10 * place) * Math.min(1, 6 * (1 - place));
    const tremolo = 0.65 + 0.35 * Math.sin(phase * tremoloHz);
    const tone = chord.reduce((sum, frequency) => sum + Math.sin(phase * frequency), 0) / chord.length;
    // The averaged tone stays within ±1 and the tremolo between 0.3 and 1, so PEAK keeps the
    // result inside 16 bits.
    samples[index] = Math.round(tone * envelope * tremolo * PEAK);
  }
  return encodePcm16ToWavBlob([samples], SAMPLE_RATE);
}
