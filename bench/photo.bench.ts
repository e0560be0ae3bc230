/*
 * Reports how fast the photo editor opens a large picture compared with bare decoding, and how
 * many frames a drawn line lags behind the pointer.
 */
import { measureInPage, report } from './page';

/** 12 megapixels. */
const PHOTO = [4000, 3000];
const FRAME_MS = 1000 / 60;

await measureInPage(new URL('./photo.page.tsx', import.meta.url), async (page) => {
  report('opening a photo in the editor, against bare decoding', await page.run('opening', ...PHOTO), { atLeast: 0.5 });
  const delay = await page.run<number>('drawing', ...PHOTO, 60);
  report('frames between a movement and its line', delay / FRAME_MS, { atMost: 1 });
});
