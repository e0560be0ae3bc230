import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { connect } from 'node:tls';
import { promisify } from 'node:util';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { launchOptions } from '../scripts/browser.mjs';
import { register } from './testing/people';

const SOURCES = ['protocol', 'public', 'scripts', 'server', 'src', 'index.html', 'vite.config.ts', 'tsconfig.json'];
const MANIFESTS = ['package.json', 'package-lock.json'];

/** A copy of the project: its build must not empty the `dist` that other journeys are using. */
const project = mkdtempSync(join(tmpdir(), 'qel-start-'));
const inProject = {
  cwd: project,
  env: { PATH: process.env.PATH, HOME: project, npm_config_offline: 'true', npm_config_update_notifier: 'false' },
};
let running: ChildProcess | undefined;
let browser: Browser;

beforeAll(async () => {
  mkdirSync(join(project, 'node_modules'));
  for (const name of [...SOURCES, ...MANIFESTS]) cpSync(name, join(project, name), { recursive: true });
  // One link for each package: an installation in the copy would remove the links, and not the packages.
  for (const name of readdirSync('node_modules').filter((name) => name === '.bin' || !name.startsWith('.'))) {
    symlinkSync(join(process.cwd(), 'node_modules', name), join(project, 'node_modules', name));
  }
  // They count as installed, however they came here: a test asks no registry.
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
  writeFileSync(join(project, 'node_modules/.qel-installed'), lock);
  // What an earlier version has built.
  mkdirSync(join(project, 'dist/assets'), { recursive: true });
  writeFileSync(join(project, 'dist/index.html'), '<script src="/assets/index-0z9y.js"></script>');
  writeFileSync(join(project, 'dist/assets/settings-0z9y.js'), 'settings');
  browser = await chromium.launch(launchOptions());
});
afterAll(async () => {
  await browser?.close();
  await signalAll('SIGKILL');
  rmSync(project, { recursive: true, force: true });
});

const npm = (...args: string[]) => promisify(execFile)('npm', args, inProject);

/** Resolves to the first address that it prints for other devices. */
async function npmStart(...options: string[]): Promise<URL> {
  const child = spawn('npm', ['start', '--', ...options], {
    ...inProject,
    detached: true,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  running = child;
  child.once('close', () => (running = undefined));
  for await (const line of createInterface(child.stdout as Readable)) {
    const address = /^On other devices: (.+)/.exec(line)?.[1];
    if (address) return new URL(address);
  }
  throw new Error('npm start ended without an address');
}

/** As a terminal does: to npm and to all that it started. Resolves when the last of them has ended. */
async function signalAll(signal: NodeJS.Signals): Promise<void> {
  if (!running?.pid) return;
  running.stdout?.resume();
  process.kill(-running.pid, signal);
  await once(running, 'close');
}

test('a certificate, npm start, a first account, Ctrl+C', { timeout: 180_000 }, async () => {
  await expect(npm('run', 'certificate', '--', 'https://qel.test')).rejects.toThrow('is not a name');
  const { stdout } = await npm('run', 'certificate', '--', 'qel.test');
  const ca = readFileSync(join(project, 'data/tls/authority.crt'));
  const [advice = 'none'] = /npm start -- .+/.exec(stdout) ?? [];
  await expect(npm('run', 'certificate')).rejects.toThrow(`already has a certificate. To start with it: ${advice}`);

  const advisedOptions = advice.split(' ').slice(3);
  const { hostname, port } = await npmStart(...advisedOptions, '--port', '0');
  expect(hostname).toBe('qel.test');

  // A browser can't be given an authority from here, so Node.js checks the certificate: by name and by address.
  for (const servername of [hostname, undefined]) {
    const socket = connect({ host: '127.0.0.1', port: Number(port), servername, ca });
    await once(socket, 'secureConnect');
    socket.destroy();
  }
  const page = await browser.newPage({ ignoreHTTPSErrors: true, locale: 'ru-RU' });
  const startScript = page.waitForResponse(/\/assets\/index-.*\.js$/);
  await page.goto(`https://127.0.0.1:${port}`);
  expect(await (await startScript).headerValue('content-encoding')).toBe('br');
  await register(page, 'anna');
  // Somebody's page may be open since before the update.
  expect(await page.evaluate(async () => (await fetch('/assets/settings-0z9y.js')).text())).toBe('settings');

  await signalAll('SIGINT');
  // The journal is emptied only when the database is closed in good order.
  expect(statSync(join(project, 'data/qel.db-wal'), { throwIfNoEntry: false })?.size ?? 0).toBe(0);
});
