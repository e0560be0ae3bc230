/*
 * Gives the transfer tests a clock and an upload server that live in memory. Waits run as
 * microtasks and are recorded, while watches are held until endWatches. The server's fetch and
 * send both go through answer, which logs the request, uses up a matching prepared answer and
 * otherwise follows its own routes. All state belongs to one createTestServer call, so a test that
 * needs an empty log or store makes a new server.
 */
import { createCancelError } from '../../failure';
import type { Clock } from '../../platform';
import type { ServerAccess } from '../../server/serverAccess';
import { createListeners } from '../../tools/listeners';
import type { SendOnce } from '../send';

export const CANCELLED = { name: 'AbortError', message: 'Загрузка отменена' };

/** Waits pass at once and are written down; a watch over a connection ends only when the test says so. */
export function createTestClock(isWatch: (ms: number) => boolean = (ms) => ms === 45_000) {
  const waits: number[] = [];
  const watches = new Set<() => void>();
  const clock: Clock = {
    now: () => 0,
    after(ms, run) {
      if (isWatch(ms)) {
        watches.add(run);
        return () => watches.delete(run);
      }
      waits.push(ms);
      let isOff = false;
      // Never runs before the caller has its cancel function, and a cancel made before the
      // microtask still counts. The wait stays recorded either way.
      queueMicrotask(() => isOff || run());
      return () => {
        isOff = true;
      };
    },
  };
  const endWatches = () => {
    // Copied first, because a callback may remove watches from the set.
    for (const run of [...watches]) run();
  };
  return { clock, waits, watches, endWatches };
}

/** A text goes out as it is, anything else as JSON. */
export type Answer = [status: number, body?: object | string] | Error;

/**
 * An absent body becomes "{}", while an empty string stays empty; the tests rely on the
 * difference.
 */
const write = (body: object | string = {}) => (typeof body === 'string' ? body : JSON.stringify(body));

/** A server that keeps containers as the real one does. Prepared answers come first, by the start of the request. */
export function createTestServer() {
  const prepared: [start: string, answer: Answer][] = [];
  const log: string[] = [];
  const refusedTokens: string[] = [];
  const files = new Map<string, Uint8Array<ArrayBuffer>>();
  let plan: Record<string, unknown> = {};
  const received: Blob[] = [];
  let isDropped = false;

  const store = async (name: string, container: Blob): Promise<Answer> => {
    files.set(`/uploads/${name}`, new Uint8Array(await container.arrayBuffer()));
    return [200, { fileUrl: `/uploads/${name}`, fileName: name, fileSize: container.size }];
  };

  async function answer(method: string, path: string, body?: unknown): Promise<Answer> {
    const request = `${method} ${path}`;
    log.push(request);
    // The first match is taken, so answers with the same start are used in the order they were
    // prepared.
    const index = prepared.findIndex(([start]) => request.startsWith(start));
    const [found] = index < 0 ? [] : prepared.splice(index, 1);
    if (found) return found[1];

    if (request.startsWith('POST /api/upload?userId=')) return store('small', (body as FormData).get('file') as Blob);
    if (request === 'POST /api/upload/init') {
      // A second init replaces the plan but keeps the chunks received, so chunk 0 may then get a
      // 409 that names a later index.
      plan = JSON.parse(body as string);
      // The slash in the id makes the routes below match only when the client encodes it as
      // up%2F1.
      return [200, { uploadId: 'up/1' }];
    }
    if (request.startsWith('PUT /api/upload/chunk/up%2F1/')) {
      const chunk = Number(path.split('/').at(-1));
      // Chunks must come in order: chunk 1 sent first gets a 409 that expects 0.
      if (chunk !== received.length) return [409, { expectedChunkIndex: received.length }];
      received.push(body as Blob);
      return [200];
    }
    if (request === 'POST /api/upload/complete/up%2F1') return store('large', new Blob(received));
    if (request === 'DELETE /api/upload/up%2F1') {
      isDropped = true;
      return [200];
    }
    return [404];
  }

  const server: Partial<ServerAccess> = {
    getAuthToken: () => 'token',
    signsOfLife: createListeners(),
    resolveUrl: (path) => `http://server${path}`,
    reportUnauthorized: (token) => refusedTokens.push(token),
    fetch: async (target, init) => {
      const path = String(target);
      const file = files.get(path);
      const outcome = await answer(init?.method ?? 'GET', path, init?.body);
      if (outcome instanceof Error) throw outcome;
      const [status, body] = outcome;
      // A 404 without a body means that no route matched, so a stored file is served. A prepared
      // [404, {}] has a body and stays a 404.
      if (status === 404 && file && !body) return new Response(file);
      return new Response(write(body), { status });
    },
  };

  const send: SendOnce = async ({ method, url, headers, body, signal, onUploadProgress }) => {
    if (headers.Authorization !== 'Bearer token') return { status: 401, responseText: '' };
    if (signal?.aborted) throw createCancelError();
    onUploadProgress?.(0.5);
    const outcome = await answer(method, url.replace('http://server', ''), body);
    if (outcome instanceof Error) throw outcome;
    // Reached for a refusal too, but not for a prepared Error, which leaves the share at 0.5.
    onUploadProgress?.(1);
    return { status: outcome[0], responseText: write(outcome[1]) };
  };

  return {
    server: server as ServerAccess,
    send,
    log,
    files,
    refusedTokens,
    prepare: (start: string, ...answers: Answer[]) => {
      for (const next of answers) prepared.push([start, next]);
    },
    // A getter, because plan is reassigned later and a plain property would keep the first object.
    get plan() {
      return plan;
    },
    get isDropped() {
      return isDropped;
    },
  };
}
