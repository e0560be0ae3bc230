import type { VoiceBotSpeech, VoiceGender } from '../../../../protocol/bots/voiceBot';
import { clamp } from '../../../core/tools/clamp';

const VOICE_NAMES = {
  female: /irina|svetlana|milena|alena|katya|tatiana|female|женск/i,
  male: /dmitr|pavel|yuri|maxim|serge|aleks|(?<!fe)male|мужск/i,
} satisfies Record<VoiceGender, RegExp>;

const RECHECK_MS = 250;

/** When the text should have been spoken. */
const expectedMs = (text: string) => clamp(90 * text.length + 2500, 4000, 24_000);
/** No voice is this slow: a synthesiser that still claims to speak is stuck. */
const longestMs = (text: string) => 200 * text.length + 10_000;

/** Undefined without a Russian voice: the platform's default one speaks then. */
export function chooseVoice<Voice extends { name: string; lang: string }>(
  voices: Voice[],
  gender: VoiceGender,
): Voice | undefined {
  const russian = voices.filter(({ lang }) => lang.toLowerCase().startsWith('ru'));
  const names = gender === 'male' ? VOICE_NAMES.male : VOICE_NAMES.female;
  return russian.find(({ name }) => names.test(name)) ?? russian[0];
}

/**
 * Speaks the text in the platform's voice, and gives null when it can't. The returned function cancels the speech and
 * releases its timer: call it after `onEnded` too.
 */
export function speakWithBrowserTts(
  { text, voiceGender }: Pick<VoiceBotSpeech, 'text' | 'voiceGender'>,
  volume: number,
  onEnded: () => void,
): (() => void) | null {
  if (!text || typeof speechSynthesis === 'undefined') return null;
  let utterance: SpeechSynthesisUtterance;
  try {
    utterance = new SpeechSynthesisUtterance(text);
    utterance.lang = 'ru-RU';
    utterance.rate = 1.04;
    utterance.volume = Math.min(1, volume);
    utterance.voice = chooseVoice(speechSynthesis.getVoices(), voiceGender) ?? null;
    utterance.onend = onEnded;
    utterance.onerror = onEnded;
    speechSynthesis.speak(utterance);
  } catch (error) {
    console.warn('[VoiceBot] Failed to speak:', error);
    return null;
  }

  // Some platforms never report the end. Time alone doesn't tell it either: a long answer may still be sounding, and
  // the bot would hear itself.
  const stuckAt = performance.now() + longestMs(text);
  const check = () => {
    if (speechSynthesis.speaking && performance.now() < stuckAt) watchdog = setTimeout(check, RECHECK_MS);
    else onEnded();
  };
  let watchdog = setTimeout(check, expectedMs(text));

  return () => {
    clearTimeout(watchdog);
    utterance.onend = null;
    utterance.onerror = null;
    speechSynthesis.cancel();
  };
}
