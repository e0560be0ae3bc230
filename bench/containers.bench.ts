import { measureInPage, report } from './page';

/** 256 MiB in pieces of 4 MiB. */
const CHUNKS = 64;

await measureInPage(new URL('./containers.page.ts', import.meta.url), async (page) => {
  report('sealing a file, against bare AES-GCM', await page.run('encrypting', CHUNKS), { atLeast: 0.9 });
  report('opening it into a file, against bare AES-GCM', await page.run('decrypting', CHUNKS), { atLeast: 0.5 });
});

await measureInPage(new URL('./containers.page.ts', import.meta.url), async (page) => {
  const small = await page.runWatched('thereAndBack', CHUNKS / 4);
  const large = await page.runWatched('thereAndBack', CHUNKS);
  report("the page's memory, against a file a quarter as large", large.peak / small.peak, { atMost: 1.5 });
  console.log(small.peak, large.peak);
});
