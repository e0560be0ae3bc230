import { wait } from '../../core/tools/wait';
import type { WorkerToPage } from './messages';

/** After this long without an answer from the worker, the page gets ready to clean the sound itself. */
const READY_TIMEOUT_MS = 2500;

interface LoadingWorker {
  worker: Worker;
  /** Whether it can clean sound. */
  ready: Promise<boolean>;
}

/** The next microphone takes it. */
let waiting: LoadingWorker | null = null;

/** Loads several megabytes: to be called some time before the first call, so that it begins with clean sound. */
export async function prepareNoiseSuppression(): Promise<void> {
  waiting ??= startWorker();
  const started = waiting;
  // Without a network it fails: the first call tries again.
  if (!(await started.ready) && waiting === started) waiting = null;
}

/**
 * Null where it can't work, or is still silent when the fallback has loaded. A worker that is only slow wins that race,
 * and it should: on a slow device the fallback takes the time that the screen needs.
 */
export async function takeNoiseWorker(loadFallback: () => Promise<unknown>): Promise<Worker | null> {
  const { worker, ready } = waiting ?? startWorker();
  waiting = null;
  const giveUp = () => false;
  const answerInTime = await Promise.race([ready, wait(READY_TIMEOUT_MS)]);
  const isReady = answerInTime ?? (await Promise.race([ready, loadFallback().then(giveUp, giveUp)]));
  if (isReady) return worker;
  worker.terminate();
  return null;
}

/** It stays loaded for the next microphone. */
export function returnNoiseWorker(worker: Worker): void {
  if (waiting) worker.terminate();
  else waiting = { worker, ready: Promise.resolve(true) };
}

function startWorker(): LoadingWorker {
  const worker = new Worker(new URL('./noise.worker.ts', import.meta.url), { type: 'module' });
  const ready = new Promise<boolean>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<WorkerToPage>) => resolve(data.ok);
    worker.onerror = () => resolve(false);
  });
  return { worker, ready };
}
