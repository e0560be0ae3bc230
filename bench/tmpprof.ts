/*
 * Runs the photo timings in a page and prints their lines.
 */
import { measureInPage } from './page';
await measureInPage(new URL('./tmpprof.page.tsx', import.meta.url), async (page) => { console.log(await page.run('go')); });
