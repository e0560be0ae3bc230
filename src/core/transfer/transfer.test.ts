/*
 * Drives createFileTransfer from end to end: files are encrypted, sent, stored in memory, fetched
 * and decrypted, while waits take no real time. The checks read what the clock and the server have
 * collected: waits, watches, the request log, stored files and progress. These live in module
 * variables that beforeEach renews. Some cases also replace them halfway, to start again with an
 * empty log or no prepared answers, and the helpers look them up at each call so that they follow.
 */
import { randomBytes } from 'node:crypto';
import { beforeEach, describe, expect, it } from 'vitest';
import { QEL2_CHUNK_PLAIN_SIZE } from '../../../protocol/limits';
import { Unreachable, WebPageInstead } from '../failure';
import type { Reply, SendOnce } from './send';
import { type Answer, CANCELLED, createTestClock, createTestServer } from './testing/testServer';
import { createFileTransfer, type DownloadRequest, type UploadProgress, type UploadRequest } from './transfer';
import { withRetries } from './watchedConnection';

const MIB = 1024 * 1024;
/**
 * A success by its status but a web page by its body; the leading line break means that a check of
 * the very first character would not do.
 */
const LOGIN_PAGE: Answer = [200, '\n<!doctype html><title>Wi-Fi</title>'];
const roomKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);

let time: ReturnType<typeof createTestClock>;
let server: ReturnType<typeof createTestServer>;
let progress: UploadProgress[];

beforeEach(() => {
  time = createTestClock();
  server = createTestServer();
  progress = [];
});

/**
 * The default is evaluated at each call, so a server replaced in the middle of a test is the one
 * used.
 */
const makeTransfer = (send: SendOnce = server.send) =>
  createFileTransfer({ server: server.server, clock: time.clock, send });

function upload(file: Blob, more: Partial<UploadRequest> = {}, send?: SendOnce) {
  const onProgress = (step: UploadProgress) => progress.push(step);
  // Accepts a listener and never calls it; cases about reconnecting pass their own.
  const onReconnect = () => () => undefined;
  const request = {
    file,
    fileName: 'encrypted.enc',
    roomKey,
    userId: 'u 1',
    isDev: false,
    onProgress,
    onReconnect,
    // With the connection said to be up, a web page that refuses is in the end blamed on a proxy.
    // The login page case overrides this.
    isConnected: () => true,
    ...more,
  };
  return makeTransfer(send).uploadEncryptedFile(request);
}

const download = (url: string, more: Partial<DownloadRequest> = {}) =>
  makeTransfer().downloadAndDecryptFile({ url, roomKey, mimeType: 'video/mp4', ...more });

const fileOf = (size: number) => new File([randomBytes(size)], 'отпуск.mp4', { type: 'video/mp4' });
/** In seconds. */
const waited = () => time.waits.reduce((sum, ms) => sum + ms, 0) / 1000;
/**
 * Counts tries after server trouble; waits for a network have the phase "waiting" and are left
 * out.
 */
const retries = () => progress.filter(({ phase }) => phase === 'retrying').map(({ retryAttempt }) => retryAttempt);

