/*
 * Runs the suppression once in a real page and reports how much it takes from pauses, how much
 * from words, and how late it lets the voice through.
 */
import type { Suppression } from './noise.page';
import { measureInPage, report } from './page';

await measureInPage(new URL('./noise.page.ts', import.meta.url), async (page) => {
  const { pauses, words, delay } = await page.run<Suppression>('suppressNoise');
  report('noise suppression, decibels lost in pauses', pauses, { atLeast: 12 });
  report('noise suppression, decibels lost in words', words, { atMost: 2 });
  report('noise suppression, milliseconds from microphone to voice', delay, { atMost: 80 });
});
