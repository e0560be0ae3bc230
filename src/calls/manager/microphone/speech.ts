import type { Clock } from '../../../core/platform';

const TICK_MS = 50;
const SPEECH_LEVEL = 10;
/** Short pauses belong to speaking. */
const HOLD_TICKS = 6;

interface SpeechParts {
  clock: Clock;
  /** The loudness of each frequency, 0 to 255; null while nothing is sent. */
  getSpectrum(): Uint8Array | null;
  /** 0 to 100. */
  onLevel(level: number): void;
  onSpeaking(speaking: boolean): void;
}

/** Watches whether the person speaks. The returned function ends it. */
export function watchSpeech({ clock, getSpectrum, onLevel, onSpeaking }: SpeechParts): () => void {
  let hold = 0;
  let isSpeaking = false;
  let cancelTimer = clock.after(TICK_MS, listen);

  function listen(): void {
    cancelTimer = clock.after(TICK_MS, listen);
    const spectrum = getSpectrum();
    const level = spectrum ? levelOf(spectrum) : 0;
    if (!spectrum) hold = 0;
    else if (level > SPEECH_LEVEL) hold = HOLD_TICKS;
    else hold = Math.max(0, hold - 1);

    if (isSpeaking !== hold > 0) {
      isSpeaking = hold > 0;
      onSpeaking(isSpeaking);
    }
    onLevel(level);
  }

  return () => cancelTimer();
}

function levelOf(spectrum: Uint8Array): number {
  const mean = spectrum.reduce((sum, loudness) => sum + loudness, 0) / spectrum.length;
  return Math.min(100, Math.round((mean / 120) * 100));
}
