import { createAbortError, Failure, ServerRefusal, Unreachable, WebPageInstead } from '../failure';
import type { Clock } from '../platform';
import { type SilenceWatch, watchSilence } from '../tools/watchSilence';

/** How long the transfer of a file may stand still. */
export const MAX_SILENCE_MS = 45_000;
/** What has been silent for so long when the connection returns waits on a line that is dead. */
const DEAD_AFTER_MS = 5000;
/** Between the tries to send something. */
export const UPLOAD_WAITS_MS = [1000, 2000, 3000, 4000, 5000];
/** In a long outage each try may send megabytes in vain. */
export const LONGEST_WAIT_MS = 5 * 60_000;

/** A transient failure of another kind than an `Unreachable`. A retry may help. */
export class RetryableTransferError extends Failure {
  override name = 'RetryableTransferError';
}

export function createCancelError(): Error {
  return createAbortError('Загрузка отменена');
}

/** Calls back when the connection returns. Gives the unsubscribe. */
export type OnReconnect = (run: () => void) => () => void;

/** One request under watch: its signal fires when the user cancels, or when nothing moves for too long. */
export interface WatchedConnection extends SilenceWatch {
  /** What the end of the request without an answer means; `text` is for when the connection broke. */
  explain(text: string): Error;
}

export function watchConnection(clock: Clock, signal?: AbortSignal, onReconnect?: OnReconnect): WatchedConnection {
  const watch = watchSilence(clock, MAX_SILENCE_MS, signal);
  let movedAt = clock.now();
  const stopListening = onReconnect?.(() => {
    watch.touch(clock.now() - movedAt > DEAD_AFTER_MS ? -MAX_SILENCE_MS : 0);
  });
  return {
    ...watch,
    touch(extraMs) {
      movedAt = clock.now();
      watch.touch(extraMs);
    },
    end() {
      stopListening?.();
      watch.end();
    },
    explain(text) {
      if (signal?.aborted) return createCancelError();
      return new Unreachable(watch.hasTimedOut() ? 'Превышено время ожидания ответа от сервера' : text);
    },
  };
}

/** The wait ends early when the connection returns. Gives whether it did. */
export function sleepAbortable(clock: Clock, ms: number, signal?: AbortSignal, onReconnect?: OnReconnect) {
  return new Promise<boolean>((resolve, reject) => {
    if (signal?.aborted) return reject(createCancelError());
    const end = (settle: () => void) => () => {
      stopTimer();
      stopListening?.();
      signal?.removeEventListener('abort', cancel);
      settle();
    };
    const cancel = end(() => reject(createCancelError()));
    const stopTimer = clock.after(
      ms,
      end(() => resolve(false)),
    );
    const stopListening = onReconnect?.(end(() => resolve(true)));
    signal?.addEventListener('abort', cancel, { once: true });
  });
}

/** What a transfer does between two tries. */
export type RetryStep = { phase: 'waiting' } | { phase: 'retrying'; retryAttempt: number };

export interface RetryPlan {
  clock: Clock;
  /** The waits between the tries: one try more than there are waits. */
  waits: readonly number[];
  signal?: AbortSignal;
  /** For what somebody has sent: while nobody answers, it waits as long as it takes. Only a server can refuse it. */
  onReconnect?: OnReconnect;
  /** A try failed, and another follows after a wait. */
  onRetry?: (step: RetryStep) => void;
}

export async function withRetries<Result>(plan: RetryPlan, attempt: () => Promise<Result>): Promise<Result> {
  const { clock, waits, signal, onReconnect, onRetry } = plan;
  let outages = 0;
  let refusals = 0;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      const isOutage = onReconnect !== undefined && isServerAway(error);
      if (isOutage) outages += 1;
      else refusals += 1;
      const wait = isOutage ? outageWait(waits, outages) : waits[refusals - 1];
      if (!mayPass(error) || wait === undefined) throw error;
      onRetry?.(isOutage ? { phase: 'waiting' } : { phase: 'retrying', retryAttempt: refusals });
      if (await sleepAbortable(clock, wait, signal, onReconnect)) outages = 0;
    }
  }
}

function outageWait(waits: readonly number[], outages: number): number {
  const beyond = outages - waits.length;
  return waits[outages - 1] ?? Math.min(LONGEST_WAIT_MS, (waits.at(-1) ?? 0) * 2 ** beyond);
}

function mayPass(error: unknown): boolean {
  const isFault = error instanceof ServerRefusal && error.status === 500;
  return isFault || error instanceof RetryableTransferError || error instanceof Unreachable || isServerAway(error);
}

/** From 511 on, only something on the way answers so: a Wi-Fi that wants a login, or a proxy that finds no server. */
const AWAY_STATUSES = [408, 429, 502, 503, 504, 511, 521, 522, 523, 524, 530];

function isServerAway(error: unknown): boolean {
  // A page that refuses may mean this very request.
  if (error instanceof WebPageInstead) return error.pageStatus < 400;
  return error instanceof Unreachable || (error instanceof ServerRefusal && AWAY_STATUSES.includes(error.status));
}
