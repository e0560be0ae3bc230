/*
 * Runs the server and the npm scripts as real child processes and judges them from outside, by
 * exit codes, output, HTTP answers and the files they leave. The run helper starts server/main.ts
 * on one shared temporary folder; start waits for the address it prints, while refusalOf expects
 * it to exit with a complaint. Script paths are relative, so the tests need the project's root as
 * working directory.
 */
import { type ChildProcess, type SpawnOptionsWithoutStdio, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { afterEach, expect, it } from 'vitest';
import { findOwnPort } from './testing/ownPort';
import { Device, register } from './testing/testPerson';
import type { TestServer } from './testing/testServer';

/**
 * The path is chosen once, but the folder is removed after each test. Later tests create it
 * themselves or leave that to the server.
 */
const data = mkdtempSync(join(tmpdir(), 'qel-main-'));
const children: ChildProcess[] = [];
afterEach(() => {
  for (const child of children.splice(0)) child.kill('SIGKILL');
  rmSync(data, { recursive: true, force: true });
});

function run(options: string[], user: SpawnOptionsWithoutStdio = {}): ChildProcess {
  // For a repeated option parseArgs takes the last value, so a test can still name another --data.
  const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts', '--data', data, ...options], user);
  children.push(child);
  return child;
}

/** The first line says where to go. */
async function start(port?: number): Promise<{ child: ChildProcess; server: TestServer }> {
  // A given port lets a second server take the address of the one that was killed.
  const child = run(['--port', `${port ?? (await findOwnPort())}`]);
  const [line] = await once(createInterface(child.stdout as NodeJS.ReadableStream), 'line');
  const url = String(line).match(/http:\/\/localhost:\d+$/)?.[0] ?? '';
  return { child, server: { url } as TestServer };
}

it('keeps everything it has confirmed when it is killed', async () => {
  const first = await start();
  const port = Number(new URL(first.server.url).port);
  const anna = await register(first.server, 'anna');
  const { room } = await anna.post('/api/rooms/create', { name: 'x', type: 'text', encryptedCode: 'secret' });
  const body = { fileSize: 20, encryptedSize: 100, totalChunks: 2 };
  const { uploadId } = await anna.post('/api/upload/init', body);
  await anna.call('PUT', `/api/upload/chunk/${uploadId}/0`, Buffer.from('a'.repeat(60)));

  const confirmed: string[] = [];
  const writing = (async () => {
    for (let i = 0; ; i++) {
      const message = { roomId: room.id, senderId: anna.id, type: 'text', text: `${i}` };
      // The end of the connection also ends the wait for an answer.
      if ((await anna.emit('message:send', message)).ok) confirmed.push(`${i}`);
      // The loop runs on after the kill, so that the server dies while messages are still
      // arriving.
      if (i === 100) first.child.kill('SIGKILL');
    }
  })().catch(() => {});
  await once(first.child, 'exit');
  anna.leave();
  await writing;

  const second = await start(port);
  const back = new Device(second.server, anna.user, anna.token);
  const { messages } = await back.get(`/api/rooms/${room.id}/messages?limit=200`);
  expect(confirmed.length).toBeGreaterThan(99);
  // The server may hold more than was confirmed: a message can be stored and its answer lost.
  expect(messages.map(({ text }: { text: string }) => text)).toEqual(expect.arrayContaining(confirmed));
  // The second server goes on at byte 60, where the first one stopped; 60 and 40 make the
  // announced 100.
  await back.call('PUT', `/api/upload/chunk/${uploadId}/1`, Buffer.from('b'.repeat(40)));
  const { fileUrl } = await back.post(`/api/upload/complete/${uploadId}`);
  const file = await fetch(second.server.url + fileUrl, { headers: { authorization: `Bearer ${anna.token}` } });
  expect(await file.text()).toBe('a'.repeat(60) + 'b'.repeat(40));
  back.leave();
});

it.each(['SIGTERM', 'SIGHUP'] as const)('closes in order on %s', async (signal) => {
  const { child } = await start();
  child.kill(signal);
  // Code 0 without a signal name means that the process left through its own handler.
  expect(await once(child, 'exit')).toEqual([0, null]);
  // What a killed server leaves in the journal, the next one reads: here there is nothing.
  expect(statSync(join(data, 'qel.db-wal')).size).toBe(0);
});

it.each(['SIGTERM', 'SIGHUP'] as const)('npm start ends with npm, which keeps a %s to itself', async (signal) => {
  // The interval keeps the script alive until something ends it. Its output comes last, so the
  // handlers are in place when the test sees it.
  const script = `import { endWithNpm } from ${JSON.stringify(pathToFileURL('scripts/setup.mjs'))};
    endWithNpm();
    process.on('SIGTERM', () => process.exit());
    setInterval(() => {}, 1000);
    console.log('running');`;
  mkdirSync(data, { recursive: true });
  writeFileSync(join(data, 'wait.mjs'), script);
  writeFileSync(join(data, 'package.json'), '{ "scripts": { "start": "node wait.mjs" } }');
  const npm = spawn('npm', ['--silent', 'start'], { cwd: data });
  children.push(npm);
  // Collecting has to begin before the wait for the first output, or that output would be missed.
  const output = text(npm.stdout);
  await once(npm.stdout, 'data');
  npm.kill(signal);
  // Whoever still runs keeps it open.
  expect(await output).toBe('running\n');
});

it('Ctrl+C during the installation ends npm start once npm has removed what it had begun', async () => {
  mkdirSync(join(data, 'scripts'), { recursive: true });
  for (const name of ['setup.mjs', 'browser.mjs']) copyFileSync(join('scripts', name), join(data, 'scripts', name));
  const start = join(data, 'scripts', 'start.mjs');
  writeFileSync(start, `import { installPackages } from './setup.mjs'; installPackages();`);
  writeFileSync(join(data, 'package-lock.json'), '');
  // This script is found as npm because its folder comes first in PATH. After the interrupt it
  // takes half a second to make the folder, which is there at the end only if the parent waited. A
  // shell runs a trap once its current command is over, hence the short sleeps.
  const npm = `#!/bin/sh
    trap 'sleep 0.5; mkdir removed; exit 1' INT
    echo busy
    for second in 1 2 3 4 5 6 7 8 9; do sleep 1; done`;
  writeFileSync(join(data, 'npm'), npm, { mode: 0o755 });
  const env = { PATH: `${data}:${process.env.PATH}` };
  // A detached child leads its own process group. The negative pid below signals that whole group,
  // as a terminal does, and spares the test runner.
  const child = spawn(process.execPath, [start], { env, detached: true });
  children.push(child);
  for await (const line of createInterface(child.stdout)) if (line === 'busy') break;
  process.kill(-Number(child.pid), 'SIGINT');
  // The elements are evaluated in order, so the folder is looked for only after the exit.
  expect([await once(child, 'exit'), existsSync(join(data, 'removed'))]).toEqual([[1, null], true]);
});

/** The one line with which a server refuses to start. */
async function refusalOf(options: string[] = [], user?: SpawnOptionsWithoutStdio): Promise<string> {
  const child = run(['--port', '0', ...options], user);
  // A server that does start prints its address and is killed for it, so the test fails at the
  // exit code and doesn't hang.
  child.stdout?.once('data', () => child.kill());
  const [complaint, [exitCode]] = await Promise.all([text(child.stderr as Readable), once(child, 'exit')]);
  // Exactly one line that isn't empty: a stack trace would fail here.
  expect([exitCode, complaint]).toEqual([1, expect.stringMatching(/^.+\n$/)]);
  return complaint;
}

it('leaves the port and the data folder of a running server alone', async () => {
  const { port } = new URL((await start()).server.url);
  // This start shares only the folder with the running server, and the next one only the port, so
  // each complaint has a single cause.
  expect(await refusalOf()).toContain(`${data} is in use`);
  expect(await refusalOf(['--port', port, '--data', join(data, 'other')])).toContain(`Port ${port} is in use`);
});

const nobody = { uid: 65_534, gid: 65_534 };
/**
 * Only root can start a child as another user. The trial listing also shows whether that user can
 * read the server's sources.
 */
const canBeNobody = process.getuid?.() === 0 && spawnSync('ls', ['server'], nobody).status === 0;

it.runIf(canBeNobody)('takes no folder in which another user has a file', async () => {
  mkdirSync(data, { recursive: true });
  chownSync(data, nobody.uid, nobody.gid);
  // The test runs as root, so this file is root's although the folder was given away.
  writeFileSync(join(data, 'qel.lock'), '');
  expect(await refusalOf([], nobody)).toMatch(/qel\.lock.*sudo chown/);
});

// In the last case the certificate file is of the wrong kind too, yet the key's folder is what
// must be named.
it.each([
  ['missing', 'missing.pem', 'package.json', /--tls-cert.*missing\.pem/],
  ['of another kind', 'package.json', 'package.json', /--tls-cert.*package\.json/],
  ['a folder', 'package.json', 'server', /--tls-key.*server/],
])('names the option whose file is %s', async (_case, cert, key, expected) => {
  expect(await refusalOf(['--tls-cert', cert, '--tls-key', key])).toMatch(expected);
});
