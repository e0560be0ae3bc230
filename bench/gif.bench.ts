import { measureInPage, report } from './page';

await measureInPage(new URL('./gif.page.ts', import.meta.url), async (page) => {
  const speed = await page.run<number>('decoding');
  report("time to decode a GIF, against the browser's decoder", 1 / speed, { atMost: 2 });
  report('longest standstill while it is cut into a panorama, in ms', await page.run('slicing'), { atMost: 100 });
});