// The sizes lie around the border between the two ways to upload: one byte below 2 MiB still goes
// as a single request, 2 MiB goes in chunks.
describe('files there and back', () => {
  it.each([
    [1, 0],
    [2 * MIB - 1, 0],
    [2 * MIB, 1],
    [9 * MIB, 3],
  ])('%i bytes in %i chunks', async (size, chunks) => {
    const file = fileOf(size);
    const { fileUrl } = await upload(file);
    const stored = server.files.get(fileUrl);
    // A chunked container adds 16 bytes once and 32 for each chunk, so 9 MiB in 3 chunks is stored
    // as 9437184 + 16 + 96 = 9437296 bytes. A small one adds 32 in all, so 1 byte becomes 33.
    expect(stored).toHaveLength(chunks ? size + 16 + 32 * chunks : size + 32);
    if (chunks) {
      // What kind of file it is stays private.
      expect(server.plan).toEqual({
        fileName: 'encrypted.enc',
        fileSize: size,
        encryptedSize: stored?.length,
        totalChunks: chunks,
        mimeType: 'application/octet-stream',
      });
    }

    expect(progress[0]).toEqual({ percent: 0, loadedBytes: 0, totalBytes: size, phase: 'preparing' });
    const percents = progress.map(({ percent }) => percent);
    // Equal to its own sorted copy, so the percent never falls. The compare function is needed
    // because the default sort goes by text and would put 100 before 98.
    expect(percents).toEqual([...percents].sort((a, b) => a - b));
    expect(progress.filter(({ phase }) => phase === 'uploading').every(({ percent }) => percent <= 98)).toBe(true);
    expect(progress.at(-1)).toEqual({ percent: 100, loadedBytes: size, totalBytes: size, phase: 'finalizing' });

    const received = await download(fileUrl);
    expect(received.type).toBe('video/mp4');
    // Compares the bytes themselves, since a damaged file could still have the right type and
    // length.
    expect(Buffer.from(await received.arrayBuffer()).equals(Buffer.from(await file.arrayBuffer()))).toBe(true);
  });
});

describe('refused before anything is sent', () => {
  // Claims a size without holding the data: the own property hides the one that Blob inherits.
  const sized = (size: number) => Object.defineProperty(new Blob(), 'size', { value: size });
  const limit = 5 * 1024 * MIB;

  it.each([
    ['an empty file', new Blob(), 'Нельзя отправить пустой файл (0 байт)'],
    ['more than 5 GiB', sized(limit + 1), 'Для обычных пользователей максимальный размер файла — 5 ГБ'],
  ])('%s', async (_, file, text) => {
    await expect(upload(file)).rejects.toThrow(text);
    // An empty log shows that the refusal came before any request, init included.
    expect(server.log).toEqual([]);
  });

  it('but not 5 GiB, nor more from a developer; a file that can not be read is said to be one', async () => {
    for (const [size, isDev] of [
      [limit, false],
      [limit + 1, true],
    ] as const) {
      // The blob holds no bytes, so passing the size check shows as a failure to read. Both pairs
      // get that far: exactly 5 GiB for a usual user, one byte more for a developer.
      await expect(upload(sized(size), { isDev })).rejects.toThrow('Файл недоступен для чтения');
    }
    // The upload had already been started on the server when reading failed, so it had to be
    // deleted there.
    expect(server.isDropped).toBe(true);
  });
});

