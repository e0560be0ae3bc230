/*
 * Starts the server from the command line. Options and environment variables go through
 * readOptions and start into startServer; once that has resolved, signals are tied to an orderly
 * close, certificate renewals are followed if TLS is on, and the addresses are printed unless
 * --quiet is given. A failure on the way ends as a message on stderr and exit code 1.
 */
import type { Server } from 'node:https';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { type RunningServer, startServer } from './app';
import { isDiskFull } from './base/refusal';
import { followRenewals, publicHostsOf, readTlsFiles } from './base/tls';
import { readMediaHosts } from './media/outbound/mediaHosts';

/**
 * The folder above server/, whatever the working directory is.
 */
const root = fileURLToPath(new URL('..', import.meta.url));

const CLOSE_TIME_LIMIT_MS = 5000;

/**
 * An option wins over its variable, and that over the fixed default. With || an empty QEL_PORT or
 * QEL_DATA falls back as well.
 */
function readOptions() {
  const { env } = process;
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: env.QEL_PORT || '3000' },
      data: { type: 'string', default: env.QEL_DATA || join(root, 'data') },
      updates: { type: 'string', default: env.QEL_UPDATES },
      'dev-code': { type: 'string', default: env.QEL_DEV_CODE },
      'tls-cert': { type: 'string', default: env.QEL_TLS_CERT },
      'tls-key': { type: 'string', default: env.QEL_TLS_KEY },
      'media-hosts': { type: 'string', default: env.QEL_MEDIA_HOSTS },
      'yt-dlp': { type: 'string', default: env.QEL_YT_DLP },
      quiet: { type: 'boolean', default: false },
    },
  });
  return values;
}

function start(options: ReturnType<typeof readOptions>): Promise<RunningServer> {
  const port = Number(options.port);
  // Port 0 is allowed and lets the system pick a free one, while "80.5" and "abc" are refused.
  if (!Number.isInteger(port) || port < 0 || port > 65535) throw new Error(`"${options.port}" is not a port.`);
  return startServer({
    port,
    dataFolder: resolve(options.data),
    updatesFolder: options.updates ? resolve(options.updates) : undefined,
    devCode: options['dev-code'],
    botToken: process.env.QEL_BOT_TOKEN?.trim(),
    aiApiKey: process.env.QEL_AI_KEY?.trim(),
    aiWhisperApiKey: process.env.QEL_AI_WHISPER_KEY?.trim(),
    tls: readTlsFiles(options['tls-cert'], options['tls-key']),
    mediaHosts: readMediaHosts(options['media-hosts']),
    ytDlp: options['yt-dlp'] || undefined,
    page: join(root, 'dist'),
    earlierPage: join(root, '.cache', 'earlierPage'),
  });
}

/**
 * The local address has to stay at the end of the first line, where the tests read it.
 */
function describeAddresses({ url, port, settings }: RunningServer): string {
  const hosts = settings.tls ? publicHostsOf(settings.tls.cert) : [];
  const others = hosts.map((host) => `On other devices: https://${host}:${port}`);
  if (!settings.tls) others.push('Other devices need https: npm run certificate');
  return [`QEL: ${url}`, ...others].join('\n');
}

/** One Ctrl+C arrives several times: from the terminal, and passed on by npm. */
function closeOnSignals(server: RunningServer): void {
  let isClosing = false;
  const close = () => {
    if (isClosing) return;
    isClosing = true;
    // Should closing hang, the process still ends after five seconds, with code 1.
    setTimeout(() => process.exit(1), CLOSE_TIME_LIMIT_MS);
    server.close().finally(() => process.exit(0));
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, close);
}

/**
 * EACCES can come from listening or from a file, so the syscall and the path tell which advice
 * fits. Other errors keep their own message.
 */
function explain(error: NodeJS.ErrnoException, { port, data }: ReturnType<typeof readOptions>): string {
  if (isDiskFull(error))
    return `The disk is full. Free some space for ${resolve(data)}, or name another folder with --data.`;
  if (error.code === 'EADDRINUSE') return `Port ${port} is in use. Choose another one: npm start -- --port 3001`;
  if (error.code === 'EACCES' && error.syscall === 'listen')
    return `Port ${port} needs more rights. Choose another one.`;
  if (error.code === 'EACCES' && error.path)
    return `This user may not use ${error.path}. Name another folder with --data, or take it back, as after a start with sudo: sudo chown -R $(id -un) "${resolve(data)}"`;
  return error.message;
}

try {
  const options = readOptions();
  // explain needs the options, so errors in reading them are left to the outer catch.
  try {
    const server = await start(options);
    closeOnSignals(server);
    if (server.settings.tls) followRenewals(server.http.server as Server, options['tls-cert'], options['tls-key']);
    if (!options.quiet) console.log(describeAddresses(server));
  } catch (error) {
    throw new Error(explain(error as NodeJS.ErrnoException, options));
  }
} catch (error) {
  console.error((error as Error).message);
  // Unlike process.exit, this lets pending output be written before the process ends.
  process.exitCode = 1;
}
