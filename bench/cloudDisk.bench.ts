import { fork } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { YaDiskStatus } from '../protocol/cloudDisk';
import { QEL2_CHUNK_OVERHEAD, QEL2_CHUNK_PLAIN_SIZE, QEL2_HEADER_BYTES } from '../protocol/limits';
import { DISK_TOKEN, startFakeCloudDisk } from '../server/testing/fakeCloudDisk';
import { type Device, makeGroup, signIn, verifiers } from '../server/testing/testPerson';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';

const MIB = 2 ** 20;
const FILE_BYTES = 1024 * MIB;

// The server runs in a second process, so that its memory is its own.
const [, , diskSettings] = process.argv;
await (diskSettings ? runServer(diskSettings) : measure());

async function runServer(settings: string): Promise<void> {
  const accounts = [{ username: 'anna', isDev: true, authHash: verifiers('пароль').authHash }];
  const server = await startTestServer({ ...JSON.parse(settings), accounts });
  process.on('message', () => process.send?.(process.memoryUsage.rss()));
  process.once('disconnect', () => server.close().finally(() => process.exit()));
  process.send?.(server.url);
}

async function measure(): Promise<void> {
  const disk = await startFakeCloudDisk();
  const server = fork(fileURLToPath(import.meta.url), [JSON.stringify(disk.settings)]);
  const [url] = (await once(server, 'message')) as [string];
  const anna = await signIn({ url }, 'anna');
  const { fileUrl, digest } = await upload(anna);
  await anna.send(await makeGroup(anna), '', { type: 'file', fileUrl });
  await anna.post('/api/dev/yadisk/config', { oauthToken: DISK_TOKEN, enabled: true });

  async function memory(): Promise<number> {
    server.send('memory');
    return (await once(server, 'message'))[0] / MIB;
  }

  const before = await memory();
  async function growthDuring(work: Promise<unknown>): Promise<number> {
    let most = before;
    const done = work.then(() => true);
    while (!(await Promise.race([done, sleep(20)]))) most = Math.max(most, await memory());
    return most - before;
  }

  report('growth of the server while 1 GiB moves to the disk, in MiB', await growthDuring(move(anna)), { atMost: 128 });

  const [response] = await once(get(url + fileUrl, { headers: { authorization: `Bearer ${anna.token}` } }), 'response');
  // The disk could send everything while the reader takes nothing.
  report('growth of the server while the reader pauses, in MiB', await growthDuring(sleep(3000)), { atMost: 128 });
  const growth = await growthDuring(readBack(response, digest));
  report('growth of the server while 1 GiB is read back, in MiB', growth, { atMost: 128 });

  anna.leave();
  server.disconnect();
  await disk.close();
}

async function upload(sender: Device): Promise<{ fileUrl: string; digest: string }> {
  const totalChunks = FILE_BYTES / QEL2_CHUNK_PLAIN_SIZE;
  const encryptedSize = FILE_BYTES + QEL2_HEADER_BYTES + totalChunks * QEL2_CHUNK_OVERHEAD;
  const { uploadId } = await sender.post('/api/upload/init', { fileSize: FILE_BYTES, encryptedSize, totalChunks });
  const hash = createHash('sha256');
  for (let index = 0; index < totalChunks; index += 1) {
    const chunk = randomBytes(QEL2_CHUNK_PLAIN_SIZE + QEL2_CHUNK_OVERHEAD + (index === 0 ? QEL2_HEADER_BYTES : 0));
    hash.update(chunk);
    await sender.call('PUT', `/api/upload/chunk/${uploadId}/${index}`, chunk);
  }
  const { fileUrl } = await sender.post(`/api/upload/complete/${uploadId}`);
  return { fileUrl, digest: hash.digest('hex') };
}

async function move(developer: Device): Promise<void> {
  await developer.post('/api/dev/yadisk/migrate');
  for (;;) {
    const { stats, lastError }: YaDiskStatus = await developer.get('/api/dev/yadisk/status');
    if (lastError) throw new Error(lastError);
    if (stats.cloudCount === 1) return;
    await sleep(200);
  }
}

async function readBack(response: IncomingMessage, digest: string): Promise<void> {
  const hash = createHash('sha256');
  for await (const piece of response) hash.update(piece);
  if (hash.digest('hex') !== digest) throw new Error('Other bytes came back than were sent');
}
