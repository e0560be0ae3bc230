import type { WorkerToPage } from './messages';

interface LoadingWorker {
  worker: Worker;
  /** Whether it can clean sound. */
  ready: Promise<boolean>;
}

/** The next microphone takes it. */
let waiting: LoadingWorker | null = null;

/** Loads several megabytes: to be called some time before the first call, so that it begins with clean sound. */
export function prepareNoiseSuppression(): void {
  if (waiting) return;
  const started = startWorker();
  waiting = started;
  void started.ready.then((isReady) => {
    // Without a network it fails: the first call tries again.
    if (!isReady && waiting === started) waiting = null;
  });
}

/** Null where it can't work. */
export async function takeNoiseWorker(): Promise<Worker | null> {
  const { worker, ready } = waiting ?? startWorker();
  waiting = null;
  if (await ready) return worker;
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
