const ID = {
  header: 0x1a45dfa3,
  segment: 0x18538067,
  tracks: 0x1654ae6b,
  trackEntry: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  cluster: 0x1f43b675,
  simpleBlock: 0xa3,
};
/** Elements whose children matter here. */
const PARENTS = new Set([ID.segment, ID.tracks, ID.trackEntry, ID.cluster]);
const AUDIO_TRACK = 2;
const KEY_FRAME = 0x80;
/** They stand between a block's track number and its flags. */
const TIMESTAMP_BYTES = 2;

/**
 * Marks every audio block of a WebM file as a key frame, in place, and answers whether anything changed.
 * Firefox records them unmarked; Chromium then finds no place to start from and can't play the file.
 * Video blocks, other formats and everything after a damaged element stay as they are.
 */
export function markAudioKeyFrames(file: Uint8Array): boolean {
  if (toNumber(file.subarray(0, 4)) !== ID.header) return false;
  const tracks: { number?: number; type?: number }[] = [];
  let isChanged = false;

  for (const { id, content } of readElements(file)) {
    if (id === ID.trackEntry) tracks.push({});
    const track = tracks.at(-1);
    if (track && id === ID.trackNumber) track.number = toNumber(content);
    if (track && id === ID.trackType) track.type = toNumber(content);
    if (id !== ID.simpleBlock) continue;

    const owner = readVarInt(content, 0);
    if (!owner || !tracks.some(({ number, type }) => number === owner.value && type === AUDIO_TRACK)) continue;
    const flagsAt = owner.end + TIMESTAMP_BYTES;
    const flags = content[flagsAt];
    if (flags === undefined || flags & KEY_FRAME) continue;
    content[flagsAt] = flags | KEY_FRAME;
    isChanged = true;
  }
  return isChanged;
}

/**
 * The elements in the order of the file, up to the first damaged one. A parent comes without content and its
 * children follow it: its size is never used, since a recorder doesn't know it yet when it writes the parent.
 */
function* readElements(file: Uint8Array): Generator<{ id: number; content: Uint8Array }> {
  let at = 0;
  while (true) {
    const name = readVarInt(file, at);
    const size = name && readVarInt(file, name.end);
    if (!name || !size) return;
    const id = toNumber(file.subarray(at, name.end)); // an id keeps its length marker
    at = PARENTS.has(id) ? size.end : size.end + size.value;
    if (at > file.length) return;
    yield { id, content: file.subarray(size.end, at) };
  }
}

/** A number of one to eight bytes: the first set bit marks its length. All other bits set means "unknown". */
function readVarInt(bytes: Uint8Array, at: number): { value: number; end: number } | null {
  const first = bytes[at];
  if (!first) return null;
  const length = Math.clz32(first) - 23;
  const end = at + length;
  if (end > bytes.length) return null;
  const mask = 0xff >> length;
  const rest = bytes.subarray(at + 1, end);
  const isUnknown = (first & mask) === mask && rest.every((byte) => byte === 0xff);
  return { value: isUnknown ? Number.POSITIVE_INFINITY : toNumber(rest, first & mask), end };
}

function toNumber(bytes: Uint8Array, highBits = 0): number {
  return bytes.reduce((value, byte) => value * 256 + byte, highBits);
}
