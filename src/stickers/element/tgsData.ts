import { ANIMATION_TOO_LARGE, cleanAnimation } from './cleanAnimation';

const MAX_ANIMATION_BYTES = 16 * 1024 * 1024;
const MAX_CACHED_CHARACTERS = 24 * 1024 * 1024;
/** A decompressor unpacks a whole chunk at once, up to a thousand times its size, before it can be stopped. */
const GZIP_CHUNK_BYTES = 4096;

/** Cleaned text by URL, least recently used first. Text, because the player changes the object that it is given. */
let animationJsonCache = new Map<string, string>();

/** A cleaned animation for one instance of the player: every call gives a new object. */
export async function loadTgsAnimationData(url: string): Promise<object> {
  // Taken before the wait, so that a download that outlasts a logout doesn't land in the new cache.
  const cache = animationJsonCache;
  const text = cache.get(url) ?? cleanAnimation(await downloadText(url));
  setCachedAnimationJson(cache, url, text);
  return JSON.parse(text);
}

export function clearAnimationJsonCache(): void {
  animationJsonCache = new Map();
}

function setCachedAnimationJson(cache: Map<string, string>, url: string, text: string): void {
  cache.delete(url);
  cache.set(url, text);
  let characters = 0;
  for (const [cachedUrl, cached] of [...cache].reverse()) {
    characters += cached.length;
    if (characters > MAX_CACHED_CHARACTERS) cache.delete(cachedUrl);
  }
}

async function downloadText(url: string): Promise<string> {
  const response = await fetch(url);
  if (!response.ok || !response.body) throw new Error('Failed to load .tgs sticker');
  const bytes = new Uint8Array(await readWithinLimit(response.body));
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
  return new TextDecoder().decode(await readWithinLimit(chunks.pipeThrough(new DecompressionStream('gzip'))));
}

async function readWithinLimit(stream: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<ArrayBuffer> {
  const reader = stream.getReader();
  const chunks: BlobPart[] = [];
  let size = 0;
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    size += next.value.length;
    if (size > MAX_ANIMATION_BYTES) {
      await reader.cancel();
      throw new Error(ANIMATION_TOO_LARGE);
    }
    chunks.push(next.value);
  }
  return new Blob(chunks).arrayBuffer();
}
