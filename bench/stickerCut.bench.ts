/*
 * Reports how long the page stalls while a sticker is cut from a photo, with the model and without
 * it, and while the magic wand erases its ground, with 100 ms allowed each time.
 */
import { measureInPage, report } from './page';

await measureInPage(new URL('./stickerCut.page.ts', import.meta.url), async (page) => {
  const aim = { atMost: 100 };
  report('cutting a sticker by the model, longest pause in milliseconds', await page.run('longestPause', true), aim);
  report('cutting a sticker without it, longest pause in milliseconds', await page.run('longestPause', false), aim);
  for (const region of [true, false]) {
    const what = region ? 'a region' : 'a colour everywhere';
    report(
      `the magic wand on ${what}, longest task of the page in milliseconds`,
      await page.run('wandPause', region),
      aim,
    );
  }
});
