/*
 * Turns the bot's state into what the panel shows and the form's values into what is sent. The
 * functions are pure: fillForm and toConfig are the two ends of the settings form, and the rest
 * choose an engine's name by testing flags in order, where the first match wins.
 */
import type {
  SttCapabilities,
  TtsCapabilities,
  VoiceBotConfig,
  VoiceBotState,
  VoiceBotVoice,
} from '../../../../protocol/bots/voiceBot';
import { DEFAULT_BOT_NAME, DEFAULT_VOICE_ID, FALLBACK_PRESETS } from './choices';

/** What the form shows: the person's edits over the bot's settings, or over the starting values. */
export function fillForm(state: VoiceBotState | null, edits?: Partial<VoiceBotConfig>): VoiceBotConfig {
  // An empty name or voice id falls through to the next source. Empty traits and a bargeIn of
  // false are real choices and are kept, so those use ?? instead.
  const config = state?.config;
  return {
    name: config?.name || DEFAULT_BOT_NAME,
    traits: config?.traits ?? FALLBACK_PRESETS[0].traits,
    voiceId: config?.voiceId || state?.voices[0]?.id || DEFAULT_VOICE_ID,
    responseMode: config?.responseMode ?? 'free',
    bargeIn: config?.bargeIn ?? true,
    ...edits,
  };
}

/**
 * A name of spaces becomes the default one, while traits may end up empty.
 */
export function toConfig(form: VoiceBotConfig): VoiceBotConfig {
  return { ...form, name: form.name.trim() || DEFAULT_BOT_NAME, traits: form.traits.trim() };
}

export function labelVoice({ label, provider, edgeAvailable, localAvailable }: VoiceBotVoice): string {
  // A label that already names its engine stays as it is, in whatever case it is written.
  if (/нейросет|edge|piper|локальн/i.test(label)) return label;
  // Comes before the Piper checks, so edgeAvailable decides even for another provider.
  if (provider === 'edge' || edgeAvailable) return `${label} • Edge нейросеть`;
  if (localAvailable) return `${label} • Piper (локально)`;
  return provider === 'piper' ? `${label} • Piper` : label;
}

export function describeEngines({ sttCapabilities, ttsCapabilities }: VoiceBotState): string {
  return `STT: ${nameRecogniser(sttCapabilities)} • TTS: ${nameSynthesiser(ttsCapabilities)}`;
}

function nameRecogniser(stt: SttCapabilities): string {
  // A configured Whisper hides the engines tested below it.
  if (stt.whisperConfigured) return 'Whisper';
  if (stt.fasterWhisperAvailable || stt.sttEngine === 'faster-whisper') return 'Faster-Whisper';
  return stt.localSttAvailable || stt.voskAvailable ? 'Vosk' : 'Браузер';
}

/** The chosen engine if it works, else the best one that does. */
function nameSynthesiser({ ttsProvider, openaiConfigured, piperAvailable, edgeAvailable }: TtsCapabilities): string {
  if (ttsProvider === 'openai' && openaiConfigured) return 'OpenAI';
  if (ttsProvider === 'piper' && piperAvailable) return 'Piper';
  // Needs no flag, and must come before the Edge check, which would otherwise override this
  // choice.
  if (ttsProvider === 'browser') return 'Браузер';
  // From here on the chosen engine isn't usable or isn't named above: 'piper' without
  // piperAvailable but with edgeAvailable gives 'Edge Neural'.
  if (edgeAvailable) return 'Edge Neural';
  if (openaiConfigured) return 'OpenAI';
  return piperAvailable ? 'Piper' : 'Браузер';
}
