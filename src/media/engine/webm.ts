type Bytes = Uint8Array<ArrayBuffer>;

export interface EncodedFrame {
  timeMs: number;
  isKey: boolean;
  data: Bytes;
}

/** The first frame must be a key frame, and another must follow at least every 32 s. */
export interface SilentVideo {
  codec: 'V_VP8' | 'V_VP9';
  width: number;
  height: number;
  durationMs: number;
  frames: readonly EncodedFrame[];
}

interface Cluster {
  startMs: number;
  bytes: Bytes;
}

const ID = {
  header: 0x1a45dfa3,
  docType: 0x4282,
  segment: 0x18538067,
  info: 0x1549a966,
  timestampScale: 0x2ad7b1,
  duration: 0x4489,
  tracks: 0x1654ae6b,
  trackEntry: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  codec: 0x86,
  video: 0xe0,
  width: 0xb0,
  height: 0xba,
  cluster: 0x1f43b675,
  timestamp: 0xe7,
  simpleBlock: 0xa3,
  cues: 0x1c53bb6b,
  cuePoint: 0xbb,
  cueTime: 0xb3,
  cuePositions: 0xb7,
  cueTrack: 0xf7,
  cueCluster: 0xf1,
};
const NANOSECONDS_PER_MS = 1_000_000;
const VIDEO_TRACK_TYPE = 1;
const FIRST_TRACK = 0x81;
const KEY_FRAME_FLAG = 0x80;
const FOUR_BYTE_SIZE = 0x1000_0000;

/** Packs encoded frames into a WebM file that knows its length, and where to find each moment. */
export function writeWebm({ codec, width, height, durationMs, frames }: SilentVideo): Blob {
  const info = element(
    ID.info,
    element(ID.timestampScale, uint32(NANOSECONDS_PER_MS)),
    element(ID.duration, float64(durationMs)),
  );
  const track = element(
    ID.trackEntry,
    element(ID.trackNumber, uint32(1)),
    element(ID.trackType, uint32(VIDEO_TRACK_TYPE)),
    element(ID.codec, text(codec)),
    element(ID.video, element(ID.width, uint32(width)), element(ID.height, uint32(height))),
  );
  const head = [info, element(ID.tracks, track)];
  const clusters = toClusters(frames);
  // The index stands before what it points at. Its own size doesn't depend on the positions in it.
  const start = sizeOf([...head, toCues(clusters, 0)]);
  const content = [...head, toCues(clusters, start), ...clusters.map(({ bytes }) => bytes)];
  const segment = element(ID.segment, ...content);
  return new Blob([element(ID.header, element(ID.docType, text('webm'))), segment], { type: 'video/webm' });
}

/** Players seek to the start of a cluster, so each begins with a key frame. */
function toClusters(frames: readonly EncodedFrame[]): Cluster[] {
  const clusters: { startMs: number; content: Bytes[] }[] = [];
  let startMs = 0;
  for (const { timeMs, isKey, data } of frames) {
    if (isKey) {
      startMs = timeMs;
      clusters.push({ startMs, content: [element(ID.timestamp, uint32(startMs))] });
    }
    const offset = timeMs - startMs;
    const head = Uint8Array.of(FIRST_TRACK, offset >> 8, offset, isKey ? KEY_FRAME_FLAG : 0);
    clusters.at(-1)?.content.push(element(ID.simpleBlock, head, data));
  }
  return clusters.map((cluster) => ({ startMs: cluster.startMs, bytes: element(ID.cluster, ...cluster.content) }));
}

/** Without it, players read a film from its start to get to a moment in it. */
function toCues(clusters: readonly Cluster[], start: number): Bytes {
  let position = start;
  const points = clusters.map(({ startMs, bytes }) => {
    const place = [element(ID.cueTrack, uint32(1)), element(ID.cueCluster, uint32(position))];
    position += bytes.length;
    return element(ID.cuePoint, element(ID.cueTime, uint32(startMs)), element(ID.cuePositions, ...place));
  });
  return element(ID.cues, ...points);
}

function sizeOf(parts: readonly Bytes[]): number {
  return parts.reduce((sum, part) => sum + part.length, 0);
}

function element(id: number, ...content: Bytes[]): Bytes {
  const size = sizeOf(content);
  const head = [...uint32(id).slice(Math.floor(Math.clz32(id) / 8)), ...uint32(FOUR_BYTE_SIZE + size)];
  const bytes = new Uint8Array(head.length + size);
  let offset = 0;
  for (const part of [head, ...content]) {
    bytes.set(part, offset);
    offset += part.length;
  }
  return bytes;
}

function text(value: string): Bytes {
  return new TextEncoder().encode(value);
}

function uint32(value: number): Bytes {
  return Uint8Array.of(value >> 24, value >> 16, value >> 8, value);
}

function float64(value: number): Bytes {
  const view = new DataView(new ArrayBuffer(8));
  view.setFloat64(0, value);
  return new Uint8Array(view.buffer);
}
