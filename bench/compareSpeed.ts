/**
 * How fast `own` is in relation to `bare`: 0.5 means that it takes twice as long. The two take turns,
 * and the best round of each counts, so that whatever else the machine does spoils neither.
 */
export async function compareSpeed(
  { own, bare }: Record<'own' | 'bare', () => Promise<unknown>>,
  rounds = 5,
): Promise<number> {
  let [ownBest, bareBest] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < rounds; round += 1) {
    bareBest = Math.min(bareBest, await timeOf(bare));
    ownBest = Math.min(ownBest, await timeOf(own));
  }
  return bareBest / ownBest;
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
