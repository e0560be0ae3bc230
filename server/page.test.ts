/*
 * Checks over real HTTP how the server delivers the built client and how it answers addresses it
 * does not know. The setup writes a small current build and an earlier one into a temporary folder
 * and starts one server on both. The tests share that server and folder, and ask through the same
 * small helper.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { brotliCompressSync, gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestServer, type TestServer } from './testing/testServer';

let server: TestServer;
const page = mkdtempSync(join(tmpdir(), 'qel-page-'));
/**
 * Lies inside the current page's folder, so removing that one folder at the end clears both.
 */
const earlierPage = join(page, 'earlier');
/**
 * Written to disk plain, as Brotli and as gzip, so the same text must come back whichever copy is
 * sent.
 */
const script = 'export const text = "text";'.repeat(100);

beforeAll(async () => {
  mkdirSync(join(page, 'assets'));
  mkdirSync(join(earlierPage, 'assets'), { recursive: true });
  // Unlike the current start page, so that a test can tell which of the two was served.
  writeFileSync(join(earlierPage, 'index.html'), 'the page before the update');
  writeFileSync(join(earlierPage, 'assets', 'settings-0z9y.js'), 'settings');
  writeFileSync(join(page, 'index.html'), '<!doctype html><title>QEL</title>');
  writeFileSync(join(page, 'assets', 'main-1a2b.js'), script);
  writeFileSync(join(page, 'assets', 'main-1a2b.js.br'), brotliCompressSync(script));
  writeFileSync(join(page, 'assets', 'main-1a2b.js.gz'), gzipSync(script));
  writeFileSync(join(page, 'icon.png'), 'picture');
  server = await startTestServer({ page, earlierPage });
});
afterAll(async () => {
  // Closed first, so that the folder is not removed under a running server.
  await server.close();
  rmSync(page, { recursive: true });
});

const get = (path: string, options: RequestInit = {}) => fetch(server.url + path, options);

it('serves the client under a strict policy, its start page always fresh', async () => {
  const start = await get('/');
  const policy = start.headers.get('content-security-policy') ?? '';
  expect(policy).toContain(
    "script-src 'self' 'wasm-unsafe-eval' https://www.youtube.com/iframe_api https://www.youtube.com/s/player/;",
  );
  expect(policy).toContain("frame-ancestors 'self';");
  expect(policy).toMatch(/frame-src [^;]*https:\/\/geo\.dailymotion\.com/);
  // The search stays within one directive, as [^;]* stops at its end. The quote before unsafe-eval
  // matters: without it the permitted 'wasm-unsafe-eval' would match too.
  expect(policy).not.toMatch(/(script-src|default-src)[^;]*(unsafe-inline|'unsafe-eval')/);
  expect(start.headers.get('cache-control')).toBe('no-cache');
  // As browsers ask again; `fetch` by itself would demand a new copy.
  const headers = { 'if-none-match': start.headers.get('etag') ?? '', 'cache-control': 'max-age=0' };
  // Another path with the tag of the start page: a 304 shows that client routes are answered with
  // that same page.
  const again = await get('/chat', { headers, cache: 'no-store' });
  expect(again.status).toBe(304);
});

it('lets the shells frame the bridge page, and no web site', async () => {
  writeFileSync(join(page, 'yt-embed.html'), '<!doctype html>');
  const policy = (await get('/yt-embed.html')).headers.get('content-security-policy');
  // The closing semicolon belongs to the check: it proves that the list ends here and no further
  // origin follows.
  expect(policy).toContain("frame-ancestors 'self' https://localhost http://localhost capacitor://localhost file:;");
});

it.each(['br', 'gzip', 'identity'])('sends built files as %s, to be kept', async (encoding) => {
  const response = await get('/assets/main-1a2b.js', { headers: { 'accept-encoding': encoding } });
  // A plain answer carries no such header, which stands for identity here.
  expect(response.headers.get('content-encoding') ?? 'identity').toBe(encoding);
  expect(response.headers.get('cache-control')).toContain('immutable');
  expect(response.headers.get('content-type')).toContain('/javascript; charset=utf-8');
  // fetch has already unpacked the body, so the comparison holds for all three encodings.
  expect(await response.text()).toBe(script);
});

it('still has the code of the build before, for pages that were open during the update', async () => {
  // This file exists in the earlier build alone, while the start page below must come from the
  // current one.
  expect(await (await get('/assets/settings-0z9y.js')).text()).toBe('settings');
  expect(await (await get('/')).text()).toContain('<title>QEL</title>');
});

it('sends a file as it is when the build left no compressed copy of it', async () => {
  const response = await get('/icon.png', { headers: { 'accept-encoding': 'gzip, deflate, br, zstd' } });
  expect(response.headers.get('content-encoding')).toBeNull();
  expect(await response.text()).toBe('picture');
});

// Some of these fail in the file system rather than by simple absence: index.html is no folder,
// and a name of over 300 characters is longer than common file systems allow. They must still end
// as a plain 404.
it.each([
  '/api/unknown',
  '/api',
  '/uploads/unknown',
  '/uploads',
  '/assets/old-9z.js',
  '/QEL.apk',
  '/index.html/a.js',
  `/${'a'.repeat(300)}.js`,
  '/..%2f..%2fetc%2fpasswd.txt',
])('knows nothing of %s', async (path) => {
  const response = await get(path);
  expect(response.status).toBe(404);
  // One small Russian letter is enough, so the wording of the error may change without breaking
  // this.
  expect(await response.json()).toEqual({ error: expect.stringMatching(/[а-я]/) });
});

// The separators are encoded because fetch would resolve a plain "/../" before sending. %5c is the
// backslash, which separates folders on Windows.
it.each(['%2f', '%5c'])('never leaves its folder by "..%s"', async (slash) => {
  // Out and in again: the file is there, but only by way of the parent folder.
  expect((await get(['/..', basename(page), 'index.html'].join(slash))).status).toBe(404);
});

it('refuses an address that cannot be decoded like any other bad request', async () => {
  // The byte ff never occurs in UTF-8, so decoding this address fails.
  const response = await get('/api/users/%ff');
  expect([response.status, await response.json()]).toEqual([400, { error: 'Неверный запрос' }]);
  // Errors need the header as well, or a browser would hide the answer from a client of another
  // origin.
  expect(response.headers.get('access-control-allow-origin')).toBe('*');
});

it('lets clients of other origins ask, without cookies', async () => {
  const preflight = await get('/api/upload/chunk/x/0', {
    method: 'OPTIONS',
    headers: { origin: 'https://other.example' },
  });
  expect(preflight.status).toBe(204);
  // Browsers reject the origin * for requests with credentials, which keeps cookies out.
  // Authorization has to be listed by name, as a wildcard would not cover it.
  expect(Object.fromEntries(preflight.headers)).toMatchObject({
    'access-control-allow-origin': '*',
    'access-control-allow-headers': 'Authorization, Content-Type, Range',
    'access-control-allow-methods': 'GET, HEAD, POST, PUT, PATCH, DELETE',
  });
  const refused = await get('/api/rooms');
  expect([refused.status, refused.headers.get('access-control-allow-origin')]).toEqual([401, '*']);
});
