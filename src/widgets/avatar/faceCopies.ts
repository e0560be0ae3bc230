import { MAX_SHOWN_PIXELS } from '../../../protocol/limits';
import { BoundedCache } from '../../core/tools/boundedCache';
import { createKeyedMutex, createMutex } from '../../core/tools/mutex';
import { SMALL_PIXELS } from '../kit/BoundedImage';
import { openFrames } from '../photo/frames';
import { isAnimatedPicture } from '../photo/imageFormat';
import { measureAddress } from '../photo/measurePicture';
import { shrinkPicture } from '../photo/shrinkPicture';

/** The largest face of a list, on a screen with three pixels for each of its own. */
const SIDE = 240;
/** Most faces fit in here, and the first frame of nearly all that move: the rest of their 20 MB is never loaded. */
const START_BYTES = 1024 * 1024;

interface FaceCopy {
  /** Null if there is nothing to show. */
  address: string | null;
  bytes: number;
}

/** They own the addresses of their copies. */
const copies = new BoundedCache<string, FaceCopy>({
  maxEntries: 1000,
  maxWeight: 32 * 1024 * 1024,
  weigh: ({ bytes }) => bytes,
  release: ({ address }) => address && URL.revokeObjectURL(address),
});
const oncePerAddress = createKeyedMutex<string>();
/** Each may take 20 MB as a file, and more unpacked. */
const oneByOne = createMutex();

/** For a face that comes up again, and should show at once. Undefined if it is new. */
export const findFaceCopy = (address: string): FaceCopy['address'] | undefined => copies.get(address)?.address;

/**
 * What a list shows of a face, however large its file is and whether or not it moves: a small still picture, made once.
 * Null for what is damaged, or unpacks to too much. Fails for what can't be loaded, and for what only an `img` can open.
 */
export function copyFace(address: string, signal: AbortSignal): Promise<string | null> {
  const copyOnce = async () => {
    if (!copies.has(address)) copies.set(address, await makeCopy(address, signal));
    return findFaceCopy(address) ?? null;
  };
  return oncePerAddress(address, copyOnce, { signal });
}

async function makeCopy(address: string, signal: AbortSignal): Promise<FaceCopy> {
  const load = async (headers?: HeadersInit) => (await fetch(address, { headers, signal })).blob();
  const start = await load({ Range: `bytes=0-${START_BYTES - 1}` });
  const isWhole = start.size !== START_BYTES;
  const file = { address: URL.createObjectURL(start), bytes: start.size };
  const [size, isMoving] = await Promise.all([measureAddress(file.address), isAnimatedPicture(start)]);
  const pixels = size ? size.width * size.height : 0;
  // Most are so, and show as soon as they are loaded.
  if (size && isWhole && !isMoving && pixels <= SMALL_PIXELS) return file;
  URL.revokeObjectURL(file.address);
  if (!size && !isMoving) throw new Error('No picture that a script can read');
  // An `img` would parse all of an animation anew with each piece that arrives.
  if (!size) return { address: null, bytes: 0 };

  const shrink = async () => {
    const frame = isMoving && pixels <= MAX_SHOWN_PIXELS ? await decodeFirstFrame(start) : null;
    try {
      const small = await shrinkPicture(frame ?? (isWhole ? start : await load()), SIDE, signal);
      return { address: small, bytes: small?.length ?? 0 };
    } finally {
      frame?.close();
    }
  };
  return oneByOne(shrink, { signal });
}

/** Null if it needs more of the file, or this browser can't tell frames apart. */
async function decodeFirstFrame(start: Blob): Promise<VideoFrame | null> {
  if (typeof ImageDecoder === 'undefined') return null;
  // A stream, since the decoder refuses a buffer with a file that breaks off.
  const decoder = await openFrames(start, start.stream());
  try {
    return (await decoder.decode()).image;
  } catch {
    return null;
  } finally {
    decoder.close();
  }
}
