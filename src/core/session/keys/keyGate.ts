/**
 * Whatever is sealed with the master key must reach the server before that key is replaced, or not begin until
 * it is: otherwise a text under a dead key lies there. A readers-writer lock and no mutex, since many use the key at
 * once; only a replacement runs alone.
 */
export function createKeyGate() {
  const running = new Set<Promise<unknown>>();
  /** Settles with the last replacement that was asked for. */
  let replaced: Promise<unknown> = Promise.resolve();

  async function use<Result>(work: () => Promise<Result>): Promise<Result> {
    for (let seen: unknown; seen !== replaced; ) {
      seen = replaced;
      await replaced;
    }
    const run = work();
    running.add(run);
    try {
      return await run;
    } finally {
      running.delete(run);
    }
  }

  function replace<Result>(work: () => Promise<Result>): Promise<Result> {
    const run = replaced.then(() => Promise.allSettled(running)).then(work);
    replaced = run.catch(() => undefined);
    return run;
  }

  return { use, replace };
}
