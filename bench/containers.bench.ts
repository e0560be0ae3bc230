import { measureInPage, report } from './page';

/** 256 MiB in pieces of 4 MiB. */
const CHUNKS = 64;

await measureInPage(new URL('./containers.page.ts', import.meta.url), async (page) => {
  const bare = await page.runWatched('encryptBare', CHUNKS);
  const own = await page.runWatched('thereAndBack', CHUNKS);
  report('memory of the page while a file passes, against bare AES-GCM', own.peak / bare.peak, { atMost: 1.5 });

  report('sealing a file, against bare AES-GCM', await page.run('encrypting', CHUNKS), { atLeast: 0.9 });
  report('opening it into a file, against bare AES-GCM', await page.run('decrypting', CHUNKS), { atLeast: 0.5 });
});
