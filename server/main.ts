import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { type RunningServer, startServer } from './app';
import { publicHostsOf, readTlsFiles } from './base/tls';
import { readMediaHosts } from './media/outbound/mediaHosts';

const root = fileURLToPath(new URL('..', import.meta.url));

const HELP = `QEL: the messenger and its server

  npm start -- [options]

  option              variable         meaning
  --port NUMBER       QEL_PORT         port to listen on (3000)
  --data FOLDER       QEL_DATA         where accounts, messages and files are kept (data)
  --updates FOLDER    QEL_UPDATES      installers and packages that clients update from (updates, in the data folder)
  --dev-code CODE     QEL_DEV_CODE     grants the developer role; without a code nobody gets it
  --tls-cert FILE     QEL_TLS_CERT     certificate for https, which other devices need (npm run certificate makes one)
  --tls-key FILE      QEL_TLS_KEY      the certificate's private key
  --media-hosts LIST  QEL_MEDIA_HOSTS  hosts of the home network that users may play from: names without ports, with commas
  --yt-dlp PROGRAM    QEL_YT_DLP       finds YouTube's streams where its own player fails (yt-dlp)
  --quiet                              print errors only
  --help                               print this

  Update files have the names that public/version.json gives them, and their signatures lie beside them as NAME.sig.
  QEL_BOT_TOKEN may hold the token of a Telegram bot for importing sticker packs.
  QEL_AI_KEY and QEL_AI_WHISPER_KEY may hold the keys of the bots' AI provider and of its speech recognition.

  Calls between networks may need a relay (a TURN server). These three are built into the page, for anybody to read:
  QEL_RELAY_HOST        its name or address, with or without a port (3478)
  QEL_RELAY_USER        the user's name there (qel)
  QEL_RELAY_CREDENTIAL  that user's password; without it no relay is used
`;

const CLOSE_TIME_LIMIT_MS = 5000;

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
      help: { type: 'boolean', default: false },
    },
  });
  return values;
}

function start(options: ReturnType<typeof readOptions>): Promise<RunningServer> {
  const port = Number(options.port);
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
  });
}

function describeAddresses({ url, port, settings }: RunningServer): string {
  const hosts = settings.tls ? publicHostsOf(settings.tls.cert) : [];
  const others = hosts.map((host) => `On other devices: https://${host}:${port}`);
  if (!settings.tls) others.push('Other devices need https: npm run certificate');
  return [`QEL: ${url}`, ...others].join('\n');
}

/** One Ctrl+C arrives several times: from the terminal, and passed on by npm and by the start script. */
function closeOnSignals(server: RunningServer): void {
  let isClosing = false;
  const close = () => {
    if (isClosing) return;
    isClosing = true;
    setTimeout(() => process.exit(1), CLOSE_TIME_LIMIT_MS);
    server.close().finally(() => process.exit(0));
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, close);
}

function explain(error: NodeJS.ErrnoException, port: string): string {
  if (error.code === 'EADDRINUSE') return `Port ${port} is in use. Choose another one: npm start -- --port 3001`;
  if (error.code === 'EACCES' && error.syscall === 'listen')
    return `Port ${port} needs more rights. Choose another one.`;
  return error.message;
}

try {
  const options = readOptions();
  if (options.help) {
    console.log(HELP);
  } else {
    try {
      const server = await start(options);
      closeOnSignals(server);
      if (!options.quiet) console.log(describeAddresses(server));
    } catch (error) {
      throw new Error(explain(error as NodeJS.ErrnoException, options.port));
    }
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
