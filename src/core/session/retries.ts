import { isDefiniteRefusal, judge, ServerRefusal } from '../failure';
import type { Clock } from '../platform';
import { createRepeater, type Repeater } from '../tools/repeat';

/** The one owner of what must be true in the end, whatever becomes of a single request: fresh lists, nothing missed. */
export interface Retries {
  /**
   * Settles with the first try. After a failure that may pass, others follow until one succeeds, or until a later task
   * of this name takes over. Whoever doesn't wait need not handle the failure either.
   */
  run(name: string, task: () => Promise<void>): Promise<void>;
  /** The session ends. */
  stop(): void;
}

export function createRetries(clock: Clock): Retries {
  const repeaters = new Map<string, Repeater>();
  // These requests are well formed: one that is called bad was spoilt on its way.
  const mayPass = (error: unknown) =>
    mayStillSucceed(error) || (error instanceof ServerRefusal && error.status === 400);

  return {
    run(name, task) {
      const repeater = repeaters.get(name) ?? createRepeater(clock, mayPass);
      repeaters.set(name, repeater);
      const firstTry = new Promise<void>((resolve, reject) => {
        const attempt = () => {
          const result = task();
          result.then(resolve, reject);
          return result;
        };
        repeater.run(attempt).catch(() => undefined);
      });
      firstTry.catch(() => undefined);
      return firstTry;
    },
    stop() {
      for (const repeater of repeaters.values()) repeater.stop();
    },
  };
}

/**
 * Lists and keys have to come right in the end. So they are repeated for more reasons than an upload: a new key after a
 * removal may fail on this device, or with a status that doesn't tell what was done, and is needed all the same. Only a
 * clear refusal by the server ends it.
 */
export function mayStillSucceed(error: unknown): boolean {
  return !isDefiniteRefusal(error) || judge(error) !== 'refused';
}

/** Goes through all items, one after the other, and throws at the end if some of them may still succeed. */
export async function tryEach<Item>(items: Iterable<Item>, task: (item: Item) => Promise<void>): Promise<void> {
  const failures: unknown[] = [];
  for (const item of items) await task(item).catch((error) => failures.push(error));
  const passing = failures.find(mayStillSucceed);
  if (passing) throw passing;
}
