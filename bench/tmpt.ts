/*
 * Runs the decryption variants in a page and prints their times.
 */
import { measureInPage } from './page';
await measureInPage(new URL('./tmpt.page.ts', import.meta.url), async (page) => { console.log(await page.run('run')); });
