import { DEMO_TRACK_SECONDS } from '../../../protocol/media/party';

export const SAMPLE_RATE = 22_050;
const HEADER_BYTES = 44;
const VOLUME = 0.2;

/** A minor, F, C and G, in hertz. */
const CHORDS = [
  [220, 261.63, 329.63],
  [174.61, 220, 261.63],
  [196, 261.63, 329.63],
  [196, 246.94, 293.66],
];

/** Four soft chords, as a mono 16-bit WAV file. */
export function synthesizeDemoTrack(): Buffer {
  const samplesPerChord = (DEMO_TRACK_SECONDS * SAMPLE_RATE) / CHORDS.length;
  const sound = Buffer.alloc(2 * DEMO_TRACK_SECONDS * SAMPLE_RATE);
  let offset = 0;
  for (const chord of CHORDS) {
    for (let sample = 0; sample < samplesPerChord; sample += 1) {
      // Each chord swells from silence and returns to it, so that nothing clicks.
      const swell = Math.sin((Math.PI * sample) / samplesPerChord);
      const wave = chord.reduce((sum, hertz) => sum + Math.sin((2 * Math.PI * hertz * sample) / SAMPLE_RATE), 0);
      offset = sound.writeInt16LE(Math.round(wave * swell * VOLUME * 0x7fff), offset);
    }
  }
  return Buffer.concat([wavHeader(sound.length), sound]);
}

export function wavHeader(soundBytes: number): Buffer {
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('RIFF', 0);
  header.writeUInt32LE(HEADER_BYTES - 8 + soundBytes, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16); // length of the format chunk
  header.writeUInt16LE(1, 20); // PCM
  header.writeUInt16LE(1, 22); // channels
  header.writeUInt32LE(SAMPLE_RATE, 24);
  header.writeUInt32LE(2 * SAMPLE_RATE, 28); // bytes per second
  header.writeUInt16LE(2, 32); // bytes per sample
  header.writeUInt16LE(16, 34); // bits per sample
  header.write('data', 36);
  header.writeUInt32LE(soundBytes, 40);
  return header;
}
