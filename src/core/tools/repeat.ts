import { createAbortError } from '../failure';
import type { Clock } from '../platform';
import { createLatest } from './latest';

const FIRST_WAIT_MS = 1000;
const LONGEST_WAIT_MS = 30_000;

/** For what must be true in the end, such as a fresh list after a reconnect. */
export interface Repeater {
  /**
   * Repeats the task until it succeeds, with growing pauses. Throws an error that no repetition would mend, and an
   * abort error when a later `run` or `stop` takes over.
   */
  run<Result>(task: () => Promise<Result>): Promise<Result>;
  stop(): void;
}

export function createRepeater(clock: Pick<Clock, 'after'>, mayPass: (error: unknown) => boolean): Repeater {
  const runs = createLatest();
  let endPause = () => {};

  function stop(): void {
    runs.cancel();
    endPause();
  }

  async function run<Result>(task: () => Promise<Result>): Promise<Result> {
    stop();
    const { isLatest } = runs.begin();
    for (let wait = FIRST_WAIT_MS; ; wait = Math.min(wait * 2, LONGEST_WAIT_MS)) {
      try {
        return await task();
      } catch (error) {
        if (!mayPass(error)) throw error;
      }
      if (isLatest()) {
        await new Promise<void>((resolve) => {
          const cancel = clock.after(wait, resolve);
          endPause = () => {
            cancel();
            resolve();
          };
        });
      }
      if (!isLatest()) throw createAbortError();
    }
  }

  return { run, stop };
}
