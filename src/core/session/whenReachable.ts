import { Unreachable, WebPageInstead } from '../failure';
import { type RetryStep, UPLOAD_WAITS_MS, withRetries } from '../transfer/watchedConnection';
import { onReconnect } from './onReconnect';
import type { Session } from './session';

interface ReachableOptions {
  signal?: AbortSignal;
  onRetry?: (step: RetryStep) => void;
}

/** For what sending has to fetch first: without a network it waits as long as it takes, as the sending itself does. */
export function whenReachable<Result>(
  session: Session,
  work: () => Promise<Result>,
  options: ReachableOptions,
): Promise<Result> {
  const { clock } = session.environment;
  const attempt = () =>
    work().catch((error) => {
      throw isLoginPage(session, error) ? new Unreachable() : error;
    });
  return withRetries(
    { clock, waits: UPLOAD_WAITS_MS, onReconnect: (run) => onReconnect(session, run), ...options },
    attempt,
  );
}

/** Some Wi-Fi logins refuse with their page. With a connection it may be a proxy that refuses this very request. */
export function isLoginPage({ store }: Pick<Session, 'store'>, error: unknown): boolean {
  return error instanceof WebPageInstead && !store.getState().connected;
}
