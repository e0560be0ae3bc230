/** An error whose message is a sentence for the person at the screen. */
export class Failure extends Error {
  override name = 'Failure';
}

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
