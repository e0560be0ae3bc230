// Only Node's own modules here: this runs before anything is installed.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  accessSync,
  constants,
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findBrowser } from './browser.mjs';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const isWindows = process.platform === 'win32';
const npm = isWindows ? 'npm.cmd' : 'npm';
const inProject = { cwd: root, stdio: 'inherit' };
/** Windows starts npm and the packages' programs only so, and takes a space in their path for its end. */
const inShell = { ...inProject, shell: isWindows };
const pathOfTool = (name) => join('node_modules', '.bin', name);

/** Runs a command in the project; ends this process with its code when it fails. */
export function run(command, args, options = {}) {
  const result = spawnSync(command, args, { ...inProject, ...options });
  if (result.error) throw result.error;
  if (result.signal) process.exit(1);
  if (result.status !== 0) process.exit(result.status ?? 1);
}

/** A program that the project's packages bring. */
export function runTool(name, args) {
  run(pathOfTool(name), args, inShell);
}

/** The same beside other work. Ends this process with its code when it fails. */
export async function startTool(name, args) {
  const tool = spawn(pathOfTool(name), args, inShell);
  const [code] = await once(tool, 'exit');
  if (code !== 0) process.exit(code ?? 1);
}

function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 20 || (major === 20 && minor >= 19)) return;
  console.error(`QEL needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

/** Ends this process when another user owns what it is about to write. */
export function requireRights(...paths) {
  for (const path of paths.map((name) => join(root, name)).filter(existsSync)) {
    try {
      accessSync(path, constants.W_OK);
    } catch {
      console.error(
        `This user may not write to ${path}. Take the project back, as after a start with sudo: sudo chown -R $(id -un) "${root}"`,
      );
      process.exit(1);
    }
  }
}

/** Installs the packages when the lock file changed since the last time. */
export function installPackages() {
  requireNode();
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules', '.qel-installed');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  requireRights('.', 'node_modules');
  console.log('Installing packages…');
  // After Ctrl+C npm still removes what it has begun. Left alone with that, it would spoil the next installation.
  const waitForNpm = () => undefined;
  process.on('SIGINT', waitForNpm);
  run(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], inShell);
  process.off('SIGINT', waitForNpm);
  writeFileSync(stamp, lock);
}

/** Tests drive a real Chromium. On Debian as root it is installed, elsewhere its owner is asked to. */
export function requireBrowser() {
  if (findBrowser()) return;
  const debian = existsSync('/etc/debian_version') && process.getuid?.() === 0;
  if (!debian) {
    console.error('The tests need Chromium or Chrome: install one, or name it in QEL_BROWSER.');
    process.exit(1);
  }
  console.log('Installing Chromium…');
  const quiet = { stdio: ['ignore', 'ignore', 'inherit'], env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  run('apt-get', ['update', '-qq'], quiet);
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-noto-color-emoji'], quiet);
}

/**
 * For programs that run until they are ended. npm passes a signal on to its shell alone, or to nobody, so they notice by
 * themselves that it has gone.
 */
export function endWithNpm() {
  const { ppid: parent } = process;
  const { npm_lifecycle_script: script } = process.env;
  if (!script || isWindows) return;
  const shell = spawnSync('ps', ['-o', 'ppid=,args=', '-p', String(parent)], { encoding: 'utf8' }).stdout;
  // Some shells give their place to the script.
  const npm = shell?.includes(script) ? Number.parseInt(shell, 10) : parent;
  const look = () => {
    if (process.ppid !== parent || !isRunning(npm)) process.kill(process.pid, 'SIGTERM');
  };
  setInterval(look, 500).unref();
}

function isRunning(id) {
  try {
    return process.kill(id, 0);
  } catch (error) {
    return error.code === 'EPERM'; // It is somebody else's.
  }
}

const PAGE_SOURCES = ['src', 'protocol', 'public', 'index.html', 'vite.config.ts', 'scripts', 'package-lock.json'];

const page = join(root, 'dist');
const NEW_PAGE = '.cache/newPage';
const earlierPage = join(root, '.cache', 'earlierPage');

/** Also where a folder can only be copied: from a container's image, to another disk, or while Windows scans its files. */
function replaceFolder(folder, source) {
  const options = { recursive: true, force: true, maxRetries: 10 };
  rmSync(folder, options);
  try {
    renameSync(source, folder);
  } catch {
    cpSync(source, folder, { recursive: true });
    rmSync(source, options);
  }
}

/** Puts the new build in place. The one before stays, since pages that are still open fetch their screens from it. */
function replacePage() {
  const [before, now] = [page, join(root, NEW_PAGE)].map((folder) => join(folder, 'index.html'));
  // It names the code, so a build of the same sources has the same start page.
  if (existsSync(before) && readFileSync(before, 'utf8') !== readFileSync(now, 'utf8'))
    replaceFolder(earlierPage, page);
  replaceFolder(page, join(root, NEW_PAGE));
}

function listFiles(source) {
  if (!statSync(join(root, source)).isDirectory()) return [source];
  const entries = readdirSync(join(root, source), { recursive: true, withFileTypes: true });
  return entries.filter((entry) => entry.isFile()).map((entry) => relative(root, join(entry.parentPath, entry.name)));
}

/** Of the files themselves: a change may stay uncommitted for long, and a downloaded archive has no history at all. */
function fingerprintPage() {
  const hash = createHash('sha256');
  for (const file of PAGE_SOURCES.flatMap(listFiles).sort())
    hash.update(`${file}\0`).update(readFileSync(join(root, file)));
  const { QEL_DEFAULT_SERVER, QEL_RELAY_HOST, QEL_RELAY_USER, QEL_RELAY_CREDENTIAL } = process.env;
  const settings = [QEL_DEFAULT_SERVER, QEL_RELAY_HOST, QEL_RELAY_USER, QEL_RELAY_CREDENTIAL];
  return hash.update(JSON.stringify(settings)).digest('hex');
}

/** Builds the page unless the last build already holds these sources. */
export function buildClient() {
  const fingerprint = fingerprintPage();
  const stamp = join(root, '.cache', 'built');
  if (existsSync(join(page, 'index.html')) && existsSync(stamp) && readFileSync(stamp, 'utf8') === fingerprint) return;
  requireRights('.', 'node_modules', 'dist', '.cache');
  console.log('Building…');
  runTool('vite', ['build', '--logLevel', 'warn', '--outDir', NEW_PAGE, '--emptyOutDir']);
  replacePage();
  writeFileSync(stamp, fingerprint);
}
