import { createMutex } from '../../core/tools/mutex';

type Request<Input> = { id: number; input: Input };
type Reply<Output, Progress> = { id: number } & ({ output: Output } | { progress: Progress } | { error: string });

interface PendingCall<Output, Progress> {
  resolve(output: Output): void;
  reject(error: Error): void;
  onProgress?(progress: Progress): void;
}

/** A worker holds on to its memory, which for the model is a lot on a phone. */
const IDLE_MS = 120_000;

/** Calls into a worker that starts with the first call, and ends when it fails or has been idle for a while. */
export function connectWorker<Input, Output, Progress = never>(
  start: () => Worker,
  timeout: { ms: number; message: string },
) {
  const pending = new Map<number, PendingCall<Output, Progress>>();
  let worker: Worker | null = null;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;
  let lastId = 0;

  function stop(reason: string): void {
    worker?.terminate();
    worker = null;
    for (const call of pending.values()) call.reject(new Error(reason));
  }

  function receive({ data: reply }: MessageEvent<Reply<Output, Progress>>): void {
    // A runtime that failed to load stays failed, so the next call gets a fresh worker.
    if ('error' in reply) stop(reply.error);
    else if ('progress' in reply) pending.get(reply.id)?.onProgress?.(reply.progress);
    else pending.get(reply.id)?.resolve(reply.output);
  }

  function runningWorker(): Worker {
    if (worker) return worker;
    worker = start();
    worker.onmessage = receive;
    worker.onerror = (event) => {
      event.preventDefault();
      stop(event.message || 'The worker could not be loaded');
    };
    return worker;
  }

  /** After a timeout the worker goes on: what it has downloaded by then serves the next call. */
  return async function call(input: Input, onProgress?: (progress: Progress) => void): Promise<Output> {
    const id = ++lastId;
    const timer = setTimeout(() => pending.get(id)?.reject(new Error(timeout.message)), timeout.ms);
    clearTimeout(idleTimer);
    try {
      return await new Promise<Output>((resolve, reject) => {
        pending.set(id, { resolve, reject, onProgress });
        runningWorker().postMessage({ id, input } satisfies Request<Input>);
      });
    } finally {
      clearTimeout(timer);
      pending.delete(id);
      if (pending.size === 0) idleTimer = setTimeout(() => stop('The worker was idle'), IDLE_MS);
    }
  };
}

/** The worker's side of `connectWorker`. Calls are answered one after the other. */
export function answerCalls<Input, Output, Progress = never>(
  answer: (input: Input, report: (progress: Progress) => void) => Output | Promise<Output>,
): void {
  const send = (reply: Reply<Output, Progress>) => self.postMessage(reply);
  const inTurn = createMutex();
  self.onmessage = ({ data: { id, input } }: MessageEvent<Request<Input>>) => {
    inTurn(() => answer(input, (progress) => send({ id, progress })))
      .then((output) => send({ id, output }))
      .catch((error) => send({ id, error: String(error) }));
  };
}
