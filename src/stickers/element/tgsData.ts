import { readWithinLimit } from '../../core/transfer/readWithinLimit';
import { getAnimationJson } from './animationJsonCache';
import { ANIMATION_TOO_LARGE, cleanAnimation } from './cleanAnimation';

const MAX_ANIMATION_BYTES = 16 * 1024 * 1024;
/** A decompressor unpacks a whole chunk at once, up to a thousand times its size, before it can be stopped. */
const GZIP_CHUNK_BYTES = 4096;

/** A cleaned animation for one instance of the player: every call gives a new object. */
export async function loadTgsAnimationData(url: string): Promise<object> {
  return JSON.parse(await getAnimationJson(url, async () => cleanAnimation(await downloadText(url))));
}

async function downloadText(url: string): Promise<string> {
  const response = await fetch(url);
  if (!response.ok || !response.body) throw new Error('Failed to load .tgs sticker');
  const bytes = new Uint8Array(await readAnimation(response.body));
  return bytes[0] === 0x1f && bytes[1] === 0x8b ? gunzipToString(bytes) : new TextDecoder().decode(bytes);
}

async function gunzipToString(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  let offset = 0;
  const chunks = new ReadableStream<BufferSource>({
    pull(output) {
      output.enqueue(bytes.subarray(offset, offset + GZIP_CHUNK_BYTES));
      offset += GZIP_CHUNK_BYTES;
      if (offset >= bytes.length) output.close();
    },
  });
  return new TextDecoder().decode(await readAnimation(chunks.pipeThrough(new DecompressionStream('gzip'))));
}

async function readAnimation(stream: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<ArrayBuffer> {
  const data = await readWithinLimit(stream, MAX_ANIMATION_BYTES);
  if (!data) throw new Error(ANIMATION_TOO_LARGE);
  return data.arrayBuffer();
}
