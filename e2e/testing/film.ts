import type { Page } from 'playwright';
import { writeWebm } from '../../src/media/engine/webm';

const [WIDTH, HEIGHT] = [320, 180];
/** A few frames are enough to be seen moving on. */
const STILL = { framesPerSecond: 4, keyFrameEvery: 1 };
const REAL = { framesPerSecond: 24, keyFrameEvery: 48 };

/** A lossy WebP picture holds exactly one key frame of VP8. */
async function drawKeyFrame(page: Page): Promise<Buffer> {
  const address = await page.evaluate(
    (size) => {
      const canvas = Object.assign(document.createElement('canvas'), size);
      const context = canvas.getContext('2d', { alpha: false }) as CanvasRenderingContext2D;
      context.fillStyle = 'slateblue';
      context.fillRect(0, 0, size.width, size.height);
      return canvas.toDataURL('image/webp', 0.5);
    },
    { width: WIDTH, height: HEIGHT },
  );
  const picture = Buffer.from(address.slice(address.indexOf(',') + 1), 'base64');
  const chunk = picture.indexOf('VP8 ');
  return picture.subarray(chunk + 8, chunk + 8 + picture.readUInt32LE(chunk + 4));
}

/**
 * A silent, seekable WebM of one still picture. Recording one would take as long as it lasts. With a bit rate, in
 * Mbit/s, it loads and seeks like a real film: decoders ignore what follows a picture.
 */
export async function makeFilm(page: Page, seconds: number, bitRate = 0): Promise<Buffer> {
  const { framesPerSecond, keyFrameEvery } = bitRate > 0 ? REAL : STILL;
  const picture = await drawKeyFrame(page);
  const data = new Uint8Array(Math.max(picture.length, Math.round((bitRate * 125_000) / framesPerSecond)));
  data.set(picture);
  const frames = Array.from({ length: seconds * framesPerSecond }, (_, index) => ({
    timeMs: Math.round((index * 1000) / framesPerSecond),
    isKey: index % keyFrameEvery === 0,
    data,
  }));
  const film = writeWebm({ codec: 'V_VP8', width: WIDTH, height: HEIGHT, durationMs: seconds * 1000, frames });
  return Buffer.from(await film.arrayBuffer());
}
