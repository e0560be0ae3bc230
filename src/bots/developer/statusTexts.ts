/*
 * Turns the server's status into the short texts of the AI panel: the state of each key, the
 * placeholder of its field, the badges of the speech engines and the reason why a test has to
 * wait. These are pure functions, and each accepts a null status.
 */
import type { AiBotProviderStatus } from '../../../protocol/bots/aiSettings';

// What the panel says about the server's keys and engines. The status is null after a failed first load.

type Status = AiBotProviderStatus | null;

/**
 * The placeholder depends on `hasApiKey` alone, the state on the source as well. A mask of '…'
 * with the source 'env' gives '… (из .env)'; any source other than 'env' and 'local' reads 'в БД'.
 */
export function mainKeyTexts(status: Status): { state: string; placeholder: string } {
  const placeholder = status?.hasApiKey
    ? 'Оставьте пустым, чтобы не менять ключ'
    : 'Вставьте ключ gsk_... или sk-... (для Ollama можно оставить пустым)';
  // Must come before the check of `hasApiKey`, or a local provider without a key would read as not
  // set.
  if (status?.apiKeySource === 'local') return { state: 'Локально (без ключа)', placeholder };
  if (!status?.hasApiKey) return { state: 'Не задан', placeholder };
  return { state: `${status.apiKeyMasked} (${status.apiKeySource === 'env' ? 'из .env' : 'в БД'})`, placeholder };
}

export function whisperKeyTexts(status: Status): { state: string; placeholder: string } {
  switch (status?.whisperApiKeySource) {
    case 'settings':
      return {
        state: `Свой ключ: ${status.whisperApiKeyMasked || 'задан'}`,
        placeholder: 'Новый отдельный ключ Whisper (или оставьте пустым)',
      };
    case 'env':
      // Without a mask the text would begin with a space, hence the trim.
      return {
        state: `${status.whisperApiKeyMasked} (из .env)`.trim(),
        placeholder: 'Ключ Whisper из .env (введите свой для переопределения)',
      };
    // Also takes a null status, which reads 'Не задан'.
    default:
      return {
        state: status?.whisperApiKeySource === 'inherited' ? 'По умолчанию основной ключ' : 'Не задан',
        placeholder: 'Отдельный ключ только для голосовых (например, бесплатный Groq gsk_...)',
      };
  }
}

export function ttsKeyPlaceholder(status: Status): string {
  return status?.ttsApiKeySource === 'settings'
    ? `Отдельный TTS-ключ (${status.ttsApiKeyMasked || 'задан'}) — оставьте пустым`
    : 'Отдельный ключ для TTS API (необязательно)';
}

/**
 * The order is fixed, and the tests pick recognition by its index 1.
 */
export function engineStates(status: Status): { text: string; isReady: boolean }[] {
  // A null status leaves all three undefined, so each engine reads 'нет'.
  const { edgeTtsStatus: edge, localSttStatus: stt, piperStatus: piper } = status ?? {};
  // One flag is enough: an answer with only `fasterWhisperAvailable` and the model 'small' reads
  // 'готов (small)'.
  const isSttReady = stt?.available || stt?.fasterWhisperAvailable || stt?.voskAvailable;
  return [
    engineState('Edge Neural TTS', edge?.available && 'готов'),
    engineState(sttTitle(stt), isSttReady && (stt.model ? `готов (${stt.model})` : 'готов')),
    engineState('Piper (резерв)', piper?.available && `${piper.availableVoices.length} голос.`),
  ];
}

/** Why the connection can't be tested yet: a test uses what is saved, not what is typed. */
export function testHint(isEnabledInForm: boolean, status: Status): string | undefined {
  // The order matters: each hint assumes that the steps before it are done. With the switch on but
  // `enabled` still false on the server, only a save is missing.
  if (!status) return 'Настройки не загружены: нажмите «Обновить статус», чтобы сохранять и проверять';
  if (!isEnabledInForm) return 'Включите AI-бота («Вкл») и нажмите «Сохранить», чтобы проверить соединение';
  if (!status.enabled) return 'Нажмите «Сохранить», чтобы применить включение и проверить соединение';
  if (!status.hasApiKey) return 'Сначала введите API-ключ (или локальный Base URL) и нажмите «Сохранить»';
  return undefined;
}

/**
 * One value decides both results: a falsy `readyText` gives 'нет' and `isReady` false.
 */
function engineState(title: string, readyText: string | false | undefined) {
  return { text: `${title}: ${readyText || 'нет'}`, isReady: Boolean(readyText) };
}

function sttTitle(stt: AiBotProviderStatus['localSttStatus'] | undefined): string {
  // A named engine wins over the availability flags, and `engine` over `backend`. So the backend
  // 'VOSK' with `fasterWhisperAvailable` set is titled Vosk.
  const engine = stt?.engine || stt?.backend || (stt?.fasterWhisperAvailable ? 'faster-whisper' : '');
  if (/faster/i.test(engine)) return 'Faster-Whisper STT';
  return stt?.voskAvailable || /vosk/i.test(engine) ? 'Vosk STT' : 'STT (Faster-Whisper / Vosk)';
}
