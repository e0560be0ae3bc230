import type { PlatformRecognition, RecognitionResult } from '../listener/phraseRecogniser';

export interface FakeUtterance {
  text: string;
  lang?: string;
  volume?: number;
  voice?: { name: string } | null;
  onend?: (() => void) | null;
  onerror?: (() => void) | null;
}

export interface FakeSpeech {
  /** Everything that the synthesiser was given, oldest first. */
  spoken: FakeUtterance[];
  isSpeaking: boolean;
  /** The synthesiser comes to the end of its text. */
  finishSpeaking(): void;
  /** How often a recognition was started. */
  starts: number;
  isRecognising: boolean;
  /** From now on each recognition fails with this error, such as "not-allowed". */
  recognitionError: string | null;
  /** Somebody speaks. Nothing happens unless a recognition is running. */
  say(transcript: string, isFinal?: boolean): void;
  /** The platform ends the recognition by itself. */
  endRecognition(): void;
  uninstall(): void;
}

/**
 * Puts voices and a recogniser on the window, and their controls as `fakeSpeech`: the test browser has neither. It uses
 * nothing from outside itself, so that a journey can pass it to `page.evaluate` or `page.addInitScript`.
 */
export function installFakeSpeech(): FakeSpeech {
  let sounding: FakeUtterance | undefined;
  let running: PlatformRecognition | undefined;
  let results: RecognitionResult[] = [];

  const fake: FakeSpeech = {
    spoken: [],
    isSpeaking: false,
    finishSpeaking() {
      fake.isSpeaking = false;
      sounding?.onend?.();
    },
    starts: 0,
    isRecognising: false,
    recognitionError: null,
    say(transcript, isFinal = true) {
      // The list holds the whole run, and a result that isn't final is replaced by the next one.
      results = [...results.filter((result) => result.isFinal), Object.assign([{ transcript }], { isFinal })];
      running?.onresult?.({ resultIndex: results.length - 1, results });
    },
    endRecognition() {
      const ended = running;
      running = undefined;
      fake.isRecognising = false;
      ended?.onend?.();
    },
    uninstall() {
      for (const [name, descriptor] of originals) {
        if (descriptor) Object.defineProperty(globalThis, name, descriptor);
        else Reflect.deleteProperty(globalThis, name);
      }
    },
  };

  const globals = {
    fakeSpeech: fake,
    SpeechSynthesisUtterance: class {
      text: string;
      constructor(text: string) {
        this.text = text;
      }
    },
    speechSynthesis: {
      get speaking() {
        return fake.isSpeaking;
      },
      getVoices() {
        return [
          { name: 'Samantha', lang: 'en-US' },
          { name: 'Irina', lang: 'ru-RU' },
          { name: 'Pavel', lang: 'ru-RU' },
        ];
      },
      speak(utterance: FakeUtterance) {
        sounding = utterance;
        fake.spoken.push(utterance);
        fake.isSpeaking = true;
      },
      cancel() {
        const cancelled = fake.isSpeaking ? sounding : undefined;
        fake.isSpeaking = false;
        setTimeout(() => cancelled?.onerror?.());
      },
    },
    SpeechRecognition: class {
      start(this: PlatformRecognition) {
        if (running === this) throw new DOMException('Recognition has already started', 'InvalidStateError');
        running = this;
        results = [];
        fake.starts += 1;
        fake.isRecognising = true;
        if (fake.recognitionError) failSoon(this, fake.recognitionError);
      }
      abort(this: PlatformRecognition) {
        if (running === this) failSoon(this, 'aborted');
      }
    },
  };

  function failSoon(recognition: PlatformRecognition, error: string): void {
    setTimeout(() => {
      recognition.onerror?.({ error });
      if (running === recognition) fake.endRecognition();
    });
  }

  const originals = Object.keys(globals).map(
    (name) => [name, Object.getOwnPropertyDescriptor(globalThis, name)] as const,
  );
  for (const [name, value] of Object.entries(globals)) {
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });
  }
  return fake;
}
