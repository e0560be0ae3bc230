import type { AppUpdateInfo } from '../../../protocol/release';
import { isUpdatePromptDismissed } from './dismissal';
import type { InstalledClientInfo } from './installedClient';
import { isDownloadBusy, isDownloadComplete } from './progress';
import type { UpdaterState } from './updater';
import { getOfferedVersion, resolveUpdateMode } from './versions';

/** What the updater remembers. The rest of its state follows from this. */
export interface UpdateFacts
  extends Pick<
    UpdaterState,
    'installedInfo' | 'updateInfo' | 'checkingUpdate' | 'downloadProgress' | 'activeFileName'
  > {
  dismissedVersion: string | null;
  /** The last failure that has a place on the screen, until what failed is tried again or succeeds by itself. */
  failure: { of: UpdateTask; text: string } | null;
  /** Desktop: the file that the shell has downloaded. It can be started whatever becomes of a later download. */
  readyInstaller: string | null;
  /** Whose progress is shown: the page's, a shell's package or installer, or the Android shell's web bundle. */
  downloader: 'page' | 'shell' | 'bundle';
}

/** Asking for the newest release, or all that leads to running it. */
export type UpdateTask = 'check' | 'update';

export function deriveState(facts: UpdateFacts): UpdaterState & UpdateFacts {
  const { installedInfo, updateInfo, downloadProgress, downloader, readyInstaller, failure } = facts;
  const updateMode = resolveUpdateMode(installedInfo, updateInfo);
  const hasAppUpdate = updateMode !== 'none';
  const hasReadyCachedUpdate = isCachedPackageCurrent(installedInfo, updateInfo);
  const offeredVersion = updateInfo ? getOfferedVersion(installedInfo, updateInfo, updateMode) : '';
  return {
    ...facts,
    updateMode,
    offeredVersion,
    hasAppUpdate,
    hasReadyCachedUpdate,
    showUpdatePrompt:
      hasAppUpdate &&
      offeredVersion !== '' &&
      offeredVersion !== facts.dismissedVersion &&
      !isUpdatePromptDismissed(offeredVersion),
    canCancelDownload: isDownloadBusy(downloadProgress) && downloader !== 'bundle',
    canInstallUpdate: readyInstaller !== null || (isDownloadComplete(downloadProgress) && downloader === 'shell'),
    isSavedByPage: downloadProgress.state === 'ready' && downloader === 'page',
    updateNotice: failure?.text ?? null,
  };
}

function isCachedPackageCurrent(installed: InstalledClientInfo, release: AppUpdateInfo | null): boolean {
  const { hasCachedApk, cachedVersionCode, versionCode = 0 } = installed;
  if (!hasCachedApk || !cachedVersionCode) return false;
  return release?.versionCode ? cachedVersionCode >= release.versionCode : cachedVersionCode > versionCode;
}
