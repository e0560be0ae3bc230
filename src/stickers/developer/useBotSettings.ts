/*
 * Keeps the drafts of the bot form and joins them to the shared service panel, which loads the
 * status and runs the actions. A loaded or saved status flows back into the drafts through
 * `fillForm`; saving and testing send the drafts as they are at that moment.
 */
import { useCallback, useState } from 'react';
import { DEFAULT_BOT_API_BASE_URL, type TelegramBotStatus } from '../../../protocol/stickers';
import { useServicePanel } from '../../settings/developer/services/useServicePanel';
import { useSession } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';

export type BotSettings = ReturnType<typeof useBotSettings>;

/** The form for the server's import bot. A token only ever goes to the server; what comes back is masked. */
export function useBotSettings() {
  const client = stickersOf(useSession());
  const [enabled, setEnabled] = useState(true);
  const [botToken, setBotToken] = useState('');
  const [apiBaseUrl, setApiBaseUrl] = useState(DEFAULT_BOT_API_BASE_URL);

  // Leaves `botToken` alone, so a refresh doesn't wipe a token being typed. `useCallback` keeps
  // the function the same between renders for the hook that receives it.
  const fillForm = useCallback((status: TelegramBotStatus) => {
    setEnabled(status.enabled);
    setApiBaseUrl(status.apiBaseUrl);
  }, []);
  const panel = useServicePanel<TelegramBotStatus, 'save' | 'clear' | 'test'>(client.fetchTelegramBotStatus, fillForm);

  const saveTelegramBotConfig = (clearToken: boolean) =>
    panel.run(clearToken ? 'clear' : 'save', async () => {
      const saved = await client.saveTelegramBotConfig({ enabled, apiBaseUrl, botToken, clearToken });
      panel.takeSavedStatus(saved);
      fillForm(saved);
      // Reached only after a successful save; if the request throws, the typed token stays for
      // another try.
      setBotToken('');
      return clearToken ? 'Токен бота очищен.' : 'Настройки импорта стикеров из Telegram сохранены.';
    });

  const testTelegramBot = () =>
    panel.run('test', async () => {
      // Tests the drafts, so an address or token can be tried before it is saved.
      const { botUsername, botName, latencyMs, resolvedVia } = await client.testTelegramBot({ apiBaseUrl, botToken });
      return `Подключение успешно: @${botUsername || botName} (${latencyMs} мс, ${resolvedVia})`;
    });

  return {
    ...panel,
    enabled,
    setEnabled,
    botToken,
    setBotToken,
    apiBaseUrl,
    setApiBaseUrl,
    saveTelegramBotConfig,
    testTelegramBot,
  };
}
