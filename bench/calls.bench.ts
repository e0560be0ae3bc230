import { measureInPage, report } from './page';

await measureInPage(new URL('./calls.page.ts', import.meta.url), async (page) => {
  const ratio = await page.run<number>('joining', 40);
  report('from joining a call to being heard, against bare connections', ratio, { atMost: 1.5 });
});
