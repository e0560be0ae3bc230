import { runGuarded } from './guarded';

/**
 * A throttle: work runs at once unless it has just run. Then it waits for its pause, and however often it was asked for,
 * runs once.
 */
export class PacedWork {
  /** Whether each key was asked for since its last run, for as long as its pause lasts. */
  readonly #pauses = new Map<string, { isAsked: boolean; timer: NodeJS.Timeout }>();
  readonly #work: (key: string) => number;

  /** The work returns the milliseconds until it may run again for the same key. */
  constructor(work: (key: string) => number) {
    this.#work = work;
  }

  run(key: string): void {
    const pause = this.#pauses.get(key);
    if (pause) {
      pause.isAsked = true;
      return;
    }
    const pauseMs = this.#work(key);
    if (pauseMs <= 0) return;
    const timer = setTimeout(() => this.#endPause(key), pauseMs).unref();
    this.#pauses.set(key, { isAsked: false, timer });
  }

  stop(): void {
    for (const { timer } of this.#pauses.values()) clearTimeout(timer);
  }

  #endPause(key: string): void {
    const isAsked = this.#pauses.get(key)?.isAsked;
    this.#pauses.delete(key);
    if (isAsked) runGuarded('paced work', () => this.run(key));
  }
}
