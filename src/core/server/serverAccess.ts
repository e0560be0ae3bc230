import { createAbortError, Failure, Unreachable } from '../failure';
import type { TextStorage } from '../platform';
import { createListeners, type Listeners } from '../tools/listeners';
import { plainText, storedValue } from '../tools/storedValue';
import { fetchAnswer, isWebPage, requireOk } from './fetchAnswer';

/**
 * `download`: a piece of a file has come. `upload`: what this device was sending when the event channel broke still reaches
 * the server.
 */
export type SignOfLife = 'download' | 'upload';

/** The one server of a session: its address, the token, and requests that carry both. */
export interface ServerAccess {
  getServerUrl(): string;
  /** Stores a complete address, or removes the stored one for "". Screens use `session.changeServer`. */
  setServerUrl(address: string): void;
  /** The complete address for what a person typed, the default one for "". Throws unless a server answers there. */
  checkServerUrl(text: string): Promise<string>;
  /** The absolute address of a server path. */
  resolveUrl(path: string): string;
  getAuthToken(): string;
  setAuthToken(token: string | null): void;
  /** The server path that a request goes to, or "" when it goes elsewhere. */
  normalizeUrlInput(target: unknown): { path: string; isRelativeApi: boolean };
  /** Sends "/api/" and "/uploads/" paths to the server, with the token; everything else as it is. */
  fetch: typeof fetch;
  /** On a slow line nothing else may tell for a while that it is alive. */
  signsOfLife: Listeners<SignOfLife>;
  /** Whatever comes after the session has ended counts as cancelled: the next person must not see it. */
  withinSession<Result>(request: () => Promise<Result>): Promise<Result>;
  /** A JSON request `withinSession`: throws a `ServerRefusal` with the server's own text, or `Unreachable`. */
  apiFetch<Reply = Record<string, unknown>>(
    path: string,
    body?: object,
    method?: string,
    signal?: AbortSignal,
  ): Promise<Reply>;
  /** The stored token was refused. */
  onUnauthorized(listener: () => void): () => void;
  /** For requests that bring the token themselves. */
  reportUnauthorized(refusedToken: string): void;
}

export interface ServerAccessOptions {
  storage: TextStorage;
  fetch: typeof fetch;
  /** The server until somebody names another: see `findHomeServer`. */
  homeUrl: string;
  /** Where "qel:unauthorized" is raised. */
  events?: EventTarget;
}

const SERVER_URL_KEY = 'qel_server_url';
const AUTH_TOKEN_KEY = 'qel_auth_token';
const pathsWithoutToken = ['/api/auth/login', '/api/auth/register', '/api/health', '/api/version'];

