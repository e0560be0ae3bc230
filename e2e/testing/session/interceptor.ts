import type { Transport } from './device';
import { type Person, register } from './person';

export interface Request {
  method: string;
  path: string;
  /** Empty unless it was JSON. */
  body: Record<string, unknown>;
}

/** "no connection": the server never hears of it. "no answer": it does its part, but nobody is told. */
type Intervention = 'no connection' | 'no answer' | Response | undefined;

export interface Interceptor extends Transport {
  /**
   * Sees each request before the server does. Others may do something first, the request or its answer may be lost, or
   * the test answers in the server's place.
   */
  intercept(request: Request): Intervention | Promise<Intervention>;
  /** The bodies of the requests whose path ends like this. */
  sentTo(ending: string): Request['body'][];
}

/** Stands between one device and its line. */
export function createInterceptor(): Interceptor {
  const requests: Request[] = [];
  const interceptor: Interceptor = {
    intercept: () => undefined,
    sentTo: (ending) => requests.flatMap(({ path, body }) => (path.endsWith(ending) ? [body] : [])),
    async fetch(target, init = {}) {
      const body = typeof init.body === 'string' ? JSON.parse(init.body) : {};
      const request = { method: init.method ?? 'GET', path: new URL(String(target)).pathname, body };
      requests.push(request);
      const intervention = await interceptor.intercept(request);
      if (intervention instanceof Response) return intervention;
      if (intervention === 'no connection') throw new TypeError('fetch failed');
      const response = await fetch(target, init);
      if (intervention === 'no answer') throw new TypeError('fetch failed');
      return response;
    },
  };
  return interceptor;
}

export type InterceptedPerson = Person & { transport: Interceptor };

export async function registerIntercepted(server: { url: string }, username: string): Promise<InterceptedPerson> {
  const transport = createInterceptor();
  return Object.assign(await register(server, username, { transport }), { transport });
}
