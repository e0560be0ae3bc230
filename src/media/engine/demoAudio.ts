import type { MediaTrack } from './playerState';

type Chord = readonly number[];

const SAMPLE_RATE = 22_050;
const HEADER_BYTES = 44;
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
  const length = Math.floor(SAMPLE_RATE * seconds);
  const chordLength = Math.floor(length / chords.length);
  const file = createMonoWav(length);
  for (let index = 0; index < length; index += 1) {
    const phase = (2 * Math.PI * index) / SAMPLE_RATE;
    const chord = chords[Math.min(Math.floor(index / chordLength), chords.length - 1)] ?? [];
    const place = (index % chordLength) / chordLength;
    const envelope = Math.min(1, 10 * place) * Math.min(1, 6 * (1 - place));
    const tremolo = 0.65 + 0.35 * Math.sin(phase * tremoloHz);
    const tone = chord.reduce((sum, frequency) => sum + Math.sin(phase * frequency), 0) / chord.length;
    file.setInt16(HEADER_BYTES + 2 * index, Math.round(tone * envelope * tremolo * PEAK), true);
  }
  return new Blob([file], { type: 'audio/wav' });
}

/** A header, and room for that many 16-bit samples. */
function createMonoWav(length: number): DataView<ArrayBuffer> {
  const file = new DataView(new ArrayBuffer(HEADER_BYTES + 2 * length));
  const setText = (offset: number, text: string) =>
    new Uint8Array(file.buffer).set(new TextEncoder().encode(text), offset);
  setText(0, 'RIFF');
  file.setUint32(4, file.byteLength - 8, true);
  setText(8, 'WAVEfmt ');
  file.setUint32(16, 16, true); // size of the format
  file.setUint16(20, 1, true); // PCM
  file.setUint16(22, 1, true); // channels
  file.setUint32(24, SAMPLE_RATE, true);
  file.setUint32(28, 2 * SAMPLE_RATE, true); // bytes in a second
  file.setUint16(32, 2, true); // bytes in a sample
  file.setUint16(34, 16, true); // bits in a sample
  setText(36, 'data');
  file.setUint32(40, 2 * length, true);
  return file;
}
