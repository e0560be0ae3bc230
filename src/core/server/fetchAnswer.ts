import { readRecord, type UntrustedRecord } from '../../../protocol/untrusted';
import { createAbortError, Failure, readReason, ServerRefusal, Unreachable, WebPageInstead } from '../failure';

export const TIME_LIMIT_MS = 12_000;

export interface TimedRequest extends Omit<RequestInit, 'body' | 'headers'> {
  /** Sent as JSON, unless it is a form. */
  body?: object;
  headers?: Record<string, string>;
  /** A request that brings the token itself doesn't sign the person out when it is refused with 401. */
  token?: string;
  timeLimitMs?: number;
}

/** What a server has said, read to its end. */
export interface Answer {
  ok: boolean;
  status: number;
  /** Null unless it is JSON. */
  record: UntrustedRecord | null;
  /** The server's own sentence for people, or "". */
  reason: string;
}

/** The answer to a request, whatever its status. Throws `Unreachable` when none arrives in time. */
export function fetchAnswer(send: typeof fetch, address: string, request: TimedRequest = {}): Promise<Answer> {
  return fetchAndRead(send, address, request, async (response) =>
    readAnswer(response.status, await readBody(response)),
  );
}

/** An answer whose text is already here. Throws for a web page, except for one that only says that the server has failed. */
export function readAnswer(status: number, text: string): Answer {
  if (status < 500 && isWebPage(text)) throw new WebPageInstead(status);
  const record = readRecord(text);
  return { ok: status >= 200 && status < 300, status, record, reason: readReason(record) };
}

/**
 * A Wi-Fi login or a proxy answers any request with its page: the server has done nothing. The type of an answer proves
 * little, since another server than ours may declare none.
 */
export function isWebPage(text: string): boolean {
  return text.trimStart().startsWith('<');
}

/** The record of a good answer. Any other is a refusal, and `failure` its text when the server gives no reason. */
export function requireOk(answer: Answer, failure = `Ошибка сервера (${answer.status})`): UntrustedRecord | null {
  const { ok, status, record, reason } = answer;
  if (ok) return record;
  throw new ServerRefusal(reason || failure, status, Boolean(reason));
}

/**
 * Sends a request and reads its answer, both within the time limit. A `Failure` of `read` stays as it is; anything else
 * that goes wrong is `Unreachable`.
 */
export async function fetchAndRead<Result>(
  send: typeof fetch,
  address: string,
  { body, method = body ? 'POST' : 'GET', headers, token, timeLimitMs = TIME_LIMIT_MS, ...request }: TimedRequest,
  read: (response: Response) => Promise<Result>,
): Promise<Result> {
  const isJson = body && !(body instanceof FormData);
  const limit = new AbortController();
  const abort = () => limit.abort();
  const timer = setTimeout(abort, timeLimitMs);
  request.signal?.addEventListener('abort', abort);
  if (request.signal?.aborted) abort();
  try {
    const response = await send(address, {
      ...request,
      method,
      body: isJson ? JSON.stringify(body) : body,
      headers: {
        ...headers,
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(isJson && { 'Content-Type': 'application/json' }),
      },
      signal: limit.signal,
    });
    return await read(response);
  } catch (error) {
    if (request.signal?.aborted) throw createAbortError();
    if (error instanceof Failure) throw error;
    // The platform's own message differs by browser and is not meant for people.
    throw limit.signal.aborted
      ? new Unreachable(`Таймаут соединения с сервером (${Math.round(timeLimitMs / 1000)} сек). Проверьте соединение.`)
      : new Unreachable();
  } finally {
    clearTimeout(timer);
    request.signal?.removeEventListener('abort', abort);
  }
}

/** Like `response.text()`, but it decodes while the rest arrives: a page of long messages has megabytes. */
async function readBody(response: Response): Promise<string> {
  if (!response.body) return response.text();
  const reader = response.body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    text += decoder.decode(piece.value, { stream: true });
  }
  return text + decoder.decode();
}
