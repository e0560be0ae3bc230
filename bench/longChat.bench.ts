/*
 * Sets typing, scrolling and receiving a message in a chat of 3,000 messages against the same
 * steps in one of 50, then typing beside costly stickers against typing without one. The work runs
 * in the page module, whose exports page.run calls by name. Short and long chats take turns within
 * a round, the best round of each counts, and their ratio is reported with 2 as the bound.
 */
import { measureInPage, report } from './page';

type Times = Record<'scroll' | 'letter' | 'message', number>;

const STEPS = [
  ['scroll', 'a step of scrolling'],
  ['letter', 'a typed letter'],
  ['message', 'a new message'],
] as const;
const ROUNDS = 3;

await measureInPage(new URL('./longChat.page.tsx', import.meta.url), async (page) => {
  const times = { short: [] as Times[], long: [] as Times[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    times.short.push(await page.run<Times>('working', 50));
    times.long.push(await page.run<Times>('working', 3000));
  }
  for (const [step, words] of STEPS) {
    const [long, short] = [times.long, times.short].map((rounds) => Math.min(...rounds.map((round) => round[step])));
    report(`${words} among 3,000 messages, against 50`, (long ?? 0) / (short ?? 0), { atMost: 2 });
  }

  const stickers = await page.run<string[]>('worstStickers');
  const letters = new Map<string | undefined, number>();
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const sticker of [undefined, ...stickers]) {
      const time = await page.run<number>('typing', ...(sticker ? [sticker] : []));
      letters.set(sticker, Math.min(time, letters.get(sticker) ?? Number.POSITIVE_INFINITY));
    }
  }
  // A sticker without a time makes the maximum NaN instead of dropping out unnoticed.
  const worst = Math.max(...stickers.map((sticker) => letters.get(sticker) ?? Number.NaN));
  const bare = letters.get(undefined) ?? Number.NaN;
  report('a typed letter with the worst allowed sticker in view, against without', worst / bare, { atMost: 2 });
});
