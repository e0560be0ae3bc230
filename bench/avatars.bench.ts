import { measureInPage, report } from './page';

await measureInPage(new URL('./avatars.page.tsx', import.meta.url), async (page) => {
  const speed = await page.run<number>('scrolling', 200);
  report('a frame while 200 animated avatars scroll, against a list without frames', 1 / speed, { atMost: 1.5 });
});
