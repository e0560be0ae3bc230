import { readCount, readList, readRecord, readText, readTexts } from '../untrusted';

export const TTS_PROVIDERS = ['auto', 'edge', 'piper', 'openai', 'browser'] as const;
export type TtsProvider = (typeof TTS_PROVIDERS)[number];

/** "local": the address is on the server's machine and needs no key. "inherited": the main key serves. "": none. */
export type ApiKeySource = 'settings' | 'env' | 'local' | '';
export type ExtraKeySource = 'settings' | 'env' | 'inherited' | '';

export interface AiModelOption {
  id: string;
  label: string;
}

export interface AiProviderPreset {
  id: string;
  label: string;
  /** Without a trailing "/". */
  baseUrl: string;
  chatModel: string;
  summaryModel: string;
  /** Absent where the provider recognises no speech. */
  whisperModel?: string;
}

/** Providers retire their models within months: this is the one place that names them. */
export const AI_PROVIDER_PRESETS = [
  {
    id: 'groq',
    label: 'Groq',
    baseUrl: 'https://api.groq.com/openai/v1',
    chatModel: 'openai/gpt-oss-120b',
    summaryModel: 'openai/gpt-oss-20b',
    whisperModel: 'whisper-large-v3-turbo',
  },
  {
    id: 'openai',
    label: 'OpenAI',
    baseUrl: 'https://api.openai.com/v1',
    chatModel: 'gpt-4o-mini',
    summaryModel: '',
    whisperModel: 'gpt-transcribe',
  },
  {
    id: 'openrouter',
    label: 'OpenRouter',
    baseUrl: 'https://openrouter.ai/api/v1',
    chatModel: 'openai/gpt-oss-120b',
    summaryModel: '',
  },
  {
    id: 'deepseek',
    label: 'DeepSeek',
    baseUrl: 'https://api.deepseek.com/v1',
    chatModel: 'deepseek-flash',
    summaryModel: '',
  },
  { id: 'ollama', label: 'Ollama', baseUrl: 'http://localhost:11434/v1', chatModel: 'qwen2.5:14b', summaryModel: '' },
] as const satisfies AiProviderPreset[];

/** What a developer sets, apart from the keys. */
export interface AiSettings {
  enabled: boolean;
  baseUrl: string;
  chatModel: string;
  /** "" for the chat model. */
  summaryModel: string;
  whisperModel: string;
  /** "" for `baseUrl`. The same goes for `ttsBaseUrl`. */
  whisperBaseUrl: string;
  ttsProvider: TtsProvider;
  ttsBaseUrl: string;
  ttsModel: string;
  ttsVoice: string;
}

const [STARTING_PRESET] = AI_PROVIDER_PRESETS;

export const STARTING_AI_SETTINGS: AiSettings = {
  enabled: true,
  baseUrl: STARTING_PRESET.baseUrl,
  chatModel: STARTING_PRESET.chatModel,
  summaryModel: STARTING_PRESET.summaryModel,
  whisperModel: STARTING_PRESET.whisperModel,
  whisperBaseUrl: '',
  ttsProvider: 'auto',
  ttsBaseUrl: '',
  ttsModel: 'tts-1',
  ttsVoice: 'alloy',
};

export const AI_KEYS = ['apiKey', 'whisperApiKey', 'ttsApiKey'] as const;
export type AiKey = (typeof AI_KEYS)[number];

/** Where each key is sent. */
export function aiKeyUrls({ baseUrl, whisperBaseUrl, ttsBaseUrl }: AiSettings): Record<AiKey, string> {
  return { apiKey: baseUrl, whisperApiKey: whisperBaseUrl || baseUrl, ttsApiKey: ttsBaseUrl || baseUrl };
}

/** A key serves the host for which it was entered, and no other. */
export function isSameProvider(oneUrl: string, otherUrl: string): boolean {
  const [one, other] = [oneUrl, otherUrl].map((url) => (URL.canParse(url) ? new URL(url).origin : url));
  return one === other;
}

/** The body of a save. A key that is neither given nor cleared stays as it is stored. */
export interface AiSettingsChange extends AiSettings {
  apiKey?: string;
  whisperApiKey?: string;
  ttsApiKey?: string;
  clearApiKey?: boolean;
  clearWhisperApiKey?: boolean;
  clearTtsApiKey?: boolean;
}

