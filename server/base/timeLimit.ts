/** A signal that ends a request to another server: after a time, when one of the given signals does, and at the end. */
export class TimeLimit {
  readonly #request = new AbortController();
  readonly #timer: NodeJS.Timeout;
  readonly #cancelledBy: AbortSignal[];

  constructor(ms: number, cancelledBy: AbortSignal[] = []) {
    this.#timer = setTimeout(this.end, ms);
    // Not `AbortSignal.any`, which leaks on a signal that lives as long as the server.
    this.#cancelledBy = cancelledBy;
    for (const signal of cancelledBy) signal.addEventListener('abort', this.end);
    if (cancelledBy.some((signal) => signal.aborted)) this.end();
  }

  get signal(): AbortSignal {
    return this.#request.signal;
  }

  /** From now on it may take as long as it likes. */
  lift(): void {
    clearTimeout(this.#timer);
  }

  /** Always has to be called in the end. What is still under way breaks off. */
  readonly end = (): void => {
    this.lift();
    for (const signal of this.#cancelledBy) signal.removeEventListener('abort', this.end);
    this.#request.abort();
  };
}
