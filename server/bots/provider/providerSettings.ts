import {
  AI_KEYS,
  AI_PROVIDER_PRESETS,
  type AiKey,
  type AiSettings,
  type ApiKeySource,
  aiKeyUrls,
  type ExtraKeySource,
  isSameProvider,
  STARTING_AI_SETTINGS,
  TTS_PROVIDERS,
} from '../../../protocol/bots/aiSettings';
import type { Server } from '../../base/context';
import type { Fields } from '../../base/fields';
import { badRequest } from '../../base/refusal';
import { isLoopback, ServiceSettings } from '../../base/serviceSettings';

const MAX_FIELD_LENGTH = 500;

interface StoredSettings extends AiSettings, Record<AiKey, string> {
  /** The address for which each key was entered. Older settings lack it: there it is the one they name. */
  keyUrls: Partial<Record<AiKey, string>>;
}

const stored = new ServiceSettings<StoredSettings>('ai', {
  ...STARTING_AI_SETTINGS,
  apiKey: '',
  whisperApiKey: '',
  ttsApiKey: '',
  keyUrls: {},
});

/** Where one of the provider's services is reached. `key` is "" where there is none. */
export interface Endpoint<Source = string> {
  baseUrl: string;
  key: string;
  keySource: Source;
}

/** The stored settings, and what follows from them. */
export function readProviderSettings(server: Server) {
  const { apiKey, whisperApiKey, ttsApiKey, keyUrls, ...values } = stored.read(server);
  const urls = aiKeyUrls(values);
  const keys = { apiKey, whisperApiKey, ttsApiKey };
  for (const name of AI_KEYS) if (!isSameProvider(keyUrls[name] ?? urls[name], urls[name])) keys[name] = '';
  const chat = mainEndpoint(urls.apiKey, keys.apiKey, server.settings.aiApiKey);
  const whisper = extraEndpoint(chat, urls.whisperApiKey, keys.whisperApiKey, server.settings.aiWhisperApiKey);
  const tts = extraEndpoint(chat, urls.ttsApiKey, keys.ttsApiKey);
  const lacksTranscription = AI_PROVIDER_PRESETS.some(
    (preset) => preset.baseUrl === whisper.baseUrl && !('whisperModel' in preset),
  );
  return {
    values,
    chat,
    whisper,
    tts,
    isConfigured: values.enabled && hasAccess(chat),
    canTranscribe: hasAccess(whisper) && values.whisperModel !== '' && !lacksTranscription,
    canSpeak: values.ttsProvider === 'openai' || (values.ttsProvider === 'auto' && values.ttsBaseUrl !== ''),
  };
}

export type ProviderSettings = ReturnType<typeof readProviderSettings>;

function mainEndpoint(baseUrl: string, storedKey: string, environmentKey?: string): Endpoint<ApiKeySource> {
  if (storedKey) return { baseUrl, key: storedKey, keySource: 'settings' };
  if (environmentKey) return { baseUrl, key: environmentKey, keySource: 'env' };
  return { baseUrl, key: '', keySource: isLocal(baseUrl) ? 'local' : '' };
}

function extraEndpoint(
  main: Endpoint,
  baseUrl: string,
  storedKey: string,
  environmentKey?: string,
): Endpoint<ExtraKeySource> {
  if (storedKey) return { baseUrl, key: storedKey, keySource: 'settings' };
  if (environmentKey) return { baseUrl, key: environmentKey, keySource: 'env' };
  if (main.key && isSameProvider(baseUrl, main.baseUrl)) return { baseUrl, key: main.key, keySource: 'inherited' };
  return { baseUrl, key: '', keySource: '' };
}

export const hasAccess = ({ baseUrl, key }: Endpoint) => key !== '' || isLocal(baseUrl);

const isLocal = (baseUrl: string) => isLoopback(new URL(baseUrl).hostname);

/** A field that the body leaves out keeps its value. An emptied one that can't be empty takes its starting value. */
export function saveProviderSettings(server: Server, body: Fields): void {
  const text = (name: string) => (body.has(name) ? body.text(name, MAX_FIELD_LENGTH).trim() : undefined);
  const filled = (name: 'baseUrl' | 'chatModel' | 'ttsProvider' | 'ttsModel' | 'ttsVoice') =>
    text(name) === '' ? STARTING_AI_SETTINGS[name] : text(name);
  const key = (name: string, clearFlag: string) => (body.flag(clearFlag) ? '' : checkKey(text(name)));

  const ttsProvider = TTS_PROVIDERS.find((provider) => provider === filled('ttsProvider'));
  if (body.has('ttsProvider') && !ttsProvider) throw badRequest('Неизвестный движок озвучки');
  const keys = {
    apiKey: key('apiKey', 'clearApiKey'),
    whisperApiKey: key('whisperApiKey', 'clearWhisperApiKey'),
    ttsApiKey: key('ttsApiKey', 'clearTtsApiKey'),
  };
  const changes = {
    ...keys,
    enabled: body.has('enabled') ? body.flag('enabled') : undefined,
    baseUrl: checkUrl(filled('baseUrl')),
    chatModel: filled('chatModel'),
    summaryModel: text('summaryModel'),
    whisperModel: text('whisperModel'),
    whisperBaseUrl: checkUrl(text('whisperBaseUrl')),
    ttsProvider,
    ttsBaseUrl: checkUrl(text('ttsBaseUrl')),
    ttsModel: filled('ttsModel'),
    ttsVoice: filled('ttsVoice'),
  };
  server.database.transaction(() => {
    const before = stored.read(server);
    const urls = aiKeyUrls(stored.update(server, changes));
    const keyUrls = { ...aiKeyUrls(before), ...before.keyUrls };
    for (const name of AI_KEYS) if (keys[name]) keyUrls[name] = urls[name];
    stored.update(server, { keyUrls });
  });
}

/** It goes into a header. */
function checkKey(key: string | undefined): string | undefined {
  if (key && !/^[!-~]+$/.test(key))
    throw badRequest('В API-ключе не бывает пробелов и русских букв. Скопируйте его заново.');
  return key || undefined;
}

/** Addresses are shown unmasked, so they may hold neither a password nor a query. */
function checkUrl(text: string | undefined): string | undefined {
  if (!text) return text;
  const url = URL.canParse(text) ? new URL(text) : null;
  if (!url || !/^https?:$/.test(url.protocol) || url.href !== url.origin + url.pathname) {
    throw badRequest('Нужен адрес с http:// или https://, без пароля и параметров');
  }
  return url.href.replace(/\/+$/, '');
}
