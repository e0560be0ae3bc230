/*
 * Checks over real HTTP that the release record and the update files agree. Each test gets a page
 * folder with its own copy of the built record, and a fresh server. Files go into the updates
 * folder and fields of the record change while that server runs, so the requests that follow show
 * what it reads anew.
 */
import { createHash, randomBytes } from 'node:crypto';
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import built from '../../public/version.json';
import { startTestServer, type TestServer } from '../testing/testServer';

let page: string;
let server: TestServer;

beforeEach(async () => {
  page = mkdtempSync(join(tmpdir(), 'qel-page-'));
  writeFileSync(join(page, 'index.html'), '<!doctype html>');
  // A copy, so that a test can overwrite the record without touching the build's own.
  copyFileSync('public/version.json', join(page, 'version.json'));
  server = await startTestServer({ page });
});
afterEach(async () => {
  await server.close();
  rmSync(page, { recursive: true });
});

/**
 * `server` is looked up at each call, so these helpers reach the server of the current test
 * although they are defined once.
 */
const get = (path: string, init?: RequestInit) => fetch(server.url + path, init);
const readRecord = async () => (await get('/api/version')).json();
const sha256 = (content: string) => createHash('sha256').update(content).digest('hex');
/**
 * Without its leading slash the address is the file's name in the folder of updates.
 */
const SETUP = built.setupUrl.slice(1);

it('tells anybody the release of the client that it serves, also after a new build', async () => {
  const response = await get('/api/version');
  expect(response.headers.get('cache-control')).toBe('no-store');
  expect(await response.json()).toEqual({ ...built, otaAvailable: false });

  // No restart in between: the record is read for each request. A versionCode that isn't a number
  // is dropped, and the rest stays.
  writeFileSync(join(page, 'version.json'), JSON.stringify({ version: '3.0', versionCode: 'many' }));
  expect(await readRecord()).toEqual({ version: '3.0', otaAvailable: false });
});

it('describes the files that exist, and notices when one is replaced', async () => {
  const signature = randomBytes(64);
  // 64 bytes make 88 base64 characters: a line of 76, a break, then 12 and a final break. The
  // record has to give them back without the breaks.
  server.putUpdateFile(SETUP, 'installer', `${signature.toString('base64').replace(/.{76}/, '$&\n')}\n`);
  server.putUpdateFile('ota-bundle.zip', 'bundle');
  expect(await readRecord()).toEqual({
    ...built,
    setupSize: 9,
    setupSha256: sha256('installer'),
    setupSignature: signature.toString('base64'),
    otaAvailable: true,
    otaSize: 6,
    otaSha256: sha256('bundle'),
  });

  // Six bytes again, so the size can't give the change away; the cached digest has to be dropped
  // because of the file's times.
  server.putUpdateFile('ota-bundle.zip', 'BUNDLE');
  server.putUpdateFile('ota-bundle.zip.sig', signature);
  expect(await readRecord()).toMatchObject({ otaSha256: sha256('BUNDLE'), otaSignature: signature.toString('base64') });
});

it('serves a file whole, in ranges and by HEAD, uncompressed and to other origins', async () => {
  server.putUpdateFile(SETUP, '0123456789');
  const head = await get(built.setupUrl, { method: 'HEAD', headers: { 'accept-encoding': 'gzip, br' } });
  expect(Object.fromEntries(head.headers)).toMatchObject({
    'content-length': '10',
    'accept-ranges': 'bytes',
    'content-type': 'application/octet-stream',
    'access-control-allow-origin': '*',
    etag: expect.any(String),
  });

  // Both ends count, so 2-4 is three bytes. The last position of ten bytes is 9, which leaves
  // nothing to send from 10 on.
  const range = await get(built.setupUrl, { headers: { range: 'bytes=2-4' } });
  expect([range.status, range.headers.get('content-range'), await range.text()]).toEqual([206, 'bytes 2-4/10', '234']);
  expect(range.headers.get('etag')).toBe(head.headers.get('etag'));
  expect((await get(built.setupUrl, { headers: { range: 'bytes=10-' } })).status).toBe(416);
  // The default address too: a client may not have read the record yet.
  for (const path of [`${built.setupUrl}?v=2`, '/QEL_Setup.exe'])
    expect(await (await get(path)).text()).toBe('0123456789');
});

it('follows the record to other addresses, and answers 404 there instead of the start page', async () => {
  // An address on another host still names a local file by its last part, here a.apk. One that
  // can't be parsed must not break the requests for the others.
  server.raiseRelease({ setupUrl: '/get/QEL Установка', apkUrl: 'https://mirror.example/a.apk', exeUrl: 'http://[' });
  expect((await get('/get/QEL Установка')).status).toBe(404);
  expect((await get('/get/QEL Установка', { method: 'HEAD' })).status).toBe(404);
  expect((await get('/get/other')).status).toBe(200);

  server.putUpdateFile('QEL Установка', 'installer');
  server.putUpdateFile('a.apk', 'package');
  expect(await (await get('/get/QEL Установка')).text()).toBe('installer');
  expect(await readRecord()).toMatchObject({ setupSize: 9, apkSha256: sha256('package') });
});

it('gives out nothing else from the folder, and nothing from beside it', async () => {
  server.putUpdateFile('notes.zip', 'private');
  // Decoded, the address is /../qel.db, of which the last part, qel.db, is looked up inside the
  // folder of updates and not above it.
  server.raiseRelease({ exeUrl: '/..%2Fqel.db' });
  for (const path of ['/notes.zip', '/..%2Fqel.db', '/QEL.exe']) expect((await get(path)).status).toBe(404);
});
