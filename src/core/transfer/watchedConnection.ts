import { createAbortError, Failure, Unreachable } from '../failure';
import type { Clock } from '../platform';

/** How long a connection may be silent. */
const INACTIVITY_TIMEOUT_MS = 45_000;

/** A transient failure in which the server did answer. As after an `Unreachable`, a retry may help. */
export class RetryableTransferError extends Failure {
  override name = 'RetryableTransferError';
}

export function createCancelError(): Error {
  return createAbortError('Загрузка отменена');
}

/** One request under watch: its signal fires when the user cancels, or when nothing moves for too long. */
export interface WatchedConnection {
  readonly signal: AbortSignal;
  /** Something moved. */
  touch(): void;
  /** What the end of the request without an answer means; `text` is for when the connection broke. */
  explain(text: string): Error;
  /** To be called in every case, so that nothing acts on a finished request. */
  end(): void;
}

export function watchConnection(clock: Clock, signal?: AbortSignal): WatchedConnection {
  const controller = new AbortController();
  let isSilent = false;
  const abort = () => controller.abort();
  const watch = () =>
    clock.after(INACTIVITY_TIMEOUT_MS, () => {
      isSilent = true;
      abort();
    });

  let stopWatching = watch();
  signal?.addEventListener('abort', abort);
  if (signal?.aborted) abort();

  return {
    signal: controller.signal,
    touch() {
      stopWatching();
      stopWatching = watch();
    },
    explain(text) {
      if (signal?.aborted) return createCancelError();
      return new Unreachable(isSilent ? 'Превышено время ожидания ответа от сервера' : text);
    },
    end() {
      stopWatching();
      signal?.removeEventListener('abort', abort);
    },
  };
}

export function sleepAbortable(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(createCancelError());
    const cancel = () => {
      stop();
      reject(createCancelError());
    };
    const stop = clock.after(ms, () => {
      signal?.removeEventListener('abort', cancel);
      resolve();
    });
    signal?.addEventListener('abort', cancel, { once: true });
  });
}

export interface RetryPlan {
  clock: Clock;
  /** The waits between the tries: one try more than there are waits. */
  waits: readonly number[];
  signal?: AbortSignal;
  /** A try failed; the given one, from 1, follows after a wait. */
  onRetry?: (retryAttempt: number) => void;
}

export async function withRetries<Result>(plan: RetryPlan, attempt: () => Promise<Result>): Promise<Result> {
  for (let retryAttempt = 1; ; retryAttempt += 1) {
    try {
      return await attempt();
    } catch (error) {
      const wait = plan.waits[retryAttempt - 1];
      const isTransient = error instanceof RetryableTransferError || error instanceof Unreachable;
      if (!isTransient || wait === undefined) throw error;
      plan.onRetry?.(retryAttempt);
      await sleepAbortable(plan.clock, wait, plan.signal);
    }
  }
}
