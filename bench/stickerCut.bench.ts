import { measureInPage, report } from './page';

await measureInPage(new URL('./stickerCut.page.ts', import.meta.url), async (page) => {
  const aim = { atMost: 100 };
  report('cutting a sticker by the model, longest pause in milliseconds', await page.run('longestPause', true), aim);
  report('cutting a sticker without it, longest pause in milliseconds', await page.run('longestPause', false), aim);
});
