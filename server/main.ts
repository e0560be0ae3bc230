import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { type RunningServer, startServer } from './app';
import { readTlsFiles } from './base/tls';
import { readMediaHosts } from './media/outbound/mediaHosts';

const root = fileURLToPath(new URL('..', import.meta.url));

const HELP = `QEL: the messenger and its server

  npm start -- [options]

  option              variable         meaning
  --port NUMBER       QEL_PORT         port to listen on (3000)
  --data FOLDER       QEL_DATA         where accounts, messages and files are kept (data)
  --dev-code CODE     QEL_DEV_CODE     grants the developer role; without a code nobody gets it
  --tls-cert FILE     QEL_TLS_CERT     certificate for https, which other devices need
  --tls-key FILE      QEL_TLS_KEY      the certificate's private key
  --media-hosts LIST  QEL_MEDIA_HOSTS  hosts of the home network that users may play from: names without ports, with commas
  --yt-dlp PROGRAM    QEL_YT_DLP       finds YouTube's streams where its own player fails (yt-dlp)
  --quiet                              print errors only
  --help                               print this

  QEL_BOT_TOKEN may hold the token of a Telegram bot for importing sticker packs.
`;

function readOptions() {
  const { env } = process;
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: env.QEL_PORT || '3000' },
      data: { type: 'string', default: env.QEL_DATA || join(root, 'data') },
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
    devCode: options['dev-code'],
    botToken: process.env.QEL_BOT_TOKEN?.trim(),
    tls: readTlsFiles(options['tls-cert'], options['tls-key']),
    mediaHosts: readMediaHosts(options['media-hosts']),
    ytDlp: options['yt-dlp'] || undefined,
    page: join(root, 'dist'),
    precompress: true,
  });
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
      if (!options.quiet) console.log(`QEL: ${server.url}`);
      for (const signal of ['SIGINT', 'SIGTERM'] as const) {
        process.once(signal, () => server.close().finally(() => process.exit(0)));
      }
    } catch (error) {
      throw new Error(explain(error as NodeJS.ErrnoException, options.port));
    }
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
