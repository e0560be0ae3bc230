import type { Page } from 'playwright';
import { writeWebm } from '../../src/media/engine/webm';

const [WIDTH, HEIGHT] = [320, 180];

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

/** A silent, seekable WebM of one still picture. Recording one would take as long as it lasts. */
export async function makeFilm(page: Page, seconds: number): Promise<Buffer> {
  const data = new Uint8Array(await drawKeyFrame(page));
  const frames = Array.from({ length: seconds * 4 }, (_, index) => ({ timeMs: index * 250, isKey: true, data }));
  const film = writeWebm({ codec: 'V_VP8', width: WIDTH, height: HEIGHT, durationMs: seconds * 1000, frames });
  return Buffer.from(await film.arrayBuffer());
}
