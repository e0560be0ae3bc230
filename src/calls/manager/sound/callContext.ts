/** The one audio context of a call: it is made when something needs it, and kept awake until the call ends. */
export class CallContext {
  readonly #options: AudioContextOptions;
  #context: AudioContext | null = null;

  constructor(options: AudioContextOptions = { sampleRate: 48_000, latencyHint: 'interactive' }) {
    this.#options = options;
  }

  get(): AudioContext {
    this.#context ??= this.#create();
    this.wake();
    return this.#context;
  }

  /** Phones put it to sleep, for an incoming call or while the page is hidden. */
  wake(): void {
    const state: string | undefined = this.#context?.state;
    if (state === 'suspended' || state === 'interrupted') this.#context?.resume().catch(() => undefined);
  }

  async close(): Promise<void> {
    const context = this.#context;
    if (!context || context.state === 'closed') return;
    context.onstatechange = null;
    await context.close();
  }

  #create(): AudioContext {
    const context = new AudioContext(this.#options);
    context.onstatechange = () => this.wake();
    return context;
  }
}
