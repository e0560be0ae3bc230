export const ID = {
  header: 0x1a45dfa3,
  segment: 0x18538067,
  tracks: 0x1654ae6b,
  trackEntry: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  video: 0xe0,
  alphaMode: 0x53c0,
  cluster: 0x1f43b675,
  simpleBlock: 0xa3,
};
/** Elements whose children matter here. */
const PARENTS = new Set([ID.segment, ID.tracks, ID.trackEntry, ID.video, ID.cluster]);
const AUDIO_TRACK = 2;
/** They stand between a block's track number and its flags. */
const TIMESTAMP_BYTES = 2;

/**
 * The audio blocks of a WebM file, as parts of it: first a byte of flags, then the sound. Other formats have none.
 * A stranger's file may consist of millions of empty elements, hence the bound.
 */
export function* readAudioBlocks(file: Uint8Array, maxElements = Number.POSITIVE_INFINITY): Generator<Uint8Array> {
  const tracks: { number?: number; type?: number }[] = [];
  let elements = 0;

  for (const { id, content } of readElements(file)) {
    elements += 1;
    if (elements > maxElements) return;
    if (id === ID.trackEntry) tracks.push({});
    const track = tracks.at(-1);
    if (track && id === ID.trackNumber) track.number = toNumber(content);
    if (track && id === ID.trackType) track.type = toNumber(content);
    if (id !== ID.simpleBlock) continue;

    const owner = readVarInt(content, 0);
    if (!owner || !tracks.some(({ number, type }) => number === owner.value && type === AUDIO_TRACK)) continue;
    const block = content.subarray(owner.end + TIMESTAMP_BYTES);
    if (block.length > 0) yield block;
  }
}

/**
 * The elements of a WebM file in their order, up to the first damaged one. A parent comes without content and its
 * children follow it: its size is never used, since a recorder doesn't know it yet when it writes the parent.
 */
export function* readElements(file: Uint8Array): Generator<{ id: number; content: Uint8Array }> {
  if (toNumber(file.subarray(0, 4)) !== ID.header) return;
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
