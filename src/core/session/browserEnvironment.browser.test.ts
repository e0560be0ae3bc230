/*
 * Checks in a real page how requests get their address and token, and when unsent texts should
 * hold back closing. The tested module takes hold of `window.fetch` while it loads, so it is
 * imported inside the tests, after the fake one is in place.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { isRunning } from '../runningWork';

const platformFetch = window.fetch;

afterEach(() => {
  window.fetch = platformFetch;
  localStorage.clear();
});

it('lets every request of the page find the server with the token, and hears of a refusal', async () => {
  const sent: Request[] = [];
  window.fetch = async (target, init) => {
    sent.push(new Request(target, init));
    return new Response('{}', { status: 401 });
  };
  const { createBrowserEnvironment, installServerUrlFetchInterceptor } = await import('./browserEnvironment');
  installServerUrlFetchInterceptor();
  const installed = window.fetch;
  installServerUrlFetchInterceptor();
  // A second installation must not wrap the first, so the function stays the same.
  expect(window.fetch).toBe(installed);

  const { server } = createBrowserEnvironment();
  server.setAuthToken('secret');
  const signOut = vi.fn();
  server.onUnauthorized(signOut);
  await fetch('/api/rooms');
  expect(sent.map(({ url, headers }) => [url, headers.get('Authorization')])).toEqual([
    [`${location.origin}/api/rooms`, 'Bearer secret'],
  ]);
  expect(signOut).toHaveBeenCalledOnce();
});

it('asks before closing while a full storage leaves what was sent to this page alone', async () => {
  const { createBrowserEnvironment } = await import('./browserEnvironment');
  const { storage } = createBrowserEnvironment();
  storage.setItem('qel_unsent_anna', 'an earlier text');
  expect(isRunning('unsent')).toBe(false);
  // Only the browser's storage fails; the page's own copy still takes the new text, and the two
  // then differ.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  storage.setItem('qel_unsent_anna', 'a new text');
  full.mockRestore();
  expect(isRunning('unsent')).toBe(true);
  // Removing the name ends the difference, so nothing is left to ask about.
  storage.removeItem('qel_unsent_anna');
  expect(isRunning('unsent')).toBe(false);
});
