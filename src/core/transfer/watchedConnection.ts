import { createCancelError, judge, Unreachable } from '../failure';
import type { Clock } from '../platform';
import { sleepAbortable } from '../tools/sleepAbortable';
import { type SilenceWatch, watchSilence } from '../tools/watchSilence';

/** How long the transfer of a file may stand still. */
export const MAX_SILENCE_MS = 45_000;
/** What has been silent for so long when the connection returns waits on a line that is dead. */
const DEAD_AFTER_MS = 5000;
/** Between the tries to send something. */
export const UPLOAD_WAITS_MS = [1000, 2000, 3000, 4000, 5000];
/** In a long outage each try may send megabytes in vain. */
const LONGEST_WAIT_MS = 5 * 60_000;

/** Calls back when the connection returns. Gives the unsubscribe. */
export type OnReconnect = (run: () => void) => () => void;

/** What a transfer knows of its surroundings. All its requests get the same. */
export interface Line {
  /** The user cancels. */
  signal?: AbortSignal;
  /** For what somebody has sent: while the server is away, it waits as long as it takes. Else that counts as busy. */
  onReconnect: OnReconnect;
  /** Whether the event channel stands: see `judge`. */
  isConnected: () => boolean;
}

/** One request under watch: its signal fires when the user cancels, or when nothing moves for too long. */
export interface WatchedConnection extends SilenceWatch {
  /** What the end of the request without an answer means; `text` is for when the connection broke. */
  explain(text: string): Error;
}

export function watchConnection(clock: Clock, { signal, onReconnect }: Partial<Line>): WatchedConnection {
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

/** What a transfer does between two tries. */
export type RetryStep = { phase: 'waiting' } | { phase: 'retrying'; retryAttempt: number };
/** A try failed, and another follows after a wait. */
export type OnRetry = (step: RetryStep) => void;

export interface RetryPlan extends Partial<Line> {
  clock: Clock;
  /** The waits between the tries while the server is busy: one try more than there are waits. */
  waits: readonly number[];
  onRetry?: OnRetry;
}

/** The one place where a request of a transfer is repeated. Whoever calls it around others gives no `waits`. */
export async function withRetries<Result>(plan: RetryPlan, attempt: () => Promise<Result>): Promise<Result> {
  const { clock, waits, signal, onReconnect, isConnected, onRetry } = plan;
  let outages = 0;
  let failures = 0;
  // Also during a try, which may still fail because of the outage before.
  const stopListening = onReconnect?.(() => {
    outages = 0;
  });
  try {
    for (;;) {
      try {
        return await attempt();
      } catch (error) {
        const judgement = judge(error, isConnected?.());
        const isOutage = judgement === 'away' && onReconnect !== undefined;
        if (isOutage) outages += 1;
        else failures += 1;
        const wait = isOutage ? outageWait(outages) : waits[failures - 1];
        if (judgement === 'refused' || wait === undefined) throw error;
        onRetry?.(isOutage ? { phase: 'waiting' } : { phase: 'retrying', retryAttempt: failures });
        await sleepAbortable(clock, wait, signal, onReconnect);
      }
    }
  } finally {
    stopListening?.();
  }
}

function outageWait(outages: number): number {
  const beyond = outages - UPLOAD_WAITS_MS.length;
  return UPLOAD_WAITS_MS[outages - 1] ?? Math.min(LONGEST_WAIT_MS, 5000 * 2 ** beyond);
}
