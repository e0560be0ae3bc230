/*
 * Measures in a browser page how fast 5,000 encrypted texts are opened.
 */
import { measureInPage, report } from './page';

await measureInPage(new URL('./texts.page.ts', import.meta.url), async (page) => {
  report('opening 5,000 short texts, against bare AES-GCM', await page.run('decrypting', 5000), { atLeast: 0.5 });
});
