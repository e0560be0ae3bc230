/** Asked once for each page. */
let needsSystemRate: boolean | undefined;

/** Somewhat older Firefox lets no stream into a context of another rate than the stream's, which is the system's. */
function refusesOtherRates(): boolean {
  const [from, into] = [new AudioContext({ sampleRate: 44_100 }), new AudioContext({ sampleRate: 48_000 })];
  try {
    into.createMediaStreamSource(from.createMediaStreamDestination().stream);
    return false;
  } catch {
    return true;
  } finally {
    for (const context of [from, into]) context.close().catch(() => undefined);
  }
}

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
    const { sampleRate, ...withSystemRate } = this.#options;
    if (sampleRate) needsSystemRate ??= refusesOtherRates();
    const context = new AudioContext(needsSystemRate ? withSystemRate : this.#options);
    context.onstatechange = () => this.wake();
    return context;
  }
}
