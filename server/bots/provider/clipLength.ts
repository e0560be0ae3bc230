const WAV_HEADER_BYTES = 44;
const ID3_HEADER_BYTES = 10;

/** In kbit/s, by the index in a frame's header. 0 for those that no file uses. */
const BITRATES = {
  mpeg1: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0],
  mpeg2: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0],
};
const SAMPLE_RATES = [44_100, 48_000, 32_000, 0];

/** How long an MP3 or WAV sounds, in milliseconds; undefined for anything else. */
export function clipLength(bytes: Buffer): number | undefined {
  if (bytes.length > WAV_HEADER_BYTES && bytes.toString('latin1', 0, 4) === 'RIFF') {
    // Of the bytes that are there: providers that send while they speak can't know the length for the header.
    return (1000 * (bytes.length - WAV_HEADER_BYTES)) / bytes.readUInt32LE(28);
  }
  return mp3Length(bytes) || undefined;
}

/** Adds up the frames, since their bitrate may vary. */
function mp3Length(bytes: Buffer): number {
  let length = 0;
  for (let at = id3Length(bytes); at + 4 <= bytes.length; ) {
    const frame = readFrame(bytes.readUInt32BE(at));
    if (!frame) break;
    length += frame.ms;
    at += frame.bytes;
  }
  return length;
}

/** Of the tags before the first frame. Their length has seven bits in each byte. */
function id3Length(bytes: Buffer): number {
  if (bytes.length < ID3_HEADER_BYTES || bytes.toString('latin1', 0, 3) !== 'ID3') return 0;
  return ID3_HEADER_BYTES + bytes.subarray(6, 10).reduce((length, byte) => length * 128 + byte, 0);
}

/** Null for what is no header of an MP3 frame. */
function readFrame(header: number): { ms: number; bytes: number } | null {
  const version = (header >>> 19) & 3; // 3: MPEG-1, 2: MPEG-2, 0: MPEG-2.5
  const isLayer3 = ((header >>> 17) & 3) === 1;
  const isMpeg1 = version === 3;
  const bitrate = (isMpeg1 ? BITRATES.mpeg1 : BITRATES.mpeg2)[(header >>> 12) & 15];
  const fullRate = SAMPLE_RATES[(header >>> 10) & 3];
  if (header >>> 21 !== 0x7ff || version === 1 || !isLayer3 || !bitrate || !fullRate) return null;
  const sampleRate = isMpeg1 ? fullRate : fullRate / (version === 2 ? 2 : 4);
  const samples = isMpeg1 ? 1152 : 576;
  const padding = (header >>> 9) & 1;
  return { ms: (1000 * samples) / sampleRate, bytes: Math.floor((samples * 125 * bitrate) / sampleRate) + padding };
}
