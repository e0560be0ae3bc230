import { systemClock } from '../native/clock';
import type { Clock } from '../platform';
import { sleepAbortable } from '../tools/sleepAbortable';

/** Together far longer than any crowd keeps a server busy. */
const WAITS_MS = [1000, 2000, 4000, 8000];
const LONGEST_WAIT_MS = 10_000;

interface Patience {
  clock?: Clock;
  /** Before each wait. */
  onWait?: (ms: number) => void;
}

/** A 429 says that there are too many requests at once. One that only reads comes again a little later by itself. */
export async function fetchWhenFree(
  send: typeof fetch,
  address: string,
  request: RequestInit,
  { clock = systemClock, onWait }: Patience = {},
): Promise<Response> {
  for (const usualMs of WAITS_MS) {
    const response = await send(address, request);
    if (response.status !== 429 || (request.method ?? 'GET') !== 'GET') return response;
    response.body?.cancel().catch(() => {});
    const ms = Math.min(1000 * Number(response.headers.get('Retry-After')) || usualMs, LONGEST_WAIT_MS);
    onWait?.(ms);
    await sleepAbortable(clock, ms, request.signal ?? undefined);
  }
  return send(address, request);
}
