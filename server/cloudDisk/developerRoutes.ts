import type { FastifyRequest } from 'fastify';
import type { YaDiskMigrateResult, YaDiskQuota, YaDiskStatus, YaDiskTestResult } from '../../protocol/cloudDisk';
import type { Server } from '../base/context';
import { Fields } from '../base/fields';
import { Refusal } from '../base/refusal';
import { maskSecret } from '../base/serviceSettings';
import { requireDeveloper } from '../people/users';
import { type LocalFile, localOrdinaryFiles, movedTotals, totalSize } from './cloudFiles';
import { type Disk, notConnected } from './Disk';
import { diskSettings, folderPath, NO_ACCOUNT, readChanges, readCredential } from './diskSettings';
import type { Mover } from './Mover';
import { failureText } from './provider';
import { callbackUrl } from './signIn';

/** What the developer's panel asks for. */
export function developerRoutes(server: Server, { disk, mover }: { disk: Disk; mover: Mover }): void {
  const { http } = server;
  const developersOnly = { preHandler: async ({ caller }: FastifyRequest) => requireDeveloper(server, caller) };

  http.get('/api/dev/yadisk/status', developersOnly, async (request): Promise<YaDiskStatus> => {
    const wantsQuota = new Fields(request.query).value('quota') === '1';
    if (!wantsQuota || !disk.settings.connected) return status(request);
    return disk.quota().then(
      (quota) => status(request, quota),
      (error) => ({ ...status(request), lastError: failureText(error) }),
    );
  });

  http.post('/api/dev/yadisk/config', developersOnly, async (request): Promise<YaDiskStatus> => {
    const body = new Fields(request.body);
    const changes = readChanges(body);
    const token = readCredential(body, 'oauthToken');
    if (disk.settings.enabled && changes.enabled === false) mover.cancelMoves();
    diskSettings.update(server, changes);
    if (token) await tryToken(token);
    return status(request);
  });

  http.post('/api/dev/yadisk/test', developersOnly, async (): Promise<YaDiskTestResult> => {
    const result = await disk.check();
    mover.retryNow();
    return result;
  });

  http.post('/api/dev/yadisk/migrate', developersOnly, async (): Promise<YaDiskMigrateResult> => {
    if (!disk.settings.connected) throw notConnected();
    const files = eligible(localOrdinaryFiles(server));
    mover.enqueue(files);
    return { queuedCount: files.length, queuedBytes: totalSize(files) };
  });

  http.post('/api/dev/yadisk/disconnect', developersOnly, async () => {
    diskSettings.update(server, { ...NO_ACCOUNT, enabled: false });
    mover.cancelMoves();
    return {};
  });

  async function tryToken(token: string): Promise<void> {
    try {
      await disk.connect({ token });
      mover.retryNow();
    } catch (error) {
      // The settings are saved, and the status says why the disk isn't connected.
      if (!(error instanceof Refusal)) throw error;
    }
  }

  function eligible(files: LocalFile[]): LocalFile[] {
    const { minSizeBytes } = disk.settings;
    return files.filter(({ size }) => size >= minSizeBytes);
  }

  function status(request: FastifyRequest, quota?: YaDiskQuota): YaDiskStatus {
    const { settings } = disk;
    const { enabled, connected, accountLogin, minSizeBytes, folderName, rootMode } = settings;
    const ordinaryFiles = localOrdinaryFiles(server);
    const eligibleFiles = eligible(ordinaryFiles);
    return {
      enabled,
      connected,
      accountLogin,
      minSizeBytes,
      folderName,
      rootMode,
      folderPath: folderPath(settings),
      callbackUrl: callbackUrl(request),
      hasOAuthToken: Boolean(settings.token),
      tokenMasked: maskSecret(settings.token),
      hasClientId: Boolean(settings.clientId),
      clientIdMasked: maskSecret(settings.clientId),
      hasClientSecret: Boolean(settings.clientSecret),
      lastError: settings.lastError || mover.lastError,
      quota,
      stats: {
        ...movedTotals(server),
        localOrdinaryCount: ordinaryFiles.length,
        localOrdinaryBytes: totalSize(ordinaryFiles),
        localEligibleCount: eligibleFiles.length,
        localEligibleBytes: totalSize(eligibleFiles),
        ...mover.progress,
      },
    };
  }
}
