import { setTimeout as sleep } from 'node:timers/promises';
import { readCount, readList, readRecord, readText, type UntrustedRecord } from '../../protocol/untrusted';
import { readWithinLimit } from '../base/readWithinLimit';
import { badRequest, Refusal } from '../base/refusal';
import { TimeLimit } from '../base/timeLimit';

export interface Bot {
  baseUrl: string;
  token: string;
}

export interface RemoteSticker {
  fileId: string;
  emoji: string;
  /** A claim, 0 when there is none. */
  size: number;
}

interface Answer {
  status: number;
  /** Null when it is longer than allowed. */
  body: Buffer | null;
}

/** How long one request may take, and how long it may wait in all while the service throttles the bot. */
export const PATIENCE = {
  interactive: { requestMs: 20_000, throttledMs: 10_000 },
  background: { requestMs: 60_000, throttledMs: 60 * 60_000 },
};

const MAX_ANSWER_BYTES = 1024 * 1024;

/** The service gave no answer, or failed itself. */
export class Outage extends Refusal {
  constructor() {
    super(502, 'Telegram не отвечает. Попробуйте позже.');
  }
}

/**
 * Telegram's Bot API. The token is part of every address, and both the platform's errors and the service's descriptions
 * may repeat an address: so nothing but our own refusals leaves this class.
 */
export class BotApi {
  readonly #bot: Bot;
  readonly #patience: typeof PATIENCE.interactive;
  readonly #signal: AbortSignal;

  constructor(bot: Bot, patience: typeof PATIENCE.interactive, signal = new AbortController().signal) {
    this.#bot = bot;
    this.#patience = patience;
    this.#signal = signal;
  }

  async getMe(): Promise<{ username: string; name: string }> {
    const { result } = await this.#call('getMe');
    if (!result) throw unexpectedAnswer();
    return { username: readText(result.username), name: readText(result.first_name) };
  }

  async getStickerSet(name: string): Promise<{ title: string; stickers: RemoteSticker[] }> {
    const { result, description } = await this.#call('getStickerSet', { name });
    if (description.includes('STICKERSET_INVALID'))
      throw badRequest('Такого стикерпака нет в Telegram. Проверьте ссылку.');
    if (!result) throw unexpectedAnswer();
    const stickers = readList(result.stickers).map((entry) => {
      const { file_id, emoji, file_size } = readRecord(entry) ?? {};
      return { fileId: readText(file_id), emoji: readText(emoji), size: readCount(file_size) ?? 0 };
    });
    return { title: readText(result.title), stickers };
  }

  /** Null for a file that is missing or too large. */
  async download({ fileId, size }: RemoteSticker, maxBytes: number): Promise<Buffer | null> {
    if (!fileId || size > maxBytes) return null;
    const path = readText((await this.#call('getFile', { file_id: fileId })).result?.file_path);
    if (!/^[\w./-]+$/.test(path) || path.includes('..')) return null;
    const { status, body } = await this.#get(`/file/bot${this.#bot.token}/${path}`, maxBytes);
    return status === 200 ? body : null;
  }

  async #call(method: string, query: Record<string, string> = {}) {
    const path = `/bot${this.#bot.token}/${method}?${new URLSearchParams(query)}`;
    const answer = await this.#get(path, MAX_ANSWER_BYTES);
    // Never our own 401: it would sign the user out.
    if (answer.status === 401 || answer.status === 404) throw badRequest('Telegram не принял токен бота');
    const { ok, result, description } = recordOf(answer);
    return { result: ok === true ? readRecord(result) : null, description: readText(description) };
  }

  async #get(path: string, maxBytes: number): Promise<Answer> {
    let waitedMs = 0;
    while (true) {
      const answer = await this.#getOnce(path, maxBytes);
      if (answer.status >= 500) throw new Outage();
      if (answer.status !== 429) return answer;
      const pauseMs = (readCount(readRecord(recordOf(answer).parameters)?.retry_after) || 1) * 1000;
      waitedMs += pauseMs;
      if (waitedMs > this.#patience.throttledMs) throw new Refusal(429, 'Telegram просит подождать. Попробуйте позже.');
      await sleep(pauseMs, undefined, { signal: this.#signal });
    }
  }

  async #getOnce(path: string, maxBytes: number): Promise<Answer> {
    this.#signal.throwIfAborted();
    const limit = new TimeLimit(this.#patience.requestMs, [this.#signal]);
    try {
      const response = await fetch(this.#bot.baseUrl + path, { redirect: 'error', signal: limit.signal });
      return { status: response.status, body: await readWithinLimit(response.body, maxBytes) };
    } catch {
      this.#signal.throwIfAborted();
      throw new Outage();
    } finally {
      limit.end();
    }
  }
}

const unexpectedAnswer = () => new Refusal(502, 'Telegram прислал непонятный ответ');

function recordOf({ body }: Answer): UntrustedRecord {
  return readRecord(body?.toString()) ?? {};
}
