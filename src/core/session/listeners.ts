/**
 * Hands news at once to a set of functions, so one that was added twice runs once.
 */
export interface Listeners<News> {
  /** The returned function ends the subscription. */
  add(listener: (news: News) => void): () => void;
  tell(news: News): void;
}

export function createListeners<News>(): Listeners<News> {
  const listeners = new Set<(news: News) => void>();
  return {
    add: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    tell: (news) => {
      // Over a copy: whoever joins meanwhile waits for the next news, and whoever leaves still
      // gets this one.
      for (const listener of [...listeners]) listener(news);
    },
  };
}
