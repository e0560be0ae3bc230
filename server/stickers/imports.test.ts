/*
 * Drives sticker imports end to end: a test server talks to a fake bot service, and both start
 * afresh for every test. A test fills `api.sets.cats`, starts an import as anna, polls the job
 * until it reaches the wanted state, and then compares the packs she can list. The second device
 * has developer rights and changes the bot settings.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { StickerImportJob, StickerPack } from '../../protocol/stickers';
import { BOT_TOKEN, type FakeBotApi, type FakeSticker, startFakeBotApi } from '../testing/fakeBotApi';
import { STICKER_FILES } from '../testing/stickerFiles';
import { type Device, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

const { webp, webm, tgs } = STICKER_FILES;
const NEVER = new Promise(() => {});
const PATIENCE = { timeout: 20_000 };

let api: FakeBotApi;
let server: TestServer;
let anna: Device;
let developer: Device;
/**
 * The server's clock. It stands still unless a test adds to it, and it isn't set back between
 * tests.
 */
let time = Date.now();

beforeEach(async () => {
  api = await startFakeBotApi();
  server = await startTestServer({ botApiUrl: api.url, devCode: 'code', now: () => time });
  [anna, developer] = await Promise.all([register(server, 'anna'), register(server, 'dev')]);
  await developer.post('/api/dev/activate', { code: 'code' });
});
// The server closes before the fake service, so its close hook can cancel a running import while
// the service is still there.
afterEach(async () => {
  for (const device of [anna, developer]) device.leave();
  await server.close();
  await api.close();
});

/**
 * The default link resolves to `cats`: the query is cut off and the empty segment after the last
 * slash is skipped. `more` is spread last, so a test can replace either field.
 */
const start = (more: object = {}) =>
  anna.call('POST', '/api/stickers/import/telegram', {
    packInput: 'https://t.me/addstickers/cats/?from=chat',
    botToken: BOT_TOKEN,
    ...more,
  });
const jobPath = (id: string) => `/api/stickers/import/jobs/${id}`;
const packs = async (): Promise<StickerPack[]> => (await anna.get('/api/stickers/packs')).packs;
const configure = (more: object) => developer.call('POST', '/api/dev/telegram/config', { enabled: true, ...more });

/**
 * `waitUntil` repeats the callback until it returns something truthy, which is why the job itself
 * is returned instead of `true`. An error thrown inside ends the wait at once.
 */
function jobWhen(id: string, isReached: (job: StickerImportJob) => boolean): Promise<StickerImportJob> {
  return vi.waitUntil(async () => {
    const { job } = await anna.get(jobPath(id));
    return isReached(job) && job;
  }, PATIENCE);
}

async function importAll(stickers: FakeSticker[], title = 'Коты'): Promise<StickerImportJob> {
  api.sets.cats = { title, stickers };
  return jobWhen((await start()).body.job.id, ({ status }) => status !== 'running');
}

