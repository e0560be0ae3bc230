const ECHO_WATCH_MS = 200;
const RESTART_MS = 250;
const MAX_RESTART_MS = 8000;
/** A single failure is usually mended by the next try. */
const FAILURES_TO_REPORT = 3;

const NO_RECOGNISER = 'Этот браузер не умеет распознавать речь. Напишите боту текстом.';
const KEEPS_FAILING = 'Распознавание речи в браузере сейчас не работает. Напишите боту текстом.';
const NOT_ALLOWED = 'Браузер не разрешил распознавание речи. Разрешите доступ к микрофону или напишите боту текстом.';
/** Errors that no further try mends. */
const FINAL_ERRORS = new Map([
  ['not-allowed', NOT_ALLOWED],
  ['service-not-allowed', NOT_ALLOWED],
  ['language-not-supported', 'Браузер не распознаёт русскую речь. Напишите боту текстом.'],
]);
/** How a recognition ends when all is well: nobody spoke, or the bot began to. */
const HARMLESS_ERRORS = ['no-speech', 'aborted'];

/** The part of the platform's recogniser that is used here: the DOM's types don't describe it. */
export interface PlatformRecognition {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  maxAlternatives: number;
  onresult: ((event: { resultIndex: number; results: ArrayLike<RecognitionResult> }) => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start(): void;
  abort(): void;
}

export type RecognitionResult = ArrayLike<{ transcript: string }> & { isFinal: boolean };

type RecognitionHost = Partial<Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => PlatformRecognition>>;

interface RecogniserParts {
  isEchoGuarded(): boolean;
  onPhrase(text: string): void;
  /** Nothing is being recognised: a sentence to show. */
  onError(text: string): void;
}

/** Keeps the platform's speech recogniser running, except while it would hear the bot. */
export class PhraseRecogniser {
  readonly #recognition: PlatformRecognition;
  readonly #parts: RecogniserParts;
  readonly #echoWatch: ReturnType<typeof setInterval>;
  #restart: ReturnType<typeof setTimeout> | undefined;
  #isPausedForEcho = false;
  #isStopped = false;
  /** Runs in a row that ended with an error. */
  #failures = 0;
  #hasFailed = false;

  /** Null where the platform has no recogniser. */
  static start(parts: RecogniserParts): PhraseRecogniser | null {
    const host = globalThis as RecognitionHost;
    const Recognition = host.SpeechRecognition ?? host.webkitSpeechRecognition;
    try {
      if (Recognition) return new PhraseRecogniser(new Recognition(), parts);
    } catch (error) {
      console.warn('[VoiceBot] Failed to create the speech recogniser:', error);
    }
    parts.onError(NO_RECOGNISER);
    return null;
  }

  private constructor(recognition: PlatformRecognition, parts: RecogniserParts) {
    this.#recognition = recognition;
    this.#parts = parts;
    recognition.lang = 'ru-RU';
    recognition.continuous = true;
    recognition.interimResults = false;
    recognition.maxAlternatives = 1;
    recognition.onresult = ({ results, resultIndex }) => this.#receive(Array.from(results).slice(resultIndex));
    recognition.onerror = ({ error }) => this.#fail(error);
    recognition.onend = () => this.#restartLater();
    this.#echoWatch = setInterval(() => this.#watchEcho(), ECHO_WATCH_MS);
    this.#listen();
  }

  stop(): void {
    this.#isStopped = true;
    clearInterval(this.#echoWatch);
    clearTimeout(this.#restart);
    this.#recognition.onresult = null;
    this.#recognition.onerror = null;
    this.#recognition.onend = null;
    this.#recognition.abort();
  }

  #listen(): void {
    clearTimeout(this.#restart);
    this.#isPausedForEcho = this.#parts.isEchoGuarded();
    if (this.#isPausedForEcho) return;
    try {
      this.#recognition.start();
    } catch {
      // The run before hasn't ended yet. Its end brings the next try.
    }
  }

  #receive(results: RecognitionResult[]): void {
    this.#failures = 0;
    if (this.#parts.isEchoGuarded()) return;
    for (const result of results) {
      const text = result[0]?.transcript.trim();
      if (result.isFinal && text && !this.#isStopped) this.#parts.onPhrase(text);
    }
  }

  #fail(error: string): void {
    this.#hasFailed = !HARMLESS_ERRORS.includes(error);
    const text = FINAL_ERRORS.get(error);
    if (!text) return;
    this.stop();
    this.#parts.onError(text);
  }

  /** Platforms end even a continuous recognition after a while. Without a network they end it at once, so retries back off. */
  #restartLater(): void {
    this.#failures = this.#hasFailed ? this.#failures + 1 : 0;
    this.#hasFailed = false;
    if (this.#failures === FAILURES_TO_REPORT) this.#parts.onError(KEEPS_FAILING);
    if (this.#isPausedForEcho) return;
    const delay = Math.min(MAX_RESTART_MS, RESTART_MS * 2 ** Math.max(0, this.#failures - 1));
    clearTimeout(this.#restart);
    this.#restart = setTimeout(() => this.#listen(), delay);
  }

  #watchEcho(): void {
    if (this.#isPausedForEcho) {
      this.#listen();
    } else if (this.#parts.isEchoGuarded()) {
      this.#isPausedForEcho = true;
      this.#recognition.abort();
    }
  }
}
