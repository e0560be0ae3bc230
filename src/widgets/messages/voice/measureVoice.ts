import { measureBars } from './waveform';
import { readAudioBlocks } from './webmAudio';

export interface Waveform {
  bars: number[];
  /** In seconds. */
  duration: number;
}

export const MAX_SECONDS = 5 * 60;
/** Recorders make at most fifty packets a second. */
const MAX_PACKETS = MAX_SECONDS * 50;
/** A packet holds up to 0.12 s, so these are at most a minute. */
const PACKETS_AT_ONCE = 500;

const SAMPLE_RATE = 48_000;
/** One sample of six is enough for the outline of a voice. */
const STEP = 6;

/**
 * The bars of a recorded note. Null for a long one, and for what our recorder doesn't make.
 *
 * A few megabytes can hold hours of silence, and neither the file's header nor the sender's word says so. So the note
 * is decoded in pieces, up to the longest that is worth it: the browser's decoder for whole files would unpack it all.
 */
export async function measureVoice(file: Uint8Array): Promise<Waveform | null> {
  const samples: number[] = [];
  const decoder = new AudioDecoder({
    output: (sound) => {
      const part = new Float32Array(sound.numberOfFrames);
      sound.copyTo(part, { planeIndex: 0, format: 'f32-planar' });
      sound.close();
      for (let at = 0; at < part.length; at += STEP) samples.push(part[at] ?? 0);
    },
    error: () => undefined, // `flush` fails too
  });
  const isTooLong = () => samples.length > (MAX_SECONDS * SAMPLE_RATE) / STEP;

  try {
    decoder.configure({ codec: 'opus', sampleRate: SAMPLE_RATE, numberOfChannels: 1 });
    let packets = 0;
    for (const block of readAudioBlocks(file, 2 * MAX_PACKETS)) {
      packets += 1;
      decoder.decode(new EncodedAudioChunk({ type: 'key', timestamp: packets, data: block.subarray(1) }));
      if (packets % PACKETS_AT_ONCE !== 0) continue;
      await decoder.flush();
      if (isTooLong() || packets > MAX_PACKETS) return null;
    }
    await decoder.flush();
  } finally {
    if (decoder.state !== 'closed') decoder.close();
  }
  if (samples.length === 0 || isTooLong()) return null;
  return { bars: measureBars(Float32Array.from(samples)), duration: (samples.length * STEP) / SAMPLE_RATE };
}
