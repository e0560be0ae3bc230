import type { Clock } from '../platform';

export interface SilenceWatch {
  /** Fires when the caller's signal does, or when nothing has moved for too long. */
  readonly signal: AbortSignal;
  hasTimedOut(): boolean;
  /** Something moved. What moves next may take `extraMs` longer. */
  touch(extraMs?: number): void;
  /** To be called in every case, so that nothing acts on a finished request. */
  end(): void;
}

/** For a connection: on a slow line, what arrives steadily may take as long as it needs. */
export function watchSilence(clock: Pick<Clock, 'after'>, maxSilenceMs: number, signal?: AbortSignal): SilenceWatch {
  const controller = new AbortController();
  let hasTimedOut = false;
  const abort = () => controller.abort();
  const watch = (extraMs = 0) =>
    clock.after(maxSilenceMs + extraMs, () => {
      hasTimedOut = true;
      abort();
    });

  let stopWatching = watch();
  signal?.addEventListener('abort', abort);
  if (signal?.aborted) abort();

  return {
    signal: controller.signal,
    hasTimedOut: () => hasTimedOut,
    touch(extraMs) {
      stopWatching();
      stopWatching = watch(extraMs);
    },
    end() {
      stopWatching();
      signal?.removeEventListener('abort', abort);
    },
  };
}
