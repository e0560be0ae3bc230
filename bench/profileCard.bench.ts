/*
 * Reports how much longer a card with animated tiles takes to refresh than a still one, and
 * whether it asks for refreshes once closed.
 */
import { measureInPage, report } from './page';

await measureInPage(new URL('./profileCard.page.tsx', import.meta.url), async (page) => {
  // The browser's decoder must go first: the run with `own` unsets ImageDecoder in this page and
  // does not restore it.
  for (const decoder of ['browser', 'own']) {
    const speed = await page.run<number>('playing', decoder);
    report(`a frame of a card with 27 animated tiles (${decoder} decoder), against still ones`, 1 / speed, {
      atMost: 1.5,
    });
  }
  report('display refreshes asked for after the card is closed', await page.run<number>('closed'), { atMost: 0 });
});
