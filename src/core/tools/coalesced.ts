/**
 * One run at a time, however often somebody asks. To ask during a run brings one more after it, since that run may lack
 * what has happened meanwhile. The promise is fulfilled when nothing is left to do.
 */
export function coalesced(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null;
  let isAsked = false;

  async function runUntilCurrent(): Promise<void> {
    try {
      while (isAsked) {
        isAsked = false;
        await work();
      }
    } finally {
      running = null;
    }
  }

  return () => {
    isAsked = true;
    running ??= runUntilCurrent();
    return running;
  };
}
