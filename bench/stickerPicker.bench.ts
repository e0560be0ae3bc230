/*
 * Compares opening a full sticker picker with showing plain pictures, and checks that 150 packs do
 * not block the page for long.
 */
import { measureInPage, report } from './page';

await measureInPage(new URL('./stickerPicker.page.tsx', import.meta.url), async (page) => {
  const what = 'the picker with 120 stickers, 30 of them animated, against plain pictures';
  // The inverse turns a share of the yardstick's speed into a slowdown: 0.5 becomes 2, the limit.
  report(`opening ${what}`, 1 / (await page.run<number>('opening', 3)), { atMost: 2 });
  report(`the first 30 frames of ${what}`, 1 / (await page.run<number>('opening', 30)), { atMost: 2 });
  const pause = await page.run<number>('openingPause', 150);
  report('opening the picker with 150 packs, longest task of the page in milliseconds', pause, { atMost: 100 });
});
