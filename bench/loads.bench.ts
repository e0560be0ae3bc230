import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { startServerProcess } from '../e2e/testing/session/serverProcess';
import { fileForm } from '../server/testing/stickerFiles';
import { register } from '../server/testing/testPerson';
import type { Announced, Load } from './loads.process';
import { report } from './page';
import { processMemory } from './processMemory';

const LOADS: Record<Load, string> = {
  // First, while the server has no other garbage in its memory.
  bodies: 'somebody begins large requests and ends none',
  signals: 'somebody sends much to a device that reads nothing',
  party: 'somebody floods a large watch party',
  lists: 'somebody asks for a long list of rooms, again and again',
  passwords: 'twenty addresses try passwords',
};
const QUIET_MS = 3000;
const INTERVAL_MS = 20;

const folder = mkdtempSync(join(tmpdir(), 'qel-loads-'));
const server = await startServerProcess(folder);

/** How long requests for a small file take. They don't wait for each other: people who are held up count as well. */
async function timeRequests(token: string, fileUrl: string, end: Promise<unknown>) {
  const timeOne = async () => {
    const start = performance.now();
    const answer = await fetch(server.url + fileUrl, { headers: { authorization: `Bearer ${token}` } });
    await answer.arrayBuffer();
    return performance.now() - start;
  };
  const requests: Promise<number>[] = [];
  const timer = setInterval(() => requests.push(timeOne()), INTERVAL_MS);
  await end;
  clearInterval(timer);
  const times = (await Promise.all(requests)).sort((a, b) => a - b);
  return { median: times[Math.floor(times.length / 2)] ?? 0, longest: times.at(-1) ?? 0 };
}

const memory = () => processMemory(server.pid);

/** The most until then. */
async function watchMemory(end: Promise<unknown>): Promise<number> {
  let most = 0;
  const timer = setInterval(async () => {
    most = Math.max(most, await memory());
  }, 500);
  await end;
  clearInterval(timer);
  return most;
}

try {
  const anna = await register(server, 'anna');
  const { fileUrl } = await anna.post('/api/upload', fileForm('file', 'a small file'));
  await timeRequests(anna.token, fileUrl, sleep(500));
  for (const [load, words] of Object.entries(LOADS)) {
    const quiet = await timeRequests(anna.token, fileUrl, sleep(QUIET_MS));
    const other = fork(fileURLToPath(new URL('./loads.process.ts', import.meta.url)), [server.url, load]);
    const over = once(other, 'exit');
    const before = await memory();
    const [announced]: (Announced | null)[] = await Promise.race([once(other, 'message'), over.then(() => [null])]);
    const [loaded, most] = await Promise.all([timeRequests(anna.token, fileUrl, over), watchMemory(over)]);
    if (other.exitCode !== 0) throw new Error(`The load "${load}" has failed.`);
    console.log(`  ${quiet.median.toFixed(1)} ms on the quiet server, ${loaded.median.toFixed(1)} ms under the load`);
    report(`a small request while ${words}, against the quiet server`, loaded.median / quiet.median, { atMost: 10 });
    report('the longest of them, in seconds', loaded.longest / 1000, { atMost: 1 });
    if (!announced) continue;
    const { requests, bytesEach } = announced;
    report('memory for each connection, against the length of its request', (most - before) / requests / bytesEach, {
      atMost: 0.1,
    });
  }
  anna.leave();
} finally {
  await server.kill();
  rmSync(folder, { recursive: true, force: true });
}
