import { useCallback, useEffect, useState } from 'react';
import { DEFAULT_BOT_API_BASE_URL, type TelegramBotStatus } from '../../../protocol/stickers';
import { describeError } from '../../core/failure';
import { useSession } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';

type BotAction = 'save' | 'clear' | 'test';

export type BotSettings = ReturnType<typeof useBotSettings>;

/** The form for the server's import bot. A token only ever goes to the server; what comes back is masked. */
export function useBotSettings() {
  const client = stickersOf(useSession());
  const [status, setStatus] = useState<TelegramBotStatus | null>(null);
  const [loading, setLoading] = useState(true);
  const [action, setAction] = useState<BotAction | null>(null);
  const [message, setMessage] = useState<{ kind: 'ok' | 'err'; text: string } | null>(null);
  const [enabled, setEnabled] = useState(true);
  const [botToken, setBotToken] = useState('');
  const [apiBaseUrl, setApiBaseUrl] = useState(DEFAULT_BOT_API_BASE_URL);

  const applyStatus = useCallback((next: TelegramBotStatus) => {
    setStatus(next);
    setEnabled(next.enabled);
    setApiBaseUrl(next.apiBaseUrl);
  }, []);

  const refresh = useCallback(async () => {
    try {
      applyStatus(await client.fetchTelegramBotStatus());
    } catch (error) {
      setMessage({ kind: 'err', text: describeError(error, 'Не удалось загрузить настройки Telegram') });
    }
    setLoading(false);
  }, [client, applyStatus]);
  useEffect(() => void refresh(), [refresh]);

  /** The work answers with the text of its success. */
  async function run(next: BotAction, fallback: string, work: () => Promise<string>): Promise<void> {
    setAction(next);
    setMessage(null);
    try {
      setMessage({ kind: 'ok', text: await work() });
    } catch (error) {
      setMessage({ kind: 'err', text: describeError(error, fallback) });
    }
    setAction(null);
  }

  const saveTelegramBotConfig = (clearToken: boolean) =>
    run(clearToken ? 'clear' : 'save', 'Не удалось сохранить настройки', async () => {
      applyStatus(await client.saveTelegramBotConfig({ enabled, apiBaseUrl, botToken, clearToken }));
      setBotToken('');
      return clearToken ? 'Токен бота очищен.' : 'Настройки импорта стикеров из Telegram сохранены.';
    });

  const testTelegramBot = () =>
    run('test', 'Проверка подключения не пройдена', async () => {
      const { botUsername, botName, latencyMs, resolvedVia } = await client.testTelegramBot({ apiBaseUrl, botToken });
      return `Подключение успешно: @${botUsername || botName} (${latencyMs} мс, ${resolvedVia})`;
    });

  return {
    status,
    loading,
    action,
    message,
    enabled,
    setEnabled,
    botToken,
    setBotToken,
    apiBaseUrl,
    setApiBaseUrl,
    refresh,
    saveTelegramBotConfig,
    testTelegramBot,
  };
}