describe('an import', () => {
  it('takes a mixed pack, waits when throttled, skips what is unusable, and stores no token', async () => {
    // Three arrive: the first, the one throttled once with 429 and then fetched, and the last.
    // Four are skipped: one without bytes, one that is HTML, one above 10 MiB, and one whose
    // download fails with 500.
    const job = await importAll([
      { bytes: webp, emoji: '🐈' },
      {},
      { bytes: webm, refusals: [429] },
      { bytes: Buffer.from('<html>') },
      { bytes: Buffer.concat([webp, Buffer.alloc(10 << 20)]) },
      { bytes: webp, refusals: [500] },
      { bytes: tgs },
    ]);
    expect(job).toMatchObject({ status: 'done', current: 7, total: 7, imported: 3, skipped: 4, title: 'Коты' });
    const stickers = [
      { mimeType: 'image/webp', emoji: '🐈' },
      { mimeType: 'video/webm' },
      { mimeType: 'application/x-tgsticker' },
    ];
    expect(await packs()).toMatchObject([{ id: job.packIds[0], name: 'Коты', isPublic: false, stickers }]);
    expect(server.findTraces(BOT_TOKEN)).toEqual([]);

    // Another person's job answers 404, just like an unknown id, because jobs are looked up among
    // the caller's own.
    expect((await developer.call('GET', jobPath(job.id))).status).toBe(404);
    // Exactly the time an ended job is kept. The server compares with a strict less-than, so
    // 600,000 ms is already too old.
    time += 10 * 60_000;
    expect((await anna.call('GET', jobPath(job.id))).status).toBe(404);
  });

  it('splits a large pack, and shortens the names between characters', async () => {
    const job = await importAll(Array(121).fill({ bytes: webp }), `я${'🐈'.repeat(40)}`);
    // Names are limited to 64 UTF-16 units and a cat takes two. `я` and 31 cats make 63, and one
    // more would make 65. The suffix ` (2)` takes four, so 29 cats fit beside it, again 63. Packs
    // are listed newest first, hence the `reverse`.
    expect((await packs()).reverse().map(({ id, name, stickers }) => [id, name, stickers.length])).toEqual([
      [job.packIds[0], `я${'🐈'.repeat(31)}`, 120],
      [job.packIds[1], `я${'🐈'.repeat(29)} (2)`, 1],
    ]);
  });

  const failing = (status: number) => ({ bytes: webp, refusals: [status] });
  // One failed download is only a skip, as the first test shows, but three 502 answers in a row
  // end the job, and a single 401 does so at once. `imported` doubles as the expected number of
  // packs: none without a usable sticker, otherwise one.
  it.each([
    ['nothing is usable', [{}, {}], 0, 'ни одного'],
    ['the service is gone', [{ bytes: webp }, failing(502), failing(502), failing(502)], 1, 'не отвечает'],
    ['the token is revoked', [{ bytes: webp }, failing(401)], 1, 'токен'],
  ])('ends as an error when %s, and leaves no empty pack', async (_, stickers, imported, text) => {
    expect(await importAll(stickers)).toMatchObject({
      status: 'error',
      imported,
      error: expect.stringContaining(text),
    });
    expect(await packs()).toHaveLength(imported);
  });

  it('runs once at a time, and keeps what arrived before a cancel', async () => {
    // The second download never finishes, so the job stays running with one sticker imported for
    // as long as the test needs.
    api.sets.cats = { title: 'Коты', stickers: [{ bytes: webp }, { bytes: webp, heldUntil: NEVER }] };
    // Both requests overlap, and either may win, so the statuses are sorted before they are
    // compared.
    const answers = await Promise.all([start(), start()]);
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
    const { id } = answers.find(({ status }) => status === 200)?.body.job ?? {};
    await jobWhen(id, ({ imported }) => imported === 1);
    expect((await start()).status).toBe(409);

    expect((await anna.call('DELETE', jobPath(id))).body.job).toMatchObject({ status: 'cancelled', imported: 1 });
    expect((await packs())[0]?.stickers).toHaveLength(1);
    // This one is still running when the server closes.
    expect((await start()).status).toBe(200);
  });

  // `dogs` is a well-formed name, so only the service can refuse it. `cats&x=1` fails earlier,
  // since just `?` and `#` end the path. The empty token gives 503 because none is stored at this
  // point.
  it.each([
    [{ packInput: 'dogs' }, 400, 'нет в Telegram'],
    [{ packInput: 'cats&x=1' }, 400, 'ссылку'],
    [{ botToken: '1:wrong' }, 400, 'не принял токен'],
    [{ botToken: '1:a/../b' }, 400, 'не похоже'],
    [{ botToken: '' }, 503, 'не задан'],
  ])('is refused for %o', async (request, status, text) => {
    expect(await start(request)).toEqual({ status, body: { error: expect.stringContaining(text) } });
  });

  it('names the token in no answer or log when the service is unreachable', async () => {
    const log = vi.spyOn(console, 'error');
    // Nothing is expected to listen on this port, so the connection itself fails.
    await configure({ apiBaseUrl: 'http://127.0.0.1:1' });
    expect(await start()).toEqual({ status: 502, body: { error: 'Telegram не отвечает. Попробуйте позже.' } });
    expect(log).not.toHaveBeenCalled();
    log.mockRestore();
  });
});

describe('the settings', () => {
  const isConfigured = async () => (await anna.get('/api/stickers/telegram/status')).configured;

  it('keep a token until it is cleared, and show only its end', async () => {
    api.sets.cats = { title: 'Коты', stickers: [{ bytes: webp }] };
    await configure({ botToken: BOT_TOKEN });
    expect((await configure({ enabled: false })).body).toEqual({
      enabled: false,
      apiBaseUrl: api.url,
      hasBotToken: true,
      botTokenMasked: '••••-bot',
      botTokenSource: 'db',
    });
    // Switched off, the service refuses even a request that brings its own token.
    expect([await isConfigured(), (await start()).status]).toEqual([false, 503]);
    // Enables the service again without sending a token: the stored one must have survived, and
    // the next line imports with it by leaving its own empty.
    await configure({});
    expect([await isConfigured(), (await start({ botToken: '' })).status]).toEqual([true, 200]);
    expect((await configure({ clearToken: true })).body).toMatchObject({ hasBotToken: false, botTokenMasked: '' });
  });

  // In order: plain HTTP to a foreign host, a foreign host that merely begins like the loopback
  // address, credentials, a query, and something that is no address at all.
  it.each([
    'http://example.org',
    'http://127.0.0.1.example.org',
    'https://a:b@example.org',
    'https://example.org/?a',
    'x',
  ])('refuse the address %s', async (apiBaseUrl) => expect((await configure({ apiBaseUrl })).status).toBe(400));

  it('are for developers only', async () => {
    const answers = await Promise.all([
      anna.call('GET', '/api/dev/telegram/status'),
      anna.call('POST', '/api/dev/telegram/config', {}),
      anna.call('POST', '/api/dev/telegram/test', {}),
    ]);
    expect(answers.map(({ status }) => status)).toEqual([403, 403, 403]);
  });
});
