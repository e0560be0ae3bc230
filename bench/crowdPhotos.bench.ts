import { once } from 'node:events';
import { mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { Agent, get, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { startServerProcess } from '../e2e/testing/session/serverProcess';
import { uploadFolder } from '../server/files/files';
import { fileForm } from '../server/testing/stickerFiles';
import { makeGroup, register } from '../server/testing/testPerson';
import { report } from './page';
import { processMemory } from './processMemory';

/** A school: all behind one address, and on one slow line. */
const DEVICES = 50;
const NEWCOMERS = 10;
/** Browsers open as many connections. */
const PHOTOS_EACH = 6;
/** More than the system takes off the server's hands, so that each download lasts until its device reads. */
const PHOTO_BYTES = 6 * 1024 * 1024;

const folder = mkdtempSync(join(tmpdir(), 'qel-crowd-'));
const server = await startServerProcess(folder);
const agent = new Agent({ keepAlive: false });

async function ask(path: string, token = ''): Promise<IncomingMessage> {
  const headers = token ? { authorization: `Bearer ${token}` } : {};
  const [answer] = await once(get(server.url + path, { agent, headers }), 'response');
  return answer;
}

async function isWhole(answer: IncomingMessage): Promise<boolean> {
  let size = 0;
  for await (const piece of answer) size += piece.length;
  return answer.statusCode === 200 && size === PHOTO_BYTES;
}

try {
  const anna = await register(server, 'anna');
  const roomId = await makeGroup(anna);
  const { fileUrl } = await anna.post('/api/upload', fileForm('file', 'a photo'));
  truncateSync(join(uploadFolder({ dataFolder: folder }), basename(fileUrl)), PHOTO_BYTES);
  await anna.send(roomId, 'x', { type: 'file', fileUrl });

  const before = await processMemory(server.pid);
  const photos = await Promise.all(Array.from({ length: DEVICES * PHOTOS_EACH }, () => ask(fileUrl, anna.token)));
  const pages = await Promise.all(Array.from({ length: NEWCOMERS }, () => ask('/api/health')));
  const growth = (await processMemory(server.pid)) - before;
  const answered = pages.filter((answer) => answer.resume().statusCode === 200);
  const arrived = (await Promise.all(photos.map(isWhole))).filter(Boolean);
  report(`photos that ${DEVICES} devices behind one address get, of all they ask for`, arrived.length / photos.length, {
    atLeast: 1,
  });
  report('newcomers behind the same address who are answered meanwhile', answered.length / NEWCOMERS, { atLeast: 1 });
  report('memory for each download that waits for its device, in MiB', growth / photos.length / 2 ** 20, {
    atMost: 0.8,
  });
  anna.leave();
} finally {
  await server.kill();
  rmSync(folder, { recursive: true, force: true });
}
