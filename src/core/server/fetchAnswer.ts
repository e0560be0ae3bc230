import { readRecord, readText, type UntrustedRecord } from '../../../protocol/untrusted';
import { createAbortError, Failure, ServerRefusal, Unreachable, WebPageInstead } from '../failure';
import { systemClock } from '../native/clock';
import { excerpt } from '../tools/excerpt';
import { watchSilence } from '../tools/watchSilence';
import { fetchWhenFree } from './fetchWhenFree';

export const TIME_LIMIT_MS = 12_000;
/** `fetch` doesn't tell how much of a body has left, so the wait for an answer allows for such a line. */
export const SLOWEST_BYTES_PER_SECOND = 6 * 1024;
/** A server that drips would otherwise be waited for without end. */
const LEAST_PROGRESS_BYTES = 1024;
/** Several times the longest list that our server gives out. */
const MAX_ANSWER_LENGTH = 64 * 1024 * 1024;
const MAX_REASON_LENGTH = 400;

export interface TimedRequest extends Omit<RequestInit, 'body' | 'headers'> {
  /** Sent as JSON, unless it is a form. */
  body?: object;
  headers?: Record<string, string>;
  /** A request that brings the token itself doesn't sign the person out when it is refused with 401. */
  token?: string;
  /** How long nothing may come. What arrives steadily may take longer. */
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
  return fetchAndRead(send, address, request, async (response, onBytes) =>
    readAnswer(response.status, await readBody(response, onBytes)),
  );
}

/** An answer whose text is already here. Throws for a web page, except for one that only says that the server has failed. */
export function readAnswer(status: number, text: string): Answer {
  if (status < 500 && isWebPage(text)) throw new WebPageInstead(status);
  const record = readRecord(text);
  return { ok: status >= 200 && status < 300, status, record, reason: readReason(record) };
}

/** The `error` text of a server's answer, or "". It is cut: another server may send megabytes to lay out. */
export function readReason(answer: UntrustedRecord | null | undefined): string {
  return excerpt(readText(answer?.error).trim(), MAX_REASON_LENGTH);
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
 * Sends a request and reads its answer, and gives up when nothing comes for too long. `read` tells how many bytes have
 * arrived with each piece. A `Failure` of it stays as it is; anything else that goes wrong is `Unreachable`.
 */
export async function fetchAndRead<Result>(
  send: typeof fetch,
  address: string,
  { body, method = body ? 'POST' : 'GET', headers, token, timeLimitMs = TIME_LIMIT_MS, ...request }: TimedRequest,
  read: (response: Response, onBytes: (count: number) => void) => Promise<Result>,
): Promise<Result> {
  const isJson = body && !(body instanceof FormData);
  const content = isJson ? JSON.stringify(body) : body;
  const watch = watchSilence(systemClock, timeLimitMs, request.signal ?? undefined);
  watch.touch((sizeOf(content) / SLOWEST_BYTES_PER_SECOND) * 1000);
  let progress = 0;
  const onBytes = (count: number) => {
    progress += count;
    if (progress < LEAST_PROGRESS_BYTES) return;
    progress = 0;
    watch.touch();
  };
  try {
    const sent = {
      ...request,
      method,
      body: content,
      headers: {
        ...headers,
        ...(token && { Authorization: `Bearer ${token}` }),
        ...(isJson && { 'Content-Type': 'application/json' }),
      },
      signal: watch.signal,
    };
    const response = await fetchWhenFree(send, address, sent, { onWait: watch.touch });
    watch.touch();
    return await read(response, onBytes);
  } catch (error) {
    if (request.signal?.aborted) throw createAbortError();
    if (error instanceof Failure) throw error;
    // The platform's own message differs by browser and is not meant for people.
    throw watch.hasTimedOut()
      ? new Unreachable(`Таймаут соединения с сервером (${Math.round(timeLimitMs / 1000)} сек). Проверьте соединение.`)
      : new Unreachable();
  } finally {
    watch.end();
  }
}

function sizeOf(content: string | FormData | undefined): number {
  if (!(content instanceof FormData)) return content?.length ?? 0;
  return [...content.values()].reduce((sum, part) => sum + (part instanceof Blob ? part.size : part.length), 0);
}

/** Like `response.text()`, but it decodes while the rest arrives: a page of long messages has megabytes. */
async function readBody(response: Response, onBytes: (count: number) => void): Promise<string> {
  if (!response.body) return response.text();
  const reader = response.body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    text += decoder.decode(piece.value, { stream: true });
    onBytes(piece.value.length);
    if (text.length <= MAX_ANSWER_LENGTH) continue;
    reader.cancel().catch(() => {});
    throw new Error('The answer is too long');
  }
  return text + decoder.decode();
}
