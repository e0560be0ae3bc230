/*
 * Runs a test server and checks over HTTP, message emits and a raw socket how uploaded files are
 * stored, read, limited and removed. Three accounts share that server: anna and boris have a room
 * in common, the stranger is outside it. The tests also share the upload folder and a clock that
 * only moves forward, so their order matters: the first one expects the folder to be empty at its
 * end, and the one on forgotten uploads counts what all before it left behind.
 */
import { existsSync, rmSync, symlinkSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { STICKER_FILES } from '../testing/stickerFiles';
import { type Device, makeGroup, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

const DAY_MS = 24 * 60 * 60 * 1000;
const MEGABYTE = 1024 * 1024;

let server: TestServer;
let anna: Device;
let boris: Device;
let stranger: Device;
let roomId: string;
/**
 * The server reads this through a closure, so adding to it ages signatures and uploads at once.
 * Nothing sets it back: later tests run about a month ahead of the real time.
 */
let time = Date.now();

beforeAll(async () => {
  server = await startTestServer({ now: () => time });
  anna = await register(server, 'anna');
  boris = await register(server, 'boris');
  stranger = await register(server, 'stranger');
  roomId = await makeGroup(anna, boris);
});
afterAll(async () => {
  for (const device of [anna, boris, stranger]) device.leave();
  await server.close();
});

/**
 * Whatever the content, the part claims to be a PNG named picture.png, so the picture tests show
 * that the server goes by the bytes.
 */
function form(field: string, ...parts: (string | Uint8Array<ArrayBuffer>)[]): FormData {
  const data = new FormData();
  data.append(field, new Blob(parts, { type: 'image/png' }), 'picture.png');
  return data;
}

const upload = async (who: Device, content: string): Promise<string> =>
  (await who.post('/api/upload', form('file', content))).fileUrl;

const load = (path: string, who?: Device, headers: Record<string, string> = {}) =>
  fetch(server.url + path, { headers: who ? { ...headers, authorization: `Bearer ${who.token}` } : headers });

describe('attachments', () => {
  it('are read by their uploader, then by the members of rooms they were sent to', async () => {
    const fileUrl = await upload(anna, 'QELE sealed');
    expect((await load(fileUrl, anna)).status).toBe(200);
    expect((await load(fileUrl, boris)).status).toBe(403);
    // The stranger sends into a room of their own, so membership is no obstacle. If this passed, a
    // message in that room would name the file, and `mayReadAttachment` would let the stranger
    // read it.
    const stolen = { roomId: await makeGroup(stranger), type: 'file', fileUrl, text: '' };
    expect(await stranger.emit('message:send', stolen)).toEqual({ ok: false, error: 'Нет доступа к файлу' });

    const message = await anna.send(roomId, '', { type: 'file', fileUrl });
    const received = await load(fileUrl, boris);
    expect(await received.text()).toBe('QELE sealed');
    expect(Object.fromEntries(received.headers)).toMatchObject({
      'content-type': 'application/octet-stream',
      'content-length': '11',
      'x-content-type-options': 'nosniff',
      'content-security-policy': "default-src 'none'; sandbox",
      'access-control-allow-origin': '*',
    });
    expect((await load(fileUrl, stranger)).status).toBe(403);
    expect((await load(fileUrl)).status).toBe(403);
    expect((await load(fileUrl, { token: 'ended' } as Device)).status).toBe(401);

    // Now two messages name the one file. Deleting anna's leaves it in place; deleting the
    // forwarded one removes it, even for its uploader.
    const forwarded = await boris.send(await makeGroup(boris), '', { type: 'file', fileUrl });
    await anna.call('DELETE', `/api/messages/${message.id}`);
    expect((await load(fileUrl, boris)).status).toBe(200);
    await boris.call('DELETE', `/api/messages/${forwarded.id}`);
    expect((await load(fileUrl, anna)).status).toBe(404);
    // The row is deleted first and the bytes only after the commit, with nobody waiting for them,
    // so the folder has to be polled.
    await expect.poll(() => server.uploads()).toEqual([]);
  });

  // The content has 11 bytes, at positions 0 to 10. So `5-` runs from 5 to 10, `-2` takes 9 and
  // 10, and a start at 11 is past the end: 416, with only the size in content-range.
  it.each([
    ['bytes=0-3', 206, 'QELE', 'bytes 0-3/11'],
    ['bytes=5-', 206, 'sealed', 'bytes 5-10/11'],
    ['bytes=-2', 206, 'ed', 'bytes 9-10/11'],
    ['bytes=11-', 416, null, 'bytes */11'],
  ])('come in ranges: %s', async (range, status, text, contentRange) => {
    const response = await load(await upload(anna, 'QELE sealed'), anna, { range });
    expect([response.status, response.headers.get('content-range')]).toEqual([status, contentRange]);
    if (text) expect(await response.text()).toBe(text);
  });

  it('load without headers by a signature for that path, for a while', async () => {
    const [fileUrl, other] = [await upload(anna, 'film'), await upload(anna, 'other')];
    const { mt, exp } = await anna.post('/api/media/sign', { resource: fileUrl });
    // `exp` is in seconds, `time` in milliseconds. With the jump of 11 minutes below, this puts
    // the lifetime between 9 and 11 minutes.
    expect(exp * 1000 - time).toBeGreaterThan(9 * 60_000);
    expect((await load(`${fileUrl}?mt=${mt}`)).status).toBe(200);
    expect((await load(`${other}?mt=${mt}`)).status).toBe(403);
    // The token carries its expiry as readable text, and changing it must break the signature. If
    // `replace` found no match, the token would stay valid and this check would fail.
    expect((await load(`${fileUrl}?mt=${mt.replace(exp, exp + 1)}`)).status).toBe(403);
    time += 11 * 60_000;
    expect((await load(`${fileUrl}?mt=${mt}`)).status).toBe(403);
    // The second one would also stand for somebody else, until any time.
    for (const resource of ['/api/rooms', `${fileUrl}\n9999999999\nboris`]) {
      expect((await anna.call('POST', '/api/media/sign', { resource })).status).toBe(400);
    }
  });
});

/** Sends a request, and behind it another one on the same connection. Gives the statuses of both. */
async function sendInARow(method: string, path: string, type: string, body: string): Promise<string[]> {
  // A plain socket, because `fetch` hides what happens to its connection. Both requests are
  // written without waiting for an answer, and `Connection: close` on the second makes the server
  // end the stream, which `text` waits for. Content-Length counts characters, so bodies must be
  // ASCII.
  const socket = connect(server.port, 'localhost');
  const headers = [`Authorization: Bearer ${anna.token}`, `Content-Type: ${type}`, `Content-Length: ${body.length}`];
  socket.write(`${method} ${path} HTTP/1.1\r\nHost: x\r\n${headers.join('\r\n')}\r\n\r\n${body}`);
  socket.write('GET /api/health HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n');
  return [...(await text(socket)).matchAll(/HTTP\/1.1 (\d+)/g)].map(([, status = '']) => status);
}

describe('a form', () => {
  const part = (header: string, content: string) =>
    `--b\r\nContent-Disposition: form-data; ${header}\r\n\r\n${content}`;
  const file = part('name="file"; filename="a"', 'sealed');
  const avatar = part('name="avatar"; filename="a"', 'GIF89a');
  const whole = (...parts: string[]) => [...parts, '--b--'].join('\r\n');

  // The 413 cases go past `FORM_LIMITS`: 8 fields, 4 files, 1024 bytes in a field. In the last
  // case the first file is already whole when the second breaks off, so it has to be removed as
  // well.
  it.each([
    ['without a boundary', '', whole(file), 400],
    ['cut inside its file', '; boundary=b', file, 400],
    ['cut inside a large file', '; boundary=b', file + 'x'.repeat(500_000), 400],
    ['cut inside a file that nobody asked for', '; boundary=b', part('name="other"; filename="a"', 'x'), 400],
    ['with a hundred fields', '; boundary=b', whole(file, ...Array(100).fill(part('name="a"', 'x'))), 413],
    ['with a hundred files', '; boundary=b', whole(...Array(100).fill(file)), 413],
    ['with a long field', '; boundary=b', whole(part('name="a"', 'x'.repeat(5000)), file), 413],
    ['cut inside its second file', '; boundary=b', `${avatar}\r\n${part('name="original"; filename="a"', 'x')}`, 400],
  ])('%s is refused and leaves nothing behind', async (_case, boundary, body, status) => {
    const before = server.uploads().length;
    const headers = { authorization: `Bearer ${anna.token}`, 'content-type': `multipart/form-data${boundary}` };
    const path = body.startsWith(avatar) ? `/api/users/${anna.id}/avatar` : '/api/upload';
    expect((await fetch(server.url + path, { method: 'POST', headers, body })).status).toBe(status);
    expect(server.uploads()).toHaveLength(before);
  });
});

it('a refused upload leaves its connection usable', async () => {
  // The health request begins only behind the last byte of this body, so its 200 shows that the
  // server read past the 4 MiB it refused and kept the connection.
  const body = `--b\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\n${'x'.repeat(4 * MEGABYTE)}\r\n--b--`;
  expect(await sendInARow('POST', '/api/upload', 'multipart/form-data; boundary=b', body)).toEqual(['413', '200']);
});

describe('large files', () => {
  const chunk = (uploadId: string, index: number, bytes: string | Uint8Array, who = anna) =>
    who.call('PUT', `/api/upload/chunk/${uploadId}/${index}`, typeof bytes === 'string' ? Buffer.from(bytes) : bytes);

  /** For a file of `plain` bytes in chunks. */
  async function begin(plain: number, totalChunks: number): Promise<string> {
    // `begin(20, 2)` announces 20 + 16 + 64 = 100 bytes, which chunks of 60 and 40 fill exactly;
    // `begin(20, 1)` announces 68.
    const encryptedSize = plain + 16 + 32 * totalChunks;
    const body = { fileName: 'encrypted.enc', fileSize: plain, encryptedSize, totalChunks };
    return (await anna.post('/api/upload/init', body)).uploadId;
  }

  it('grow chunk by chunk, and repetitions change nothing', async () => {
    const id = await begin(20, 2);
    const [first, second] = ['a'.repeat(60), 'b'.repeat(40)];
    expect(await chunk(id, 1, second)).toMatchObject({ status: 409, body: { expectedChunkIndex: 0 } });
    expect((await chunk(id, 0, first, boris)).status).toBe(404);
    expect((await chunk(id, 0, first)).status).toBe(200);
    // Accepted again but not appended: the content read at the end holds these 60 bytes once.
    expect((await chunk(id, 0, first)).status).toBe(200);
    expect((await anna.call('POST', `/api/upload/complete/${id}`)).status).toBe(400);
    // 44 bytes where 40 are left. Nothing of them may be kept, or the right chunk would no longer
    // fit.
    expect((await chunk(id, 1, `${second}more`)).status).toBe(413);
    expect((await chunk(id, 1, second)).status).toBe(200);
    expect(await chunk(id, 2, second)).toMatchObject({ status: 409, body: { expectedChunkIndex: 2 } });

    const answers = await Promise.all([1, 2].map(() => anna.post(`/api/upload/complete/${id}`)));
    expect(answers[0]).toEqual(answers[1]);
    expect(await (await load(answers[0].fileUrl, anna)).text()).toBe(first + second);
    await anna.call('DELETE', `/api/upload/${id}`);
    expect((await load(answers[0].fileUrl, anna)).status).toBe(200);
  });

  it('go on after a chunk that broke off, also while the server still waits for its rest', async () => {
    const id = await begin(20, 1);
    // Announces all 68 bytes but sends 30, so the server keeps waiting for the other 38.
    const hanging = request(`${server.url}/api/upload/chunk/${id}/0`, {
      method: 'PUT',
      headers: {
        authorization: `Bearer ${anna.token}`,
        'content-length': 68,
        'content-type': 'application/octet-stream',
      },
    });
    // Has to listen before the server cuts the connection: an `error` event without a listener is
    // thrown, and one that came before `await ended` would be missed.
    const ended = new Promise((resolve) => hanging.once('error', resolve));
    hanging.write('x'.repeat(30));
    // Waits until the x's are on the disk, so that the next chunk really meets a half-written one.
    // It must start again at the first byte, or x's would remain in the result.
    const partWritten = () => server.uploads().some(({ bytes }) => bytes.includes('x'.repeat(30)));
    await expect.poll(partWritten).toBe(true);
    expect((await chunk(id, 0, 'y'.repeat(68))).status).toBe(200);
    await ended;
    const { fileUrl } = await anna.post(`/api/upload/complete/${id}`);
    expect(await (await load(fileUrl, anna)).text()).toBe('y'.repeat(68));
  });

  // On Linux each write to /dev/full fails for lack of space. Where there is no such device, the
  // test is skipped.
  it.runIf(existsSync('/dev/full'))('go at once where the disk is full, and the sender hears of it', async () => {
    const id = await begin(2 * MEGABYTE, 2);
    expect((await chunk(id, 0, 'first')).status).toBe(200);
    const [{ fileName = '' } = {}] = server.rows<{ fileName: string }>('SELECT fileName FROM uploads WHERE id = ?', id);
    const path = join(server.dataFolder, 'uploads', fileName);
    // A link can't be made where a file still stands, so the real one goes first.
    rmSync(path);
    symlinkSync('/dev/full', path);

    const answers = await sendInARow(
      'PUT',
      `/api/upload/chunk/${id}/1`,
      'application/octet-stream',
      'x'.repeat(MEGABYTE),
    );
    expect(answers).toEqual(['507', '200']);
    expect(server.uploads().map(({ name }) => name)).not.toContain(fileName);
    expect((await chunk(id, 1, 'again')).status).toBe(404);
  });

  it('may be given up, or are forgotten after a day, and attachments that were never sent after a month', async () => {
    const known = new Set(server.uploads().map(({ name }) => name));
    const added = () => server.uploads().filter(({ name }) => !known.has(name));
    await anna.call('DELETE', `/api/upload/${await begin(20, 1)}`);
    expect(added()).toEqual([]);

    const sent = await upload(anna, 'sent');
    await anna.send(roomId, '', { type: 'file', fileUrl: sent });
    await upload(anna, 'never sent');
    await begin(20, 1);
    expect(added()).toHaveLength(3);
    // Only the unfinished upload is too old now. Cleaning is expected soon after a start, hence
    // the restart and the polling after each jump of the clock.
    time += DAY_MS + 60_000;
    await server.restart();
    await expect.poll(() => added()).toHaveLength(2);
    time += 30 * DAY_MS;
    await server.restart();
    // Looks at the whole folder, not only at `added()`: what earlier tests uploaded and never sent
    // has to go as well.
    await expect.poll(() => server.uploads().map(({ name }) => `/uploads/${name}`)).toEqual([sent]);
  });

  // `begin` makes the sizes add up, so the refusal can't come from a wrong sum: a single byte in a
  // billion chunks would claim 1 + 16 + 32 billion bytes.
  it.each([
    [1, 400],
    [1e9, 413],
  ])('of %i bytes cannot claim the disk with a billion chunks', async (plain, status) => {
    await expect(begin(plain, 1e9)).rejects.toThrow(`${status}`);
  });

  it('above 5 GiB are for developers', async () => {
    // 1280 chunks of 4 MiB are exactly 5 GiB and still allowed; one byte more needs chunk 1281.
    await begin(5 * 1024 ** 3, 1280);
    const fileSize = 5 * 1024 ** 3 + 1;
    const body = { fileSize, totalChunks: 1281, encryptedSize: fileSize + 16 + 32 * 1281 };
    expect((await anna.call('POST', '/api/upload/init', body)).status).toBe(413);
    // Anna stays a developer in the tests that follow.
    server.rows('UPDATE users SET isDev = 1 WHERE id = ?', anna.id);
    expect((await anna.call('POST', '/api/upload/init', body)).status).toBe(200);
    expect((await anna.call('POST', '/api/upload/init', { ...body, encryptedSize: fileSize })).status).toBe(400);
  });
});

/** As large as those of a phone: it opens with a tap only. */
const PHOTO = 'GIF89a\0\x20\0\x19';
/**
 * Width and height follow the signature with the low byte first. This one is 1 × 1; in `PHOTO` the
 * pairs 00 20 and 00 19 give 8192 × 6400, or 52,428,800 pixels.
 */
const GIF = 'GIF89a\x01\0\x01\0';

describe('pictures', () => {
  // The BMP has 2 + 24 = 26 bytes, the least that `readBmp` accepts. Its size reads as 0 × 0,
  // which is within the limit on pixels.
  it.each([
    ['JPEG', STICKER_FILES.jpg, '.jpg', 'image/jpeg'],
    ['PNG', STICKER_FILES.png, '.png', 'image/png'],
    ['GIF', STICKER_FILES.gif, '.gif', 'image/gif'],
    ['WebP', STICKER_FILES.webp, '.webp', 'image/webp'],
    ['BMP', Buffer.concat([Buffer.from('BM'), Buffer.alloc(24)]), '.bmp', 'image/bmp'],
  ])('%s are known by their bytes and open to everybody', async (_kind, bytes, ending, type) => {
    const { user } = await anna.post(`/api/users/${anna.id}/banner`, form('banner', new Uint8Array(bytes)));
    expect(user.bannerUrl).toMatch(new RegExp(`^/uploads/pic-[0-9a-f]{32}\\${ending}$`));
    const response = await load(user.bannerUrl);
    expect(response.headers.get('content-type')).toBe(type);
    expect(response.headers.get('content-security-policy')).toContain('sandbox');
    expect(Buffer.from(await response.arrayBuffer())).toEqual(bytes);
  });

  it.each([
    ['SVG', '<svg xmlns="http://www.w3.org/2000/svg"><script>1</script></svg>', 415],
    ['HTML', '<!doctype html><script>1</script>', 415],
    ['too large', new Uint8Array(20 * 1024 * 1024 + 1), 413],
    ['a few bytes that unpack to 50 megapixels', PHOTO, 413],
  ])('refuse %s', async (_case, content, status) => {
    const names = () => server.uploads().map(({ name }) => name);
    // One of them may be a replaced picture that is just being removed.
    const before = names();
    expect((await anna.call('POST', `/api/users/${anna.id}/avatar`, form('avatar', content))).status).toBe(status);
    expect(names().filter((name) => !before.includes(name))).toEqual([]);
  });

  it('replace each other, for people and rooms', async () => {
    const first = (await boris.post(`/api/users/${boris.id}/avatar`, form('avatar', GIF))).user;
    expect(first.avatarOriginalUrl).toBe(first.avatarUrl);
    const both = form('avatar', GIF);
    // The bytes refused as an avatar are accepted here: `receivePictures` holds only the first
    // field to `MAX_SHOWN_PIXELS`, and later ones to `MAX_PHOTO_PIXELS`.
    both.append('original', new Blob([PHOTO]), 'original.gif');
    const second = (await boris.post(`/api/users/${boris.id}/avatar`, both)).user;
    expect(await (await load(second.avatarOriginalUrl)).text()).toBe(PHOTO);
    expect((await load(first.avatarUrl)).status).toBe(404);

    expect((await boris.call('POST', `/api/rooms/${roomId}/avatar`, form('avatar', GIF))).status).toBe(403);
    const { room } = await anna.post(`/api/rooms/${roomId}/avatar`, form('avatar', GIF));
    expect((await boris.room(roomId)).displayAvatar).toBe(room.displayAvatar);
    expect((await load(room.displayAvatar)).status).toBe(200);
  });
});
