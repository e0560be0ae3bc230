import { Failure } from '../../protocol/crypto/platform';
import { readText, type UntrustedRecord } from '../../protocol/untrusted';
import { excerpt } from './tools/excerpt';

// It lies in protocol for the cryptography there. The client takes all its failures from this file.
export { Failure };

/** The server answered, and said no. */
export class ServerRefusal extends Failure {
  constructor(
    message: string,
    readonly status: number,
    /** The message is the server's own. */
    readonly hasReason = true,
  ) {
    super(message);
  }
}

const MAX_REASON_LENGTH = 400;

/** The `error` text of a server's answer, or "". It is cut: another server may send megabytes to lay out. */
export function readReason(answer: UntrustedRecord | null | undefined): string {
  return excerpt(readText(answer?.error).trim(), MAX_REASON_LENGTH);
}

/** No answer came: the network is gone, or the server. */
export class Unreachable extends Failure {
  constructor(message = 'Нет связи с сервером. Проверьте адрес сервера и подключение к интернету.') {
    super(message);
  }
}

/**
 * A web page came in place of the server's answer, as from a Wi-Fi login. Whatever its status says, it says nothing about
 * accounts, rooms or files.
 */
export class WebPageInstead extends Unreachable {
  constructor(readonly pageStatus: number) {
    super();
  }
}

/** The server has certainly done nothing. A status from 500 up may be a proxy's, or come after the work was done. */
export function isDefiniteRefusal(error: unknown): boolean {
  return error instanceof WebPageInstead || (error instanceof ServerRefusal && error.status < 500);
}

/** Whether the same request may succeed a little later. */
export function mayPass(error: unknown): boolean {
  // Another server than ours may have such a page for every path that it doesn't know.
  if (error instanceof WebPageInstead) return error.pageStatus !== 404;
  return !isDefiniteRefusal(error) || (error instanceof ServerRefusal && [408, 429].includes(error.status));
}

/** A refusal without a reason says what was refused, and the status. */
export async function namingStatus<Answer>(request: Promise<Answer>, problem: string): Promise<Answer> {
  try {
    return await request;
  } catch (error) {
    if (!(error instanceof ServerRefusal) || error.hasReason) throw error;
    throw new Failure(`${problem} (${error.status})`);
  }
}

/** This device has no key for the room, or none yet. */
export class MissingKey extends Failure {}

/** Cancelled by the user: never retried, never reported as an error. */
export function createAbortError(message = 'Операция отменена'): Error {
  const error = new Failure(message);
  error.name = 'AbortError';
  return error;
}

export function isAbortError(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError';
}

/** What to show for any error: raw errors of the platform never reach the screen. */
export function failureText(error: unknown, fallback: string): string {
  return error instanceof Failure && error.message ? error.message : fallback;
}

/** What to say when an operation fails: one text, or one for a refusal and one for a server that doesn't answer. */
export type FailureTexts = string | { refused: string; unreachable: string };

/** The error's own sentence if it has one for people, else the operation's. */
export function describeError(error: unknown, texts: FailureTexts): string {
  if (typeof texts !== 'string') {
    return error instanceof Unreachable ? texts.unreachable : describeError(error, texts.refused);
  }
  // "Ошибка сервера (500)" tells less than what could not be done.
  const hasNoReason = error instanceof ServerRefusal && !error.hasReason;
  return hasNoReason ? texts : failureText(error, texts);
}
