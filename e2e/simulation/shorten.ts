import type { History } from './history';

/** Takes out whatever isn't needed for the history to fail: first long stretches, then single steps. */
export async function shorten(history: History, fails: (history: History) => Promise<boolean>): Promise<History> {
  let shortest = history;
  for (let length = Math.ceil(history.length / 2); length >= 1; length = length === 1 ? 0 : Math.ceil(length / 2)) {
    for (let start = 0; start < shortest.length; ) {
      const shorter = shortest.toSpliced(start, length);
      if (await fails(shorter)) shortest = shorter;
      else start += length;
    }
  }
  for (const step of shortest.flat()) {
    const shorter = shortest
      .map((moment) => moment.filter((other) => other !== step))
      .filter(({ length }) => length > 0);
    if (await fails(shorter)) shortest = shorter;
  }
  return shortest;
}
