/** Loads files a few at a time, the newest messages first: that is where people look when they open a chat. */
export interface LoadOrder {
  /** `load` must not throw. The returned function forgets it if it hasn't begun. */
  add(createdAt: number, load: () => Promise<void>): () => void;
}

const AT_ONCE = 4;

export function createLoadOrder(): LoadOrder {
  let waiting: { createdAt: number; load: () => Promise<void> }[] = [];
  let running = 0;

  const next = () => {
    while (running < AT_ONCE && waiting.length > 0) {
      const newest = waiting.reduce((one, other) => (other.createdAt > one.createdAt ? other : one));
      waiting = waiting.filter((entry) => entry !== newest);
      running += 1;
      void newest.load().finally(() => {
        running -= 1;
        next();
      });
    }
  };

  return {
    add: (createdAt, load) => {
      const entry = { createdAt, load };
      waiting.push(entry);
      // All rows of a page ask in the same moment.
      queueMicrotask(next);
      return () => {
        waiting = waiting.filter((other) => other !== entry);
      };
    },
  };
}
