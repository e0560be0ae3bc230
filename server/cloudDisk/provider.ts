import { Agent, type Dispatcher, request } from 'undici';
import { readRecord } from '../../protocol/untrusted';
import { readWithinLimit } from '../base/readWithinLimit';
import { Refusal } from '../base/refusal';

/** How long the provider may be silent. A transfer that keeps moving may take any time. */
const SILENCE_MS = 60_000;
const CALL_SILENCE_MS = 15_000;
/** Far more than any answer of the API takes. */
const MAX_ANSWER_BYTES = 1024 * 1024;

const REFUSAL_TEXTS: Record<number, string> = {
  401: 'Яндекс Диск не принял токен. Укажите новый или войдите заново.',
  403: 'У токена нет прав на эту папку Яндекс Диска',
  404: 'Файл не найден на Яндекс Диске',
  409: 'Не удалось создать папку на Яндекс Диске. Выберите другое имя.',
  413: 'Файл слишком большой для Яндекс Диска',
  429: 'Слишком много запросов к Яндекс Диску',
  507: 'На Яндекс Диске закончилось место',
};

/** The provider's status never becomes ours: its 401 would sign the caller out. */
export class DiskFailure extends Refusal {
  constructor(
    text: string,
    readonly providerStatus?: number,
  ) {
    super(502, text);
  }
}

export const refusedWith = (status: number) =>
  new DiskFailure(REFUSAL_TEXTS[status] ?? `Яндекс Диск ответил ошибкой (${status})`, status);

export const noConnection = () => new DiskFailure('Не удалось связаться с Яндекс Диском');

export const unexpectedAnswer = () => new DiskFailure('Яндекс Диск прислал неожиданный ответ');

export const isRefusedWith = (error: unknown, status: number) =>
  error instanceof DiskFailure && error.providerStatus === status;

export const failureText = (error: unknown) =>
  error instanceof Refusal ? error.message : 'Ошибка сервера при работе с Яндекс Диском';

export type RequestOptions = Partial<Pick<Dispatcher.RequestOptions, 'method' | 'headers' | 'body' | 'signal'>>;

export interface JsonAnswer {
  status: number;
  body: Record<string, unknown>;
}

/** The connections to the provider. Not `fetch`, which keeps a whole upload in memory. */
export class Provider {
  readonly #agent = new Agent();

  async send(url: string | URL, options: RequestOptions, silenceMs = SILENCE_MS): Promise<Dispatcher.ResponseData> {
    const timeouts = { headersTimeout: silenceMs, bodyTimeout: silenceMs };
    try {
      return await request(url, { ...options, ...timeouts, dispatcher: this.#agent });
    } catch {
      throw noConnection();
    }
  }

  /** A body that isn't a JSON object counts as empty. */
  async call(url: string, options: RequestOptions): Promise<JsonAnswer> {
    const { statusCode, body } = await this.send(url, options, CALL_SILENCE_MS);
    const bytes = await readWithinLimit(body, MAX_ANSWER_BYTES).catch(() => {
      throw noConnection();
    });
    if (!bytes) throw unexpectedAnswer();
    return { status: statusCode, body: readRecord(bytes.toString()) ?? {} };
  }

  /** Requests that are still running fail. */
  close(): Promise<void> {
    return this.#agent.destroy();
  }
}
