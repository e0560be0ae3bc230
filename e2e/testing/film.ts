import type { Page } from 'playwright';
import { writeWebm } from '../../src/media/engine/webm';

const SMALL = { width: 320, height: 180 };
/** A few frames are enough to be seen moving on. */
const STILL = { framesPerSecond: 4, keyFrameEvery: 1 };
const REAL = { framesPerSecond: 24, keyFrameEvery: 48 };
const SLIDE = { framesPerSecond: 0.2, keyFrameEvery: 1 };

/** A lossy WebP picture holds exactly one key frame of VP8. */
function findKeyFrame(picture: Buffer): Buffer {
  const chunk = picture.indexOf('VP8 ');
  return picture.subarray(chunk + 8, chunk + 8 + picture.readUInt32LE(chunk + 4));
}

async function drawPicture(page: Page): Promise<Buffer> {
  const address = await page.evaluate((size) => {
    const canvas = Object.assign(document.createElement('canvas'), size);
    const context = canvas.getContext('2d', { alpha: false }) as CanvasRenderingContext2D;
    context.fillStyle = 'slateblue';
    context.fillRect(0, 0, size.width, size.height);
    return canvas.toDataURL('image/webp', 0.5);
  }, SMALL);
  return Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
}

async function repeatFrame(
  data: Uint8Array<ArrayBuffer>,
  size: typeof SMALL,
  seconds: number,
  { framesPerSecond, keyFrameEvery }: typeof REAL,
): Promise<Buffer> {
  const frames = Array.from({ length: seconds * framesPerSecond }, (_, index) => ({
    timeMs: Math.round((index * 1000) / framesPerSecond),
    isKey: index % keyFrameEvery === 0,
    data,
  }));
  const film = writeWebm({ codec: 'V_VP8', ...size, durationMs: seconds * 1000, frames });
  return Buffer.from(await film.arrayBuffer());
}

/**
 * A silent, seekable WebM of one still picture. Recording one would take as long as it lasts. With a bit rate, in
 * Mbit/s, it loads and seeks like a real film: decoders ignore what follows a picture.
 */
export async function makeFilm(page: Page, seconds: number, bitRate = 0): Promise<Buffer> {
  const rate = bitRate > 0 ? REAL : STILL;
  const picture = findKeyFrame(await drawPicture(page));
  const data = new Uint8Array(Math.max(picture.length, Math.round((bitRate * 125_000) / rate.framesPerSecond)));
  data.set(picture);
  return repeatFrame(data, SMALL, seconds, rate);
}

/** A silent film that shows this lossy WebP picture from beginning to end. */
export async function filmPicture(picture: Blob, size: typeof SMALL, seconds: number): Promise<Buffer> {
  const data = findKeyFrame(Buffer.from(await picture.arrayBuffer()));
  return repeatFrame(new Uint8Array(data), size, seconds, SLIDE);
}