/** Keys appear in it only masked. */
export interface AiBotProviderStatus extends AiSettings {
  hasApiKey: boolean;
  apiKeyMasked: string;
  apiKeySource: ApiKeySource;
  whisperApiKeyMasked: string;
  whisperApiKeySource: ExtraKeySource;
  ttsApiKeyMasked: string;
  ttsApiKeySource: ExtraKeySource;
  recommendedModels: AiModelOption[];
  providerPresets: AiProviderPreset[];
  /** Room bots on the whole server. An active one is not paused and has its room's key. */
  activeBots: number;
  totalBots: number;
  lastError?: string;
  edgeTtsStatus: { available: boolean };
  localSttStatus: {
    engine: string;
    backend: string;
    model: string;
    available: boolean;
    fasterWhisperAvailable: boolean;
    voskAvailable: boolean;
  };
  piperStatus: { available: boolean; availableVoices: string[] };
}

export type AiTestResult = { ok: true; chatModel: string; sample: string } | { ok: false; error: string };

/** Null for anything but a status: an empty form made from it could be saved over the real settings. */
export function normalizeAiStatus(input: unknown): AiBotProviderStatus | null {
  const status = readRecord(input);
  if (!status || status.error) return null;
  const localStt = readRecord(status.localSttStatus) ?? {};
  const piper = readRecord(status.piperStatus) ?? {};
  return {
    enabled: status.enabled === true,
    baseUrl: readText(status.baseUrl) || STARTING_AI_SETTINGS.baseUrl,
    chatModel: readText(status.chatModel) || STARTING_AI_SETTINGS.chatModel,
    summaryModel: readText(status.summaryModel),
    // Emptied on purpose, it stays so: without a model nothing is recognised.
    whisperModel: readText(status.whisperModel ?? STARTING_AI_SETTINGS.whisperModel),
    whisperBaseUrl: readText(status.whisperBaseUrl),
    ttsProvider: TTS_PROVIDERS.find((provider) => provider === status.ttsProvider) ?? 'auto',
    ttsBaseUrl: readText(status.ttsBaseUrl),
    ttsModel: readText(status.ttsModel) || STARTING_AI_SETTINGS.ttsModel,
    ttsVoice: readText(status.ttsVoice) || STARTING_AI_SETTINGS.ttsVoice,
    hasApiKey: status.hasApiKey === true,
    apiKeyMasked: readText(status.apiKeyMasked),
    apiKeySource: readKeySource(status.apiKeySource, 'local'),
    whisperApiKeyMasked: readText(status.whisperApiKeyMasked),
    whisperApiKeySource: readKeySource(status.whisperApiKeySource, 'inherited'),
    ttsApiKeyMasked: readText(status.ttsApiKeyMasked),
    ttsApiKeySource: readKeySource(status.ttsApiKeySource, 'inherited'),
    recommendedModels: readList(status.recommendedModels).flatMap((entry) => readOption(entry) ?? []),
    providerPresets: readList(status.providerPresets).flatMap((entry) => readPreset(entry) ?? []),
    activeBots: readCount(status.activeBots) ?? 0,
    totalBots: readCount(status.totalBots) ?? 0,
    lastError: readText(status.lastError) || undefined,
    edgeTtsStatus: { available: readRecord(status.edgeTtsStatus)?.available === true },
    localSttStatus: {
      engine: readText(localStt.engine),
      backend: readText(localStt.backend),
      model: readText(localStt.model),
      available: localStt.available === true,
      fasterWhisperAvailable: localStt.fasterWhisperAvailable === true,
      voskAvailable: localStt.voskAvailable === true,
    },
    piperStatus: { available: piper.available === true, availableVoices: readTexts(piper.availableVoices) },
  };
}

/** Null unless the test has succeeded. */
export function normalizeAiTestSuccess(input: unknown): { chatModel: string; sample: string } | null {
  const result = readRecord(input);
  if (result?.ok !== true) return null;
  return { chatModel: readText(result.chatModel) || readText(result.model), sample: readText(result.sample) };
}

function readKeySource<Third extends string>(input: unknown, third: Third): 'settings' | 'env' | Third | '' {
  return (['settings', 'env', third] as const).find((source) => source === input) ?? '';
}

function readOption(input: unknown): AiModelOption | null {
  const option = readRecord(input) ?? {};
  const id = readText(option.id);
  return id ? { id, label: readText(option.label) || id } : null;
}

function readPreset(input: unknown): AiProviderPreset | null {
  const option = readOption(input);
  const preset = readRecord(input) ?? {};
  return (
    option && {
      ...option,
      baseUrl: readText(preset.baseUrl),
      chatModel: readText(preset.chatModel),
      summaryModel: readText(preset.summaryModel),
      whisperModel: readText(preset.whisperModel) || undefined,
    }
  );
}
