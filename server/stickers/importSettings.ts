/*
 * Decides which bot and which Bot API address sticker imports use, and lets developers view,
 * change and try out that choice. Stored values take precedence over those in the server's
 * settings, and currentSettings merges the two anew on each call, so a change applies to the next
 * request. Tokens and addresses that arrive in a request pass through readToken and readBaseUrl
 * before they are stored or used.
 */
import {
  DEFAULT_BOT_API_BASE_URL,
  type TelegramBotStatus,
  type TelegramBotTestResult,
  type TelegramImportStatus,
} from '../../protocol/stickers';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { badRequest, Refusal } from '../base/refusal';
import { isLoopback, ServiceSettings } from '../base/serviceSettings';
import { requireDeveloper } from '../people/users';
import { type Bot, BotApi, PATIENCE } from './botApi';

/** A shorter token would be given away by its last characters. */
const MIN_LENGTH_FOR_HINT = 16;

const stored = new ServiceSettings('stickerImport', { enabled: true, apiBaseUrl: '', botToken: '' });

/** The bot through which packs are imported, as developers set it up. */
export function importSettings(server: Server): void {
  const { http } = server;

  http.get('/api/stickers/telegram/status', async (): Promise<TelegramImportStatus> => {
    // Open to callers who are not developers, so it tells only whether an import can work without
    // a token of one's own.
    const { enabled, token } = currentSettings(server);
    return { configured: enabled && Boolean(token) };
  });

  http.get('/api/dev/telegram/status', async ({ caller }) => {
    requireDeveloper(server, caller);
    return botStatus(server);
  });

  http.post('/api/dev/telegram/config', async ({ caller, body }) => {
    requireDeveloper(server, caller);
    const fields = new Fields(body);
    // All fields are read before update is called, so a malformed address or token is refused with
    // nothing saved. clearToken wins over a token sent along with it; a blank token without that
    // flag is passed as undefined, which keeps "not filled in" apart from "delete".
    stored.update(server, {
      enabled: fields.flag('enabled'),
      apiBaseUrl: readBaseUrl(fields),
      botToken: fields.flag('clearToken') ? '' : readToken(fields) || undefined,
    });
    return botStatus(server);
  });

  http.post('/api/dev/telegram/test', async ({ caller, body }) => {
    requireDeveloper(server, caller);
    // A refusal is the result of the test here, not a failure of the request, so its message comes
    // back in a normal answer. The developer check stands outside the try and still refuses the
    // request itself.
    try {
      return { ok: true, ...(await testBot(server, new Fields(body))) };
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, error: error.message };
      throw error;
    }
  });
}

/** The server's bot, or the one whose token came with the request. */
export function botForImport(server: Server, body: Fields): Bot {
  const settings = currentSettings(server);
  // Checked before the token, so bringing one's own token doesn't get past the switch.
  if (!settings.enabled) throw new Refusal(503, 'Импорт по ссылке выключен на сервере');
  const token = readToken(body) || settings.token;
  if (!token) throw new Refusal(503, 'На сервере не задан токен бота. Укажите свой токен.');
  // The address is always the configured one; a request can replace only the token.
  return { baseUrl: settings.baseUrl, token };
}

function currentSettings(server: Server) {
  const { enabled, apiBaseUrl, botToken } = stored.read(server);
  return {
    enabled,
    baseUrl: apiBaseUrl || server.settings.botApiUrl || DEFAULT_BOT_API_BASE_URL,
    token: botToken || server.settings.botToken || '',
    source: botToken ? 'db' : 'env',
  };
}

function botStatus(server: Server): TelegramBotStatus {
  const { enabled, baseUrl, token, source } = currentSettings(server);
  // A token of 20 characters shows as four dots and its last 4 characters, one of 15 as dots
  // alone. Without a token both the mask and the source stay empty, whatever source
  // currentSettings names.
  return {
    enabled,
    apiBaseUrl: baseUrl,
    hasBotToken: Boolean(token),
    botTokenMasked: token && `••••${token.length < MIN_LENGTH_FOR_HINT ? '' : token.slice(-4)}`,
    botTokenSource: token && source,
  };
}

async function testBot(server: Server, body: Fields): Promise<TelegramBotTestResult> {
  const settings = currentSettings(server);
  // Tries the values from the form without saving them; a blank one is taken from the current
  // settings. The enabled switch isn't consulted, so a bot can be tested before imports are turned
  // on.
  const bot = { baseUrl: readBaseUrl(body) || settings.baseUrl, token: readToken(body) || settings.token };
  if (!bot.token) throw badRequest('Укажите токен бота');
  const startedAt = performance.now();
  const { username, name } = await new BotApi(bot, PATIENCE.interactive).getMe();
  // The time covers the whole getMe call, including pauses when the service throttles the bot.
  return {
    botUsername: username,
    botName: name,
    latencyMs: Math.round(performance.now() - startedAt),
    resolvedVia: bot.baseUrl.startsWith('https:') ? 'https' : 'http',
  };
}

/** Strict, since it becomes part of an address. */
function readToken(body: Fields): string {
  const token = body.text('botToken', 200).trim();
  // Digits, a colon, then letters, digits, '_' or '-': '123:ab-C' passes, '123:a/b' doesn't, as
  // the slash would alter the path. Blank is allowed and means that no token was given.
  if (token && !/^\d+:[\w-]+$/.test(token)) throw badRequest('Это не похоже на токен бота. Скопируйте его целиком.');
  return token;
}

/** The token travels in the address, so it leaves this machine only over https. */
function readBaseUrl(body: Fields): string {
  const text = body.text('apiBaseUrl', 500).trim();
  if (!text) return '';
  // The URL constructor throws on malformed text; canParse turns that into null, which is refused
  // below like any other unsuitable address.
  const url = URL.canParse(text) ? new URL(text) : null;
  const isSafe = url?.protocol === 'https:' || (url?.protocol === 'http:' && isLoopback(url.hostname));
  // The href equals origin plus path only if there is no user name, password, query or fragment. A
  // query would swallow the path that BotApi appends.
  if (!isSafe || url.href !== url.origin + url.pathname) {
    throw badRequest('Нужен адрес Bot API с https://, без параметров');
  }
  // BotApi's paths begin with a slash, so one left at the end here would be doubled.
  return url.href.replace(/\/+$/, '');
}
