/** Loads files a few at a time, the newest messages first: that is where people look when they open a chat. */
export interface LoadQueue {
  /** `load` must not throw. The returned function cancels it if it hasn't started. */
  add(createdAt: number, load: () => Promise<void>): () => void;
}

const MAX_CONCURRENT = 4;

export function createLoadQueue(): LoadQueue {
  let queued: { createdAt: number; load: () => Promise<void> }[] = [];
  let running = 0;

  const startNext = () => {
    while (running < MAX_CONCURRENT && queued.length > 0) {
      const newest = queued.reduce((one, other) => (other.createdAt > one.createdAt ? other : one));
      queued = queued.filter((entry) => entry !== newest);
      running += 1;
      void newest.load().finally(() => {
        running -= 1;
        startNext();
      });
    }
  };

  return {
    add: (createdAt, load) => {
      const entry = { createdAt, load };
      queued.push(entry);
      // Deferred until all rows of the page are queued, so that the newest can go first.
      queueMicrotask(startNext);
      return () => {
        queued = queued.filter((other) => other !== entry);
      };
    },
  };
}
