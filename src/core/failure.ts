import { Failure } from '../../protocol/crypto/platform';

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

/**
 * What a failure means for whoever may try again. `away`: no answer came from the server itself, or it asks for patience.
 * That passes, however long it takes. `busy`: the server is in trouble, and a few tries tell whether that lasts.
 * `refused`: the same request would fail again.
 */
export type Judgement = 'refused' | 'busy' | 'away';

const AWAY_STATUSES = [408, 429, 502, 503, 504];
/** From here on, only something on the way answers: a Wi-Fi that wants a login, or a proxy that finds no server. */
const FIRST_PROXY_STATUS = 511;

/** `isConnected`: whether the event channel stands, for those who can tell. */
export function judge(error: unknown, isConnected?: boolean): Judgement {
  if (error instanceof WebPageInstead) return judgePage(error.pageStatus, isConnected);
  if (error instanceof Unreachable) return 'away';
  if (!(error instanceof ServerRefusal)) return 'refused';
  const { status, hasReason } = error;
  if (status === 500 || (status === 503 && hasReason)) return 'busy';
  return AWAY_STATUSES.includes(status) || status >= FIRST_PROXY_STATUS ? 'away' : 'refused';
}

function judgePage(status: number, isConnected?: boolean): Judgement {
  if (status < 400 || isConnected === false) return 'away';
  // A proxy refuses what is too large for it, and another server than ours has such a page for unknown paths.
  if (status === 404 || status === 413) return 'refused';
  // Either this very request is refused, or a Wi-Fi login does it, and the event channel takes a while to notice.
  return 'busy';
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

/** The same for a transfer. */
export function createCancelError(): Error {
  return createAbortError('Загрузка отменена');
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
