import { statSync } from 'node:fs';
import { extname, join, posix } from 'node:path';
import files from '@fastify/static';
import type { FastifyRequest } from 'fastify';
import { EMBED_ORIGINS } from '../protocol/media/links';
import type { Server } from './base/context';

/** The loader and what it loads. Never the whole host: other addresses there answer with code of the caller's choice. */
const YOUTUBE_PLAYER_SCRIPTS = ['https://www.youtube.com/iframe_api', 'https://www.youtube.com/s/player/'];

/** Where some services' players redirect to. Only these and `EMBED_ORIGINS` may be framed. */
const MOVED_PLAYERS = ['https://vk.ru', 'https://vkvideo.ru', 'https://geo.dailymotion.com'];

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
  'frame-src': ["'self'", ...Object.values(EMBED_ORIGINS), ...MOVED_PLAYERS],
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

const NO_SUCH_FILE = ['ENOENT', 'ENOTDIR', 'ENAMETOOLONG'];

/** Serves the built client. */
export function page({ http, settings }: Server): void {
  if (!settings.page) return;
  const folders = [settings.page, settings.earlierPage].filter((folder) => folder !== undefined);
  // In a scope of its own: only these folders have the compressed copies that the build leaves beside its files.
  http.register(async (scope) => {
    scope.register(files, { serve: false, preCompressed: true, cacheControl: false });

    scope.get<{ Params: { '*': string } }>('/*', { config: { open: true } }, (request, reply) => {
      const path = wantedFile(request);
      const folder = path && folders.find((one) => isFile(join(one, path)));
      if (!folder) return reply.callNotFound();

      reply.headers(path === BRIDGE_PAGE ? BRIDGE_HEADERS : PAGE_HEADERS);
      // Names of built assets change with their content.
      const isAsset = path.startsWith('/assets/');
      reply.header('cache-control', isAsset ? 'public, max-age=31536000, immutable' : 'no-cache');
      return reply.header('vary', 'accept-encoding').sendFile(path, folder);
    });
  });
}

/** The start page for addresses of the app itself; a missing file stays missing. */
function wantedFile(request: FastifyRequest<{ Params: { '*': string } }>): string | null {
  // Backslashes first: turned into slashes afterwards, "..\" would lead out of the folder.
  const path = posix.normalize(`/${request.params['*']}`.replaceAll('\\', '/'));
  if (/^\/(api|uploads|socket\.io)(\/|$)/.test(path) || path.includes('\0')) return null;
  return extname(path) === '' ? '/index.html' : path;
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch (error) {
    if (NO_SUCH_FILE.includes((error as NodeJS.ErrnoException).code ?? '')) return false;
    throw error;
  }
}
