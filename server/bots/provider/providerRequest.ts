import { readRecord, readText } from '../../../protocol/untrusted';
import { readWithinLimit } from '../../base/readWithinLimit';
import { Refusal } from '../../base/refusal';
import { TimeLimit } from '../../base/timeLimit';
import type { Endpoint } from './providerSettings';

/** Far more than a minute of speech takes. */
const MAX_ANSWER_BYTES = 8 * 1024 * 1024;

/** Limits count by the minute and refill all the time. A provider that wants a longer pause has a daily one. */
const LONGEST_PAUSE_MS = 30_000;
/** For a provider that doesn't say when to come back. */
const USUAL_PAUSE_MS = 4000;

const REASONS: Record<number, string> = {
  401: 'AI-провайдер не принял ключ',
  402: 'У AI-провайдера закончились средства',
  403: 'AI-провайдер отказал в доступе',
  404: 'AI-провайдер не знает такой модели или адреса',
  413: 'Запрос слишком велик для AI-провайдера',
  429: 'Исчерпан лимит запросов к AI-провайдеру',
};

/** Its message is the server's own sentence, and safe to show to anybody. */
export class ProviderFailure extends Refusal {
  /** Private, so that a logged error leaves it out. */
  readonly #providerText: string;

  constructor(
    reason: string,
    providerText = '',
    /** After this pause the same request may succeed. */
    readonly pauseMs?: number,
  ) {
    super(502, reason);
    this.#providerText = providerText;
  }

  /** May quote the key and whatever the request held. */
  get providerText(): string {
    return this.#providerText;
  }
}

export const unreadableAnswer = () => new ProviderFailure('AI-провайдер прислал непонятный ответ');

export interface ProviderRequest {
  endpoint: Endpoint;
  path: string;
  body: FormData | object;
  timeoutMs: number;
  /** A provider at its limit is asked once more, after the pause that it wants. */
  retriesAtLimit: boolean;
}

/** The bytes of a successful answer. Fails only with a `ProviderFailure`. */
export async function post(request: ProviderRequest, cancelled: AbortSignal[]): Promise<Buffer> {
  try {
    return await postOnce(request, cancelled);
  } catch (error) {
    const pauseMs = request.retriesAtLimit && error instanceof ProviderFailure ? error.pauseMs : undefined;
    if (pauseMs === undefined || pauseMs > LONGEST_PAUSE_MS) throw error;
    await pause(pauseMs, cancelled);
    return postOnce(request, cancelled);
  }
}

/** Ends early when the work is cancelled. */
async function pause(ms: number, cancelled: AbortSignal[]): Promise<void> {
  const { signal } = new TimeLimit(ms, cancelled);
  if (!signal.aborted) await new Promise((resolve) => signal.addEventListener('abort', resolve));
}

/** Errors of `fetch` stay in here: they may quote the headers. */
async function postOnce(
  { endpoint, path, body, timeoutMs }: ProviderRequest,
  cancelled: AbortSignal[],
): Promise<Buffer> {
  const limit = new TimeLimit(timeoutMs, cancelled);
  try {
    const isForm = body instanceof FormData;
    const response = await fetch(endpoint.baseUrl + path, {
      method: 'POST',
      headers: {
        ...(endpoint.key && { authorization: `Bearer ${endpoint.key}` }),
        ...(!isForm && { 'content-type': 'application/json' }),
      },
      body: isForm ? body : JSON.stringify(body),
      // A dialogue goes to the address that a developer entered, and to no other.
      redirect: 'manual',
      signal: limit.signal,
    });
    const bytes = await readWithinLimit(response.body, MAX_ANSWER_BYTES);
    if (!bytes) throw unreadableAnswer();
    if (!response.ok) throw refusalOf(response, bytes);
    return bytes;
  } catch (error) {
    if (error instanceof ProviderFailure) throw error;
    throw new ProviderFailure(limit.signal.aborted ? 'AI-провайдер не ответил вовремя' : 'Нет связи с AI-провайдером');
  } finally {
    limit.end();
  }
}

function refusalOf({ status, headers }: Response, bytes: Buffer): ProviderFailure {
  const error = readRecord(bytes.toString())?.error;
  const reason = REASONS[status] ?? (status >= 500 ? 'Сбой у AI-провайдера' : 'AI-провайдер отклонил запрос');
  const pauseMs = status === 429 ? readPause(headers.get('retry-after')) : undefined;
  return new ProviderFailure(`${reason} (${status})`, readText(readRecord(error)?.message ?? error), pauseMs);
}

/** The header holds seconds or a date. */
function readPause(retryAfter: string | null): number {
  const seconds = Number(retryAfter ?? Number.NaN);
  const ms = Number.isNaN(seconds) ? Date.parse(retryAfter ?? '') - Date.now() : seconds * 1000;
  return Number.isNaN(ms) ? USUAL_PAUSE_MS : Math.max(0, ms);
}
