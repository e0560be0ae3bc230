import { createAbortError } from '../failure';

interface TaskOptions {
  /** Cancels the task while it waits for its turn. Once it runs, only the task itself knows what to do. */
  signal?: AbortSignal;
}

/** Runs one task at a time, in the order in which they come. A task that fails doesn't stop those behind it. */
export type Mutex = <Result>(task: () => Result | Promise<Result>, options?: TaskOptions) => Promise<Result>;

/** A mutex for each key: tasks of different keys run side by side. */
export type KeyedMutex<Key> = <Result>(
  key: Key,
  task: () => Result | Promise<Result>,
  options?: TaskOptions,
) => Promise<Result>;

export function createMutex(): Mutex {
  const run = createKeyedMutex<null>();
  return (task, options) => run(null, task, options);
}

export function createKeyedMutex<Key>(): KeyedMutex<Key> {
  /** Resolves after the last task of each key that has any. */
  const ends = new Map<Key, Promise<void>>();

  return (key, task, { signal } = {}) => {
    const previous = ends.get(key);
    let markEnd = () => {};
    const end = new Promise<void>((resolve) => {
      markEnd = resolve;
    });
    // Before the task begins: it may add the next one itself.
    ends.set(key, end);
    const leave = () => {
      if (ends.get(key) === end) ends.delete(key);
      markEnd();
    };

    let hasStarted = false;
    const start = async () => {
      if (signal?.aborted) throw createAbortError();
      hasStarted = true;
      return task();
    };
    // The first one begins at once, without a turn of the event loop.
    const result = previous?.then(start) ?? start();
    result.then(leave, leave);
    if (!signal) return result;

    const cancelled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => !hasStarted && reject(createAbortError()), { once: true });
    });
    return Promise.race([result, cancelled]);
  };
}
