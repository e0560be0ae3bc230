import { type Stats, statSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { basename, extname, join, posix } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { EMBED_ORIGINS } from '../protocol/media/links';
import type { Server } from './base/context';

/** The loader and what it loads. Never the whole host: other addresses there answer with code of the caller's choice. */
const YOUTUBE_PLAYER_SCRIPTS = ['https://www.youtube.com/iframe_api', 'https://www.youtube.com/s/player/'];

/** What the page may do. Documents opened from object URLs inherit it: a received file can't run as the app. */
const POLICY: Record<string, string[]> = {
  'default-src': ["'self'"],
  'script-src': ["'self'", "'wasm-unsafe-eval'", ...YOUTUBE_PLAYER_SCRIPTS],
  'worker-src': ["'self'", 'blob:'],
  'style-src': ["'self'"],
  // Components set positions and sizes there.
  'style-src-attr': ["'unsafe-inline'"],
  // The server that a user names may be another one than the page's.
  'connect-src': ["'self'", 'blob:', 'data:', 'http:', 'https:', 'ws:', 'wss:'],
  'img-src': ["'self'", 'blob:', 'data:', 'http:', 'https:'],
  'media-src': ["'self'", 'blob:', 'data:', 'http:', 'https:'],
  'font-src': ["'self'", 'data:'],
  'frame-src': ["'self'", ...Object.values(EMBED_ORIGINS)],
  'frame-ancestors': ["'self'"],
  'object-src': ["'none'"],
  'base-uri': ["'none'"],
  'form-action': ["'self'"],
};

const headersFor = (policy: typeof POLICY) => ({
  'content-security-policy': Object.entries(policy)
    .map(([directive, sources]) => `${directive} ${sources.join(' ')}`)
    .join('; '),
  'referrer-policy': 'strict-origin-when-cross-origin',
});

const PAGE_HEADERS = headersFor(POLICY);

/** The shells bring their own copy of the client, and frame this page to show YouTube's player. */
const BRIDGE_PAGE = '/yt-embed.html';
const SHELL_ORIGINS = ['https://localhost', 'http://localhost', 'capacitor://localhost', 'file:'];
const BRIDGE_HEADERS = headersFor({ ...POLICY, 'frame-ancestors': ["'self'", ...SHELL_ORIGINS] });

const TEXT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.svg': 'image/svg+xml; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
};

/** Every newcomer waits for this script, so it is worth the slowest compression: that saves another 5 %. */
const isStartScript = (path: string) => /^index-.*\.js$/.test(basename(path));

const COMPRESSIONS = {
  br: (text: Buffer, path: string) =>
    promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: isStartScript(path) ? 11 : 9 } }),
  gzip: (text: Buffer) => promisify(gzip)(text, { level: 9 }),
};

const ENCODINGS = ['br', 'gzip'] as const;

const NO_SUCH_FILE = ['ENOENT', 'ENOTDIR', 'ENAMETOOLONG'];

/** Serves the built client. */
export function page({ http, settings }: Server): void {
  const folder = settings.page;
  if (!folder) return;
  /** Compressed once for each version of a file. */
  const compressed = new Map<string, Promise<Buffer>>();
  // Best effort: what is not ready is compressed when it is asked for.
  if (settings.precompress) precompress(join(folder, 'assets')).catch(() => {});

  http.get<{ Params: { '*': string } }>('/*', { config: { open: true } }, async (request, reply) => {
    const path = wantedFile(request);
    const file = path && findFile(join(folder, path));
    if (!path || !file) return reply.callNotFound();

    const type = TEXT_TYPES[extname(path)];
    reply.headers(path === BRIDGE_PAGE ? BRIDGE_HEADERS : PAGE_HEADERS);
    // Names of built assets change with their content.
    const isAsset = path.startsWith('/assets/');
    reply.header('cache-control', isAsset ? 'public, max-age=31536000, immutable' : 'no-cache');
    if (!type) return reply.sendFile(path, folder, { cacheControl: false });
    return sendText(request, reply, join(folder, path), file, type);
  });

  async function sendText(request: FastifyRequest, reply: FastifyReply, path: string, file: Stats, type: string) {
    const accepted = String(request.headers['accept-encoding'] ?? '');
    const encoding = ENCODINGS.find((name) => new RegExp(`\\b${name}\\b`).test(accepted));
    const etag = `W/"${versionOf(file)}"`;
    reply.headers({ etag, vary: 'accept-encoding' }).type(type);
    if (request.headers['if-none-match'] === etag) return reply.code(304).send();
    if (!encoding || settings.uncompressed) return reply.send(await readFile(path));
    return reply.header('content-encoding', encoding).send(await compress(path, file, encoding));
  }

  function compress(path: string, file: Stats, encoding: keyof typeof COMPRESSIONS): Promise<Buffer> {
    const key = `${encoding} ${versionOf(file)} ${path}`;
    const ready = compressed.get(key) ?? readFile(path).then((text) => COMPRESSIONS[encoding](text, path));
    compressed.set(key, ready);
    return ready;
  }

  /** The start script and the runtime that cuts stickers are slow to compress, and nobody should wait for that. */
  async function precompress(assets: string): Promise<void> {
    const paths = (await readdir(assets)).map((name) => join(assets, name));
    for (const path of [...paths.filter(isStartScript), ...paths.filter((path) => path.endsWith('.wasm'))]) {
      for (const encoding of ENCODINGS) await compress(path, statSync(path), encoding);
    }
  }
}

const versionOf = (file: Stats) => `${file.size.toString(36)}-${Math.floor(file.mtimeMs).toString(36)}`;

/** The start page for addresses of the app itself; a missing file stays missing. */
function wantedFile(request: FastifyRequest<{ Params: { '*': string } }>): string | null {
  // Backslashes first: turned into slashes afterwards, "..\" would lead out of the folder.
  const path = posix.normalize(`/${request.params['*']}`.replaceAll('\\', '/'));
  if (/^\/(api|uploads|socket\.io)(\/|$)/.test(path) || path.includes('\0')) return null;
  return extname(path) === '' ? '/index.html' : path;
}

function findFile(path: string): Stats | null {
  try {
    const found = statSync(path);
    return found.isFile() ? found : null;
  } catch (error) {
    if (NO_SUCH_FILE.includes((error as NodeJS.ErrnoException).code ?? '')) return null;
    throw error;
  }
}