describe('an upload in trouble', () => {
  const broken: Answer = [500, { error: 'Ошибка сервера' }];
  // Two full chunks and 5 bytes make three chunks, with the indexes 0 to 2.
  const large = fileOf(2 * QEL2_CHUNK_PLAIN_SIZE + 5);
  const chunk = (index: number) => `PUT /api/upload/chunk/up%2F1/${index}`;

  const steps = [
    ['a small file', fileOf(5), 'POST /api/upload?'],
    ['the start of a large one', large, 'POST /api/upload/init'],
    ['a chunk', large, chunk(1)],
    ['the end', large, 'POST /api/upload/complete'],
  ] as const;

  it.each(steps)('outlives short trouble of the server, and soon tells of a longer one: %s', async (_, file, start) => {
    // The 503 carries an error text and so counts as the server's own trouble, like the 500s. In
    // the next case a 503 without such a text counts as an outage.
    server.prepare(start, broken, [503, { error: 'Обслуживание' }], broken);
    await upload(file);
    expect(retries()).toEqual([1, 2, 3]);
    expect(server.isDropped).toBe(false);

    // A new clock sets waited() back to zero, so the bounds below measure the second upload alone.
    time = createTestClock();
    server = createTestServer();
    // Far more failures than will be tried: the upload has to give up by itself, after 10 to 30
    // seconds of waits.
    server.prepare(start, ...Array<Answer>(99).fill(broken));
    await expect(upload(file)).rejects.toThrow('Ошибка сервера');
    expect(waited()).toBeGreaterThan(10);
    expect(waited()).toBeLessThan(30);
    // There is something to delete only once init has given an id, so neither a small file nor a
    // failed init leads to a delete.
    expect(server.isDropped).toBe(file === large && !start.endsWith('init'));
  });

  it.each(steps)(
    'without a network, or a server, what was sent waits as long as it takes: %s',
    async (_, file, start) => {
      // Six ways to have no usable connection. Each must be reported as "waiting", while the 500
      // prepared after them is an ordinary retry and is not in that count.
      const outage: Answer[] = [new Unreachable(), [503], [502], [429], [408], LOGIN_PAGE];
      server.prepare(start, ...outage, broken);
      await upload(file);
      expect(waited()).toBeLessThan(30);
      expect(progress.filter(({ phase }) => phase === 'waiting')).toHaveLength(outage.length);

      // Each try may send megabytes in vain, yet nobody waits long once the server is back.
      server = createTestServer();
      server.prepare(start, ...Array<Answer>(20).fill(new Unreachable()));
      await upload(file);
      // The clock is kept from the first half, which added less than 30 seconds. Twenty failures
      // must add up to over 2700 seconds, with no single wait above 300.
      expect(waited()).toBeGreaterThan(45 * 60);
      expect(Math.max(...time.waits)).toBeLessThanOrEqual(5 * 60_000);
      expect(server.isDropped).toBe(false);
    },
  );

  it('goes on at once when the connection returns', async () => {
    const { after } = time.clock;
    // Watches work as before, but other waits are recorded and never end, so the upload can go on
    // only through the reconnect.
    time.clock.after = (ms, run) => after(ms, ms === 45_000 ? run : () => undefined);
    server.prepare('POST /api/upload?', new Unreachable());
    let reconnect = () => {};
    const uploading = upload(fileOf(5), {
      onReconnect: (run) => {
        reconnect = run;
        return () => undefined;
      },
    });
    // The recorded wait shows that the first try has failed. A reconnect before that would not
    // test a wait being cut short.
    await expect.poll(() => time.waits).toEqual([1000]);
    reconnect();
    await uploading;
  });

  it('soon tries again when the connection has returned during a try that fails', async () => {
    const listeners = new Set<() => void>();
    const onReconnect = (run: () => void) => {
      listeners.add(run);
      return () => listeners.delete(run);
    };
    let tries = 0;
    const attempt = async () => {
      tries += 1;
      // The listeners run inside the tenth try, which then fails all the same, so the news arrives
      // while no wait is there to be cut short.
      if (tries === 10) for (const run of listeners) run();
      if (tries <= 10) throw new Unreachable();
    };
    // With no waits for server trouble, all that is left is the waiting for a network.
    await withRetries({ clock: time.clock, waits: [], onReconnect }, attempt);
    // The ninth failure is followed by 80 seconds. The tenth would be followed by a long wait too,
    // but the reconnect during it brings the wait back to 1 second.
    expect(time.waits.slice(-2)).toEqual([80_000, 1000]);
    // Each listener has to be taken off again, or it would outlive the call.
    expect(listeners.size).toBe(0);
  });

  it('begins anew after a reconnect only if the server does not see it arrive any more', async () => {
    let reconnect = () => {};
    const onReconnect = (run: () => void) => {
      reconnect = run;
      return () => undefined;
    };
    let isDead = false;
    let answer: ((reply: Reply) => void) | undefined;
    // Does not answer until the test does so, and notes whether the reconnect is passed on to the
    // request. That is the sign that the transfer holds the line to be dead.
    const waiting: SendOnce = (request) => {
      request.onReconnect?.(() => {
        isDead = true;
      });
      return new Promise((resolve) => {
        answer = resolve;
      });
    };
    const uploading = upload(fileOf(5), { onReconnect }, waiting);
    await expect.poll(() => answer).toBeDefined();
    const returnWith = async (words: number) => {
      isDead = false;
      reconnect();
      // Each emit is one sign from the server that it sees an upload arriving. They come after the
      // reconnect, as the transfer must judge by what it hears from then on.
      for (let word = 0; word < words; word += 1) server.server.signsOfLife.emit('upload');
      // The clock's waits pass as microtasks, so a single timer turn lets them all run before
      // isDead is read.
      await new Promise((resolve) => setTimeout(resolve));
      return isDead;
    };
    // None; that something had come a moment ago; that more has come since.
    expect([await returnWith(0), await returnWith(1), await returnWith(2)]).toEqual([true, true, false]);
    answer?.({ status: 200, responseText: '{"fileUrl":"/uploads/a"}' });
    await uploading;
  });

  it.each([chunk(1), 'POST /api/upload/complete'])(
    'begins anew when the server has forgotten it: %s',
    async (start) => {
      // The body {} matters: a 404 with a web page is taken for a proxy's refusal, not for a
      // forgotten upload.
      server.prepare(start, [404, {}]);
      await upload(large);
      // The second init is the new beginning. The server still holds its earlier chunks and tells
      // the client by a 409 where to go on.
      expect(server.log.filter((request) => request.endsWith('init'))).toHaveLength(2);

      server = createTestServer();
      // Beginning anew has a limit too: six such answers are enough to end the upload with an
      // error.
      server.prepare(start, ...Array<Answer>(6).fill([404, {}]));
      await expect(upload(large)).rejects.toThrow('(404)');
    },
  );

  it.each([
    ['POST /api/upload?', fileOf(5), 'Ошибка загрузки файла (400)'],
    ['POST /api/upload/init', large, 'Ошибка инициализации загрузки (400)'],
    ['PUT /api/upload/chunk', large, 'Ошибка загрузки фрагмента (400)'],
    ['POST /api/upload/complete', large, 'Ошибка завершения загрузки (400)'],
  ])('gives up when the server refuses: %s', async (start, file, text) => {
    server.prepare(start, [400]);
    await expect(upload(file)).rejects.toThrow(text);
    // No wait was recorded, so a 400 is final at the first answer.
    expect(time.waits).toEqual([]);
  });

  const tooLargeForTheWay = /Прокси .* не пропускает этот файл/;

  it.each<[string, Answer]>([
    ['its page', [413, '<title>Request Entity Too Large</title>']],
    ['no words', [413, '']],
    ['the page of an unknown path', [404, '<title>404</title>']],
  ])('says at once that a proxy refuses the file, with %s', async (_, refusal) => {
    // A 413 with a page or with nothing, and a 404 with a page, do not look like the server's own
    // JSON, so they are blamed on the way there.
    server.prepare('POST /api/upload?', refusal);
    await expect(upload(fileOf(5))).rejects.toThrow(tooLargeForTheWay);
    expect(time.waits).toEqual([]);

    // With an error text in JSON the same 413 is the server's own, and its words are shown.
    server.prepare('POST /api/upload?', [413, { error: 'Файл больше 5 ГБ' }]);
    await expect(upload(fileOf(5))).rejects.toThrow('Файл больше 5 ГБ');
  });

  it.each(steps)('a login page may refuse too, and shows before the connection is lost: %s', async (_, file, start) => {
    // Unlike the 413 above, a 403 with a page is tried again for a while; otherwise no waits would
    // add up to the 13 seconds after which isConnected turns false.
    const refusal: Answer = [403, '<title>Wi-Fi</title>'];
    // The server closes a silent event channel after 13 s.
    const isConnected = () => waited() < 13;
    // Once the connection is known to be lost, the page counts as an outage, so the upload
    // outlasts all twenty refusals. In the second half isConnected stays true and the upload gives
    // up.
    server.prepare(start, ...Array<Answer>(20).fill(refusal));
    await upload(file, { isConnected });

    server = createTestServer();
    server.prepare(start, ...Array<Answer>(20).fill(refusal));
    await expect(upload(file)).rejects.toThrow(tooLargeForTheWay);
  });

  it('goes on where the server says', async () => {
    // Chunk 0 is accepted, then chunk 1 is sent back to 0. Chunk 0 is now told to go on at 1, and
    // chunk 1 hears that 3 is expected. As there are three chunks, 3 means that all have arrived,
    // and complete follows.
    server.prepare(chunk(1), [409, { expectedChunkIndex: 0 }], [409, { expectedChunkIndex: 3 }]);
    server.prepare(chunk(0), [200], [409, { expectedChunkIndex: 1 }]);
    await upload(large);
    // The first entry is the init, which is skipped here.
    expect(server.log.slice(1)).toEqual([chunk(0), chunk(1), chunk(0), chunk(1), 'POST /api/upload/complete/up%2F1']);
  });

  // The index has to be a whole number from 0 to 3 for this file. An absent one, a fraction, -1, 4
  // and the text "1" all end the upload.
  it.each([undefined, 0.5, -1, 4, '1'])('fails when the server expects chunk %o', async (expectedChunkIndex) => {
    server.prepare(chunk(0), [409, { expectedChunkIndex }]);
    await expect(upload(large)).rejects.toThrow('Нарушен порядок чанков');
  });

  it('does not go in circles', async () => {
    server.prepare(chunk(0), ...Array.from({ length: 6 }, (): Answer => [409, { expectedChunkIndex: 0 }]));
    await expect(upload(large)).rejects.toThrow('Нарушен порядок чанков');
    // A server that keeps asking for the same chunk is obeyed five times; the sixth such answer
    // ends the upload, which is then deleted.
    expect(server.log.filter((request) => request === chunk(0))).toHaveLength(6);
    expect(server.isDropped).toBe(true);
  });

  it('reports a refused token, and does not try again', async () => {
    server.prepare('POST /api/upload?', [401]);
    await expect(upload(fileOf(5))).rejects.toThrow('Требуется авторизация');
    // A single entry shows that the token was reported once and that no second try was refused.
    expect(server.refusedTokens).toEqual(['token']);
  });

  it.each([
    ['POST /api/upload?', fileOf(5), 'Ошибка загрузки файла'],
    ['POST /api/upload/complete', large, 'Ошибка завершения загрузки'],
    ['POST /api/upload/init', large, 'Сервер не вернул идентификатор загрузки'],
  ])('is no success without what a good answer holds: %s', async (start, file, text) => {
    // One answer serves all three: the address on another host is not accepted as a result, and
    // init finds no uploadId in it.
    server.prepare(start, [200, { fileUrl: 'https://elsewhere/x' }]);
    await expect(upload(file)).rejects.toThrow(text);
  });

  it.each([
    [MIB, 'Ошибка загрузки файла'],
    [3 * MIB, 'Ошибка передачи фрагмента файла'],
  ])('has a sentence for an unforeseen error in a file of %i bytes', async (size, text) => {
    // A bare TypeError is not one of the known failures, so the user gets a general sentence. 1
    // MiB takes the single request and 3 MiB the chunks, hence two texts.
    await expect(upload(fileOf(size), {}, () => Promise.reject(new TypeError()))).rejects.toThrow(text);
  });

  it('ends when it is cancelled, wherever that happens', async () => {
    for (const start of ['POST /api/upload/init', chunk(1), 'POST /api/upload/complete']) {
      server = createTestServer();
      const user = new AbortController();
      const cancelling: SendOnce = (request) => {
        // Chunks go out through send, while init and complete use the server's fetch, so the
        // cancel needs a hook in both.
        if (start === chunk(1) && request.url.endsWith('/1')) user.abort();
        return server.send(request, time.clock);
      };
      const { fetch } = server.server;
      server.server.fetch = (target, init) => {
        if (`${init?.method} ${target}`.startsWith(start)) user.abort();
        // Rejects with a plain TypeError, so the transfer has to recognise the cancel by its
        // signal and not by the error it catches.
        return init?.signal?.aborted ? Promise.reject(new TypeError('aborted')) : fetch(target, init);
      };
      await expect(upload(large, { signal: user.signal }, cancelling)).rejects.toMatchObject(CANCELLED);
      // After init the upload must be deleted even though the user has cancelled. Both hooks
      // reject an aborted signal, so the delete has to go out without it.
      expect(server.isDropped, start).toBe(start !== 'POST /api/upload/init');
      expect(time.watches.size).toBe(0);
    }
    await expect(upload(large, { signal: AbortSignal.abort() })).rejects.toMatchObject(CANCELLED);
  });
});

