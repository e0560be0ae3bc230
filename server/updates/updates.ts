import { readFile } from 'node:fs/promises';
import { join, posix } from 'node:path';
import querystring from 'node:querystring';
import {
  type AppUpdateInfo,
  DEFAULT_RELEASE_PATHS,
  getReleaseFile,
  normalizeRelease,
  RELEASE_FILE_KINDS,
  type ReleaseFileKind,
} from '../../protocol/release';
import type { Server, ServerSettings } from '../base/context';
import { notFound } from '../base/refusal';
import { SENDING } from '../files/downloads';
import { UpdateFiles } from './updateFiles';

const OWN_ORIGIN = 'http://own.invalid';

/** Outside the build, which is emptied whenever it is made anew. */
export function updatesFolder(settings: Pick<ServerSettings, 'dataFolder' | 'updatesFolder'>): string {
  return settings.updatesFolder ?? join(settings.dataFolder, 'updates');
}

/** The release record and its files. Both are public: clients update before they sign in. */
export function updates({ http, settings }: Server): void {
  const folder = updatesFolder(settings);
  const files = new UpdateFiles(folder);

  /** Read for each request, so that it always matches the client that is being served. */
  async function readRelease(): Promise<AppUpdateInfo> {
    // Without a built client there is nothing to update to.
    const text = settings.page && (await readFile(join(settings.page, 'version.json'), 'utf8').catch(() => ''));
    return { ...normalizeRelease(text), ...settings.overrideRelease?.() };
  }

  http.get('/api/version', { config: { open: true } }, async (_request, reply) => {
    const release = await readRelease();
    const described = RELEASE_FILE_KINDS.map(async (kind) => {
      const file = await files.describe(locate(release, kind).name);
      return { [`${kind}Size`]: file?.size, [`${kind}Sha256`]: file?.sha256, [`${kind}Signature`]: file?.signature };
    });
    const record: AppUpdateInfo = Object.assign(release, ...(await Promise.all(described)));
    reply.header('cache-control', 'no-store');
    return { ...record, otaAvailable: record.otaSize !== undefined };
  });

  // A hook, because the record decides the addresses, and the route of the start page would take any of them.
  http.addHook('onRequest', async (request, reply) => {
    const isUnclaimed = request.is404 || request.routeOptions.url === '/*';
    if (!isUnclaimed || !['GET', 'HEAD'].includes(request.method)) return;
    const name = findFileName(await readRelease(), request.url.replace(/\?.*/, ''));
    if (name === undefined) return;
    if (!(await files.find(name))) throw notFound('Файл обновления не найден на сервере');
    reply.header('cache-control', 'no-cache').type('application/octet-stream');
    return reply.sendFile(name, folder, SENDING);
  });
}

/** The path on this server (none for an address elsewhere), and the name in the folder of updates. */
function locate(release: AppUpdateInfo, kind: ReleaseFileKind): { path?: string; name: string } {
  const { url } = getReleaseFile(release, kind);
  // A slip in the record must not take the start page down with it.
  if (!URL.canParse(url, OWN_ORIGIN)) return { name: '' };
  const { origin, pathname } = new URL(url, OWN_ORIGIN);
  return { path: origin === OWN_ORIGIN ? pathname : undefined, name: posix.basename(querystring.unescape(pathname)) };
}

/** A client that has not read the record yet asks for the default path. */
function findFileName(release: AppUpdateInfo, path: string): string | undefined {
  const kind =
    RELEASE_FILE_KINDS.find((named) => locate(release, named).path === path) ??
    RELEASE_FILE_KINDS.find((named) => DEFAULT_RELEASE_PATHS[named] === path);
  return kind && locate(release, kind).name;
}