export function createServerAccess(options: ServerAccessOptions): ServerAccess {
  const { storage, fetch: platformFetch, events = new EventTarget() } = options;
  const homeUrl = trimAddress(options.homeUrl);
  /** The token whose session the server has ended. */
  let expiredToken = '';

  const storedToken = storedValue({ storage, key: AUTH_TOKEN_KEY, form: plainText, otherwise: '' });
  const storedAddress = storedValue({ storage, key: SERVER_URL_KEY, form: plainText, otherwise: '' });

  const signsOfLife = createListeners<SignOfLife>();

  const getAuthToken = () => storedToken.load().trim();

  function getServerUrl(): string {
    const stored = trimAddress(storedAddress.load());
    // Anything else would become a path of the page's own host.
    return /^https?:\/\//i.test(stored) ? stored : homeUrl;
  }

  function setServerUrl(address: string): void {
    const stored = trimAddress(address);
    if (stored) storage.setItem(SERVER_URL_KEY, stored);
    else storage.removeItem(SERVER_URL_KEY);
  }

  async function checkServerUrl(text: string): Promise<string> {
    const typed = trimAddress(text);
    if (typed && typed === getServerUrl()) return typed;
    // A shell that was built without a server has no default to return to.
    const address = text.trim() || !homeUrl ? completeServerAddress(text) : homeUrl;
    if (address !== getServerUrl()) await checkServer(address, platformFetch);
    return address;
  }

  function setAuthToken(token: string | null): void {
    const text = token?.trim();
    if (text) storedToken.save(text);
    else storedToken.remove();
  }

  function resolveUrl(path: string): string {
    if (!path || /^(https?:\/\/|blob:|data:)/.test(path)) return path;
    const address = getServerUrl();
    return address ? `${address}${path.startsWith('/') ? '' : '/'}${path}` : path;
  }

  function normalizeUrlInput(target: unknown): { path: string; isRelativeApi: boolean } {
    const address = addressOf(target);
    if (isServerPath(address)) return { path: address, isRelativeApi: true };
    const base = getServerUrl();
    const path = base && address.startsWith(base) ? address.slice(base.length) : '';
    return { path: isServerPath(path) ? path : '', isRelativeApi: false };
  }

  const authorisingFetch: typeof fetch = async (target, init) => {
    const { path, isRelativeApi } = normalizeUrlInput(target);
    if (!path) return platformFetch(target, init);

    const address = isRelativeApi ? getServerUrl() + path : target;
    const token = pathsWithoutToken.includes(path.split('?', 1)[0] ?? '') ? '' : getAuthToken();
    if (!token) return platformFetch(address, init);

    const headers = new Headers(target instanceof Request ? target.headers : undefined);
    new Headers(init?.headers).forEach((value, name) => {
      headers.set(name, value);
    });
    const bringsOwnToken = headers.has('Authorization');
    if (!bringsOwnToken) headers.set('Authorization', `Bearer ${token}`);

    const response = await platformFetch(address, { ...init, headers });
    if (response.status === 401 && !bringsOwnToken && !isWebPage(await response.clone().text())) {
      reportUnauthorized(token);
    }
    return response;
  };

  async function withinSession<Result>(request: () => Promise<Result>): Promise<Result> {
    const token = getAuthToken();
    const hasEnded = () => token !== '' && token !== getAuthToken();
    const result = await request().catch((error) => {
      // The refusal that has just signed the person out tells them why.
      const explainsSignOut = !getAuthToken() && token === expiredToken;
      throw hasEnded() && !explainsSignOut ? createAbortError() : error;
    });
    if (hasEnded()) throw createAbortError();
    return result;
  }

  function reportUnauthorized(refusedToken: string): void {
    events.dispatchEvent(new CustomEvent('qel:unauthorized', { detail: refusedToken }));
  }

  function onUnauthorized(listener: () => void): () => void {
    const onRefusal = (event: Event) => {
      const token = getAuthToken();
      // A late answer to a request of the last session says nothing about this one. The event need not name a token.
      const refused = (event as CustomEvent<unknown>).detail ?? token;
      if (!token || refused !== token) return;
      expiredToken = token;
      listener();
    };
    events.addEventListener('qel:unauthorized', onRefusal);
    return () => events.removeEventListener('qel:unauthorized', onRefusal);
  }

  return {
    getServerUrl,
    setServerUrl,
    checkServerUrl,
    resolveUrl,
    getAuthToken,
    setAuthToken,
    normalizeUrlInput,
    fetch: authorisingFetch,
    signsOfLife,
    withinSession,
    apiFetch: <Reply>(path: string, body?: object, method?: string, signal?: AbortSignal) =>
      withinSession(async () => {
        const answer = await fetchAnswer(authorisingFetch, resolveUrl(path), { method, body, signal });
        return (requireOk(answer) ?? {}) as Reply;
      }),
    onUnauthorized,
    reportUnauthorized,
  };
}

/** The server of a page that came from it; pages that a shell or a disk brought start with the build's default. */
export function findHomeServer(
  page: { isInShell: boolean; protocol: string; origin: string },
  defaultUrl: string,
): string {
  const cameFromServer = !page.isInShell && /^https?:$/.test(page.protocol);
  return (cameFromServer && page.origin) || defaultUrl;
}

/** Turns what a person types into an address, so that half of one never becomes a path of the page's own host. */
export function completeServerAddress(text: string): string {
  const typed = text.trim();
  const isLocal = /^(localhost|127\.0\.0\.1|\[::1\])(?=[:/]|$)/i.test(typed);
  const hasScheme = /^[a-z][a-z\d+.-]*:\/\//i.test(typed);
  try {
    const url = new URL(hasScheme ? typed : `${isLocal ? 'http' : 'https'}://${typed}`);
    const isComplete = hasScheme || isLocal || /[^.]\.[^.]|^\[/.test(url.hostname);
    if (isComplete && /^https?:$/.test(url.protocol) && !url.username && !url.password) return url.origin;
  } catch {
    // No address at all.
  }
  throw new Failure('Нужен полный адрес сервера, например https://qel.example');
}

/** Throws unless a server answers there. It is asked without the token, which belongs to another one. */
async function checkServer(address: string, platformFetch: typeof fetch): Promise<void> {
  const health = fetchAnswer(platformFetch, `${address}/api/health`, { credentials: 'omit' });
  const answer = await health.catch(() => null);
  // What it says is up to each server.
  if (answer?.ok) return;
  const text = `По адресу ${address} не отвечает сервер QEL. Проверьте адрес и подключение к интернету.`;
  throw answer ? new Failure(text) : new Unreachable(text);
}

function addressOf(target: unknown): string {
  if (typeof target === 'string') return target;
  if (target instanceof URL) return target.href;
  return target instanceof Request ? target.url : '';
}

function isServerPath(path: string): boolean {
  return path.startsWith('/api/') || path.startsWith('/uploads/');
}

function trimAddress(address: string): string {
  return address.trim().replace(/\/+$/, '');
}