describe('a download in trouble', () => {
  let url: string;

  beforeEach(async () => {
    // Runs after the outer beforeEach. The upload succeeds without a wait, so time.waits holds
    // those of the download alone, but its request is already in the log.
    url = (await upload(fileOf(100_000))).fileUrl;
  });

  it('waits once for a file that is not there yet, and still has all its tries', async () => {
    server.prepare('GET', [500], [503], [502], [404, {}]);
    expect((await download(url)).size).toBe(100_000);
    // The three server failures take the waits of 800, 1600 and 3200 ms. The 404 has its own
    // single wait of 600 and uses none of these, so the fifth request still gets the file.
    expect(time.waits).toEqual([800, 1600, 3200, 600]);
  });

  it('is not tried again by those who only wait for a network around it', async () => {
    const plan = { clock: time.clock, waits: [], onReconnect: () => () => undefined };
    // The upload in beforeEach is in the log too, so requests are counted from here.
    const asked = server.log.length;
    server.prepare('GET', ...Array<Answer>(24).fill([503, { error: 'Хранилище не отвечает' }]));
    await expect(withRetries(plan, () => download(url))).rejects.toThrow('Хранилище не отвечает');
    // One request and three repeats, all by the download itself. The loop around it would have
    // used up more of the 24 answers if it had tried again.
    expect(server.log.length - asked).toBe(4);

    server = createTestServer();
    // Here the loop around it does go on, since the server was not reached. The new server holds
    // no files, so the last prepared answer has to be the file.
    server.prepare('GET', ...Array<Answer>(24).fill(new Unreachable()), [200, 'Привет']);
    expect((await withRetries(plan, () => download(url))).size).toBeGreaterThan(0);
  });

  it('comes again when too many have asked at once', async () => {
    server.prepare('GET', [429], [429]);
    expect((await download(url)).size).toBe(100_000);
    // A 429 is waited for on its own scale, 1000 and then 2000 ms, not the 800 and 1600 of server
    // trouble.
    expect(time.waits).toEqual([1000, 2000]);
  });

  it.each([
    [401, 'Требуется авторизация'],
    [403, 'Нет доступа к файлу'],
    [404, 'Файл не найден на сервере'],
    [418, 'Не удалось загрузить файл (418)'],
    [500, 'Ошибка сервера (500)'],
    [503, 'Ошибка сервера (503)'],
  ])('says what %i means', async (status, text) => {
    // Four answers, because server trouble is tried four times; with fewer, the next request would
    // get the stored file. The body {} keeps the 404 from being replaced by that file.
    server.prepare('GET', ...Array.from({ length: 4 }, (): Answer => [status, {}]));
    await expect(download(url)).rejects.toThrow(text);
  });

  it('begins anew when the connection breaks, but not when the file is damaged', async () => {
    const { fetch } = server.server;
    let tries = 0;
    server.server.fetch = async (target, init) => {
      tries += 1;
      if (tries > 2) return fetch(target, init);
      const body = new ReadableStream({
        start: (controller) => controller.enqueue(server.files.get(url)?.subarray(0, 999)),
        // The stream's queue holds one chunk by default, so pull runs once the 999 bytes have been
        // taken, and the break comes in the middle of the file.
        pull: (controller) => controller.error(new TypeError('network error')),
      });
      return new Response(body);
    };
    expect((await download(url)).size).toBe(100_000);
    expect(time.waits).toEqual([800, 1600]);

    // One byte is cut from the end. The waits below stay as they were, so damage is reported at
    // the first try.
    server.files.set(url, new Uint8Array(server.files.get(url)?.subarray(0, -1) ?? []));
    await expect(download(url)).rejects.toThrow('Файл повреждён или загружен не полностью');
    expect(time.waits).toEqual([800, 1600]);
  });

  it('takes the page of a Wi-Fi login for a broken connection, and no file for one', async () => {
    // One page costs one ordinary wait of 800 ms, and the next request gets the file.
    server.prepare('GET', LOGIN_PAGE);
    expect((await download(url)).size).toBe(100_000);
    expect(time.waits).toEqual([800]);
    // Four pages use up all the tries, so the last error reaches the caller.
    server.prepare('GET', ...Array<Answer>(4).fill(LOGIN_PAGE));
    await expect(download(url)).rejects.toThrow(new WebPageInstead(200));

    // With this type the markup is the file itself and comes back unchanged, although it was never
    // encrypted.
    const headers = { 'Content-Type': 'application/octet-stream' };
    server.server.fetch = async () => new Response('<h1>Unencrypted</h1>', { headers });
    expect(await (await download(url)).text()).toBe('<h1>Unencrypted</h1>');
  });

  it.each<[string, Record<string, string>, number]>([
    ['at once when the server names the size', { 'Content-Length': `${300 * MIB}` }, 300 * MIB],
    ['as soon as too much has come', {}, 4 * MIB],
  ])('stops beyond its limit, %s', async (_, headers, size) => {
    let sent = 0;
    let isCancelled = false;
    const body = new ReadableStream({
      // Offers up to 20 MiB in steps of 1 MiB, so a reader without a limit would reach the end
      // instead of cancelling.
      pull: (controller) => (sent++ < 20 ? controller.enqueue(new Uint8Array(MIB)) : controller.close()),
      cancel: () => {
        isCancelled = true;
      },
    });
    server.server.fetch = async () => new Response(body, { headers });
    // The error names the size that was too much: the 300 MiB of the header, or 4 MiB, the first
    // total above the limit of 3.
    await expect(download(url, { getMaxBytes: () => 3 * MIB })).rejects.toMatchObject({ size });
    // The body has to be cancelled so that the rest is not fetched, and no wait means that the
    // download is not repeated.
    expect([isCancelled, time.waits]).toEqual([true, []]);
  });

  it('takes a file of exactly its limit', async () => {
    const { fileUrl } = await upload(fileOf(5 * MIB));
    // The stored container is longer than 5 MiB, so the limit has to leave room for what
    // encryption adds.
    expect((await download(fileUrl, { getMaxBytes: () => 5 * MIB })).size).toBe(5 * MIB);
  });

  it('ends when nothing arrives for 45 s', async () => {
    server.server.fetch = async (_, init) => {
      const body = new ReadableStream({
        start: (controller) => {
          controller.enqueue(new Uint8Array(10));
          // A stream made by hand does not follow the request's signal, so this makes it fail as
          // the body of an aborted fetch would.
          init?.signal?.addEventListener('abort', () => controller.error(new DOMException('aborted', 'AbortError')));
        },
        // Called once the 10 bytes have been taken: the watches end while the reader waits for
        // more.
        pull: () => new Promise((resolve) => queueMicrotask(() => resolve(time.endWatches()))),
      });
      return new Response(body);
    };
    await expect(download(url)).rejects.toThrow('Превышено время ожидания ответа от сервера');
    // Silence counts as a broken connection, so there are three waits and four tries, and none of
    // them may leave a watch behind.
    expect(time.waits).toEqual([800, 1600, 3200]);
    expect(time.watches.size).toBe(0);
  });

  it('ends when it is cancelled', async () => {
    // Cancelled before it begins, a download has its own message; the cancel during a wait below
    // gives the general one.
    const aborted = download(url, { signal: AbortSignal.abort() });
    await expect(aborted).rejects.toMatchObject({ name: 'AbortError', message: 'Загрузка файла отменена' });

    const user = new AbortController();
    server.prepare('GET', [500]);
    const { after } = time.clock;
    time.clock.after = (ms, run) => {
      if (ms === 800) queueMicrotask(() => user.abort());
      // The wait of 800 ms is recorded but never ends, so only the cancel can finish the download.
      return after(ms, ms === 800 ? () => {} : run);
    };
    await expect(download(url, { signal: user.signal })).rejects.toMatchObject(CANCELLED);
  });
});
