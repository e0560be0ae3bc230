/*
 * Checks what a reader gets for an attachment whose bytes lie on the cloud disk. The tests move a
 * file to a fake disk, then spoil that disk's answers, its token or the connection, and load the
 * file through its unchanged address. A broken download has to end in 502 or a cut connection, a
 * disconnected disk in 503. The scene's helpers do the moving, so each test only states what goes
 * wrong and what the reader sees.
 */
import type { ServerResponse } from 'node:http';
import { expect, it } from 'vitest';
import { DISK_TOKEN } from '../testing/fakeCloudDisk';
import { register } from '../testing/testPerson';
import { API, hasBytes, startDiskScene } from './testing/diskScene';

/**
 * Connects before it sends, so the file moves without a call of `migrate`. Without the wait for a
 * count of 1, a load could still be answered from the local copy.
 */
async function withMovedFile() {
  const scene = await startDiskScene();
  await scene.connect();
  const file = await scene.sendFile();
  await scene.untilMoved(1);
  return { ...scene, ...file };
}

it('answers for a moved file exactly as it did for the local one', async () => {
  const { anna, server, connect, load, sendFile, untilMoved } = await startDiskScene();
  const { fileUrl } = await sendFile();
  // Of 1000 bytes these ask for all, for ten, for 990 to 999 (the end is cut to the size), for the
  // last seven, for the very last one, and for a start just past the end, which gives 416.
  const ranges = ['0-', '10-19', '990-5000', '-7', '999-999', '1000-'];
  const shown = ['content-length', 'content-range', 'content-type', 'content-security-policy', 'cache-control'];
  async function describeAnswer(answer: Promise<Response>) {
    const response = await answer;
    const bytes = Buffer.from(await response.arrayBuffer()).toString('hex');
    return { status: response.status, headers: shown.map((name) => response.headers.get(name)), bytes };
  }
  const askAll = () =>
    Promise.all(
      [
        load(fileUrl),
        load(fileUrl, {}, 'HEAD'),
        ...ranges.map((range) => load(fileUrl, { range: `bytes=${range}` })),
      ].map(describeAnswer),
    );

  // Has to be collected before the disk is connected: the same eight requests are compared with it
  // after the move.
  const local = await askAll();
  await connect();
  await anna.post(`${API}/migrate`);
  await untilMoved(1);
  expect(local.map(({ status }) => status)).toEqual([200, 200, 206, 206, 206, 206, 206, 416]);
  expect(await askAll()).toEqual(local);

  const stranger = await register(server, 'stranger');
  expect((await stranger.call('GET', fileUrl)).status).toBe(403);
  stranger.leave();
});

it('never passes the whole file on as a range', async () => {
  const { disk, fileUrl, load } = await withMovedFile();
  disk.behaviour.ignoresRanges = true;
  expect((await load(fileUrl, { range: 'bytes=10-19' })).status).toBe(502);
});

it.each<[string, (response: ServerResponse) => unknown]>([
  [
    'breaks off before its first byte',
    (response) => response.socket?.end('HTTP/1.1 200 OK\r\nContent-Length: 1000\r\n\r\n'),
  ],
  ['ends early without naming a length', (response) => response.writeHead(200).end('<html>')],
  ['is too long without naming a length', (response) => response.writeHead(200).end('x'.repeat(5000))],
])('fails the reader at once when the download %s', async (_what, answer) => {
  const { disk, fileUrl, load } = await withMovedFile();
  // Set only after the move, so it spoils the reader's download and not the steps that brought the
  // file there.
  disk.behaviour.answers.get = answer;
  // Once bytes have gone out, only a cut connection can tell.
  const outcome = await load(fileUrl)
    .then(async (response) => `${response.status} ${await response.text()}`)
    .catch(() => 'cut');
  expect(outcome).toMatch(/^502 .*Яндекс|^cut$/);
});

it('answers 503 while the disk is disconnected, and with the file afterwards', async () => {
  const { anna, boris, bytes, fileUrl, connect, load, status } = await withMovedFile();
  await anna.post(`${API}/disconnect`);
  expect(await status()).toMatchObject({ connected: false, enabled: false, hasOAuthToken: false, accountLogin: '' });
  expect((await boris.call('GET', fileUrl)).status).toBe(503);
  await connect();
  expect(await hasBytes(await load(fileUrl), bytes)).toBe(true);
});

it('does not sign the reader out when the provider refuses the token', async () => {
  const { boris, disk, fileUrl, status } = await withMovedFile();
  // The refusal disconnects the disk, and `sendMovedFile` then answers 503 in place of the
  // provider's error.
  disk.tokens.delete(DISK_TOKEN);
  expect((await boris.call('GET', fileUrl)).status).toBe(503);
  expect(await status()).toMatchObject({ connected: false, lastError: expect.stringContaining('не принял токен') });
});
