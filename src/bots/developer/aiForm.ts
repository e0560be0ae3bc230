import {
  AI_KEYS,
  type AiBotProviderStatus,
  type AiKey,
  type AiProviderPreset,
  type AiSettings,
  type AiSettingsChange,
  aiKeyUrls,
  isSameProvider,
  STARTING_AI_SETTINGS,
} from '../../../protocol/bots/aiSettings';

const CLEAR_FLAGS = {
  apiKey: 'clearApiKey',
  whisperApiKey: 'clearWhisperApiKey',
  ttsApiKey: 'clearTtsApiKey',
} as const satisfies Record<AiKey, keyof AiSettingsChange>;

export interface AiForm extends AiSettings, Record<AiKey, string> {
  /** The chat model is typed, not chosen. It stays so when the typed text happens to name a recommended one. */
  isOwnModel: boolean;
}

export const NO_TYPED_KEYS: Record<AiKey, string> = { apiKey: '', whisperApiKey: '', ttsApiKey: '' };

export const STARTING_FORM: AiForm = { ...STARTING_AI_SETTINGS, ...NO_TYPED_KEYS, isOwnModel: true };

/** Whether the address in the form is the one for which the server uses this key. */
export function keepsAddress(form: AiForm, status: AiBotProviderStatus, key: AiKey): boolean {
  return isSameProvider(aiKeyUrls(trimmedSettings(form))[key], aiKeyUrls(status)[key]);
}

/** A typed key stays only while its address does: the next save would send it to another provider. */
export function applyAiProviderStatus(form: AiForm, status: AiBotProviderStatus): AiForm {
  const keyOf = (key: AiKey) => (keepsAddress(form, status, key) ? form[key] : '');
  return {
    ...trimmedSettings(status),
    apiKey: keyOf('apiKey'),
    whisperApiKey: keyOf('whisperApiKey'),
    ttsApiKey: keyOf('ttsApiKey'),
    isOwnModel: !isRecommended(status.chatModel, status),
  };
}

export function applyAiProviderPreset(form: AiForm, preset: AiProviderPreset, status: AiBotProviderStatus): AiForm {
  const { baseUrl, chatModel, summaryModel, whisperModel = form.whisperModel } = preset;
  return { ...form, baseUrl, chatModel, summaryModel, whisperModel, isOwnModel: !isRecommended(chatModel, status) };
}

export function isPresetChosen(form: AiForm, preset: AiProviderPreset): boolean {
  return form.baseUrl.replace(/\/+$/, '') === preset.baseUrl;
}

/** The whole form, also when the save is there to clear a key. */
export function settingsChange(form: AiForm, clearedKey?: AiKey): AiSettingsChange {
  const change: AiSettingsChange = trimmedSettings(form);
  for (const key of AI_KEYS) {
    const typed = form[key].trim();
    if (key === clearedKey) change[CLEAR_FLAGS[key]] = true;
    else if (typed) change[key] = typed;
  }
  return change;
}

function isRecommended(model: string, { recommendedModels }: AiBotProviderStatus): boolean {
  return recommendedModels.some(({ id }) => id === model);
}

function trimmedSettings(settings: AiSettings): AiSettings {
  return {
    enabled: settings.enabled,
    baseUrl: settings.baseUrl.trim(),
    chatModel: settings.chatModel.trim(),
    summaryModel: settings.summaryModel.trim(),
    whisperModel: settings.whisperModel.trim(),
    whisperBaseUrl: settings.whisperBaseUrl.trim(),
    ttsProvider: settings.ttsProvider,
    ttsBaseUrl: settings.ttsBaseUrl.trim(),
    ttsModel: settings.ttsModel.trim(),
    ttsVoice: settings.ttsVoice.trim(),
  };
}
