/*
 * Checks which links are rewritten to the server's proxy path, and how the answer to a probe of
 * that path becomes a message for the listener.
 */
import { expect, it } from 'vitest';
import { createFakeAccess, HOME, TOKEN } from '../links/testing/fakeAccess';
import { buildProxyPath, probeProxyErrorMessage, throughProxy } from './proxy';
import { sampleTrack } from './testing/sampleState';

/**
 * It answers nothing, and throughProxy needs no answer: it decides from the track, the server's
 * address and the token.
 */
const offline = createFakeAccess(() => Promise.reject(new TypeError()));

it('sends an outside link through the server, once', () => {
  const proxied = throughProxy(sampleTrack('a', { src: 'https://a.example/x?a=1&b=2' }), offline);
  expect(proxied?.src).toBe('/api/media/proxy?url=https%3A%2F%2Fa.example%2Fx%3Fa%3D1%26b%3D2');
  // `originalSrc` still holds the outside link after the first pass, so only the `usingProxy` flag
  // stops a second one.
  expect(proxied && throughProxy(proxied, offline)).toBeNull();
});

it.each([
  `${HOME}/api/watch-party/rooms/1/film.mp4?token=older`,
  `http://192.168.1.2:3000/api/watch-party/rooms/1/film.mp4?token=${TOKEN}`,
  'https://other.example/api/media/proxy?url=x',
  '/film.mp4',
  'blob:https://a.example/1',
  'https://www.youtube.com/@channel',
])('never proxies %s', (src) => {
  expect(throughProxy(sampleTrack('a', { src }), offline)).toBeNull();
});

// The fixed texts for 401 and 502 win over the body, so "Иное" never shows. 429 has no fixed text
// and takes the body's reason; the HTML of 500 yields none, which leaves the general wording.
it.each([
  [206, '', null],
  [401, '', 'Требуется авторизация для загрузки медиа по ссылке (401)'],
  [502, '{"error":"Иное"}', 'Внешний медиа-источник недоступен или отклонил соединение (502)'],
  [429, '{"error":"Слишком часто"}', 'Слишком часто (429)'],
  [500, '<html>', 'Не удалось воспроизвести медиафайл через прокси (код 500)'],
])('words the answer %d, and signs nobody out', async (status, body, text) => {
  const access = createFakeAccess(() => new Response(body, { status }));
  expect(await probeProxyErrorMessage(buildProxyPath('https://a.example/x'), access)).toBe(text);
  expect(access.seen.signedOut).toBe(false);
});
