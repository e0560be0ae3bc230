import { createAbortError, Failure, Unreachable } from '../failure';
import type { Clock } from '../platform';
import { type SilenceWatch, watchSilence } from '../tools/watchSilence';

/** How long the transfer of a file may stand still. */
export const MAX_SILENCE_MS = 45_000;

/** A transient failure in which the server did answer. As after an `Unreachable`, a retry may help. */
export class RetryableTransferError extends Failure {
  override name = 'RetryableTransferError';
}

export function createCancelError(): Error {
  return createAbortError('Загрузка отменена');
}

/** One request under watch: its signal fires when the user cancels, or when nothing moves for too long. */
export interface WatchedConnection extends SilenceWatch {
  /** What the end of the request without an answer means; `text` is for when the connection broke. */
  explain(text: string): Error;
}

export function watchConnection(clock: Clock, signal?: AbortSignal): WatchedConnection {
  const watch = watchSilence(clock, MAX_SILENCE_MS, signal);
  return {
    ...watch,
    explain(text) {
      if (signal?.aborted) return createCancelError();
      return new Unreachable(watch.hasTimedOut() ? 'Превышено время ожидания ответа от сервера' : text);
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
