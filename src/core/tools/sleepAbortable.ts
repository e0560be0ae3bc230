/*
 * Turns a timer, an abort signal and an optional early call into one promise: whichever comes
 * first settles it and clears away the others.
 */
import { createCancelError } from '../failure';
import type { Clock } from '../platform';

/** The wait ends early when `onEarlyEnd` calls back. Gives whether it did. */
export function sleepAbortable(
  clock: Pick<Clock, 'after'>,
  ms: number,
  signal?: AbortSignal,
  onEarlyEnd?: (run: () => void) => () => void,
): Promise<boolean> {
  return new Promise((resolve, reject) => {
    // An abort that has already happened fires no further event, so a listener would miss it.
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
    const stopListening = onEarlyEnd?.(end(() => resolve(true)));
    signal?.addEventListener('abort', cancel, { once: true });
  });
}
