/*
 * Reads, saves and tests the settings of the Telegram bot through the server. Saving and testing
 * pass the typed fields through `trimBot` first, so both treat blanks alike. Nothing is kept here
 * between calls: each answer is normalized and handed to the caller.
 */
import {
  DEFAULT_BOT_API_BASE_URL,
  type DevTelegramConfigRequest,
  normalizeBotStatus,
  normalizeBotTestResult,
  type TelegramBotStatus,
  type TelegramBotTestResult,
} from '../../../protocol/stickers';
import { sendRequest, TIME_LIMITS_MS } from '../../core/server/requests';
import type { ServerAccess } from '../../core/server/serverAccess';

type TypedBot = Pick<DevTelegramConfigRequest, 'apiBaseUrl' | 'botToken'>;

/** The developers' settings for the bot that imports packs. The fields are taken as they were typed. */
export function createBotSettings(server: ServerAccess) {
  return {
    fetchTelegramBotStatus(): Promise<TelegramBotStatus> {
      return sendRequest(server, {
        method: 'GET',
        path: '/api/dev/telegram/status',
        read: normalizeBotStatus,
        failure: 'Не удалось загрузить настройки Telegram',
        unreachable: 'Ошибка связи с сервером',
      });
    },

    saveTelegramBotConfig({ enabled, clearToken, ...typed }: DevTelegramConfigRequest): Promise<TelegramBotStatus> {
      const { apiBaseUrl, botToken } = trimBot(typed);
      // With `clearToken` set, the typed token is left out of the body, so one request can't both
      // clear the token and set it.
      return sendRequest(server, {
        method: 'POST',
        path: '/api/dev/telegram/config',
        body: { enabled, apiBaseUrl, ...(clearToken ? { clearToken } : { botToken }) },
        read: normalizeBotStatus,
        failure: 'Не удалось сохранить настройки',
        unreachable: 'Ошибка сети при сохранении',
      });
    },

    /** Without a token, the server tests its own. */
    testTelegramBot(typed: TypedBot): Promise<TelegramBotTestResult> {
      // Unlike the two requests above, this one names a time limit, the one for outside services.
      return sendRequest(server, {
        method: 'POST',
        path: '/api/dev/telegram/test',
        body: trimBot(typed),
        timeLimitMs: TIME_LIMITS_MS.outsideService,
        read: normalizeBotTestResult,
        failure: 'Проверка подключения не пройдена',
        unreachable: 'Ошибка при проверке подключения к Telegram',
      });
    },
  };
}

/**
 * Blanks count as not filled in: an address of "  " becomes the default one, and a token of "  "
 * becomes undefined instead of an empty string.
 */
function trimBot({ apiBaseUrl, botToken }: TypedBot): TypedBot {
  return { apiBaseUrl: apiBaseUrl.trim() || DEFAULT_BOT_API_BASE_URL, botToken: botToken?.trim() || undefined };
}
