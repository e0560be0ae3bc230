const BLOCK_SIZE = 25;

/**
 * Assigns a block to each message. A message keeps the block it has. A new one joins the preceding block if that
 * isn't full, or if the message lies in the middle of it; otherwise it starts a new block.
 */
export function assignBlocks(known: readonly (number | undefined)[], firstNewKey: number): number[] {
  const following = findFollowing(known);
  const sizes = new Map<number, number>();
  for (const key of known) if (key !== undefined) sizes.set(key, (sizes.get(key) ?? 0) + 1);

  let newKey = firstNewKey;
  let current: number | undefined;
  return known.map((key, index) => {
    if (key !== undefined) {
      current = key;
      return key;
    }
    const isFull = current === undefined || (sizes.get(current) ?? 0) >= BLOCK_SIZE;
    if (current === undefined || (isFull && following[index] !== current)) {
      current = newKey;
      newKey += 1;
    }
    sizes.set(current, (sizes.get(current) ?? 0) + 1);
    return current;
  });
}

/** For each index, the next block that is already assigned. */
function findFollowing(known: readonly (number | undefined)[]): (number | undefined)[] {
  let next: number | undefined;
  return known
    .map((_, index) => {
      next = known[known.length - 1 - index] ?? next;
      return next;
    })
    .reverse();
}
