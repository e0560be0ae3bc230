import type { AppUpdateInfo } from '../../../protocol/release';
import { isUpdatePromptDismissed } from './dismissal';
import type { InstalledClientInfo } from './installedClient';
import { isDownloadBusy, isDownloadComplete } from './progress';
import type { UpdaterState } from './updater';
import { resolveUpdateMode } from './versions';

/** What the updater remembers. The rest of its state follows from this. */
export interface UpdateFacts
  extends Pick<
    UpdaterState,
    'installedInfo' | 'updateInfo' | 'checkingUpdate' | 'downloadProgress' | 'activeFileName' | 'updateNotice'
  > {
  dismissedVersion: string | null;
  /** Whose progress is shown: the page's, a shell's package or installer, or the Android shell's web bundle. */
  downloader: 'page' | 'shell' | 'bundle';
}

export function deriveState(facts: UpdateFacts): UpdaterState & UpdateFacts {
  const { installedInfo, updateInfo, downloadProgress, downloader } = facts;
  const updateMode = resolveUpdateMode(installedInfo, updateInfo);
  const hasAppUpdate = updateMode !== 'none';
  const hasReadyCachedUpdate = isCachedPackageCurrent(installedInfo, updateInfo);
  const version = updateInfo?.version;
  return {
    ...facts,
    updateMode,
    hasAppUpdate,
    hasReadyCachedUpdate,
    showUpdatePrompt:
      hasAppUpdate && !!version && version !== facts.dismissedVersion && !isUpdatePromptDismissed(version),
    canCancelDownload: isDownloadBusy(downloadProgress) && downloader !== 'bundle',
    canInstallUpdate: hasReadyCachedUpdate || (isDownloadComplete(downloadProgress) && downloader === 'shell'),
  };
}

function isCachedPackageCurrent(installed: InstalledClientInfo, release: AppUpdateInfo | null): boolean {
  const { hasCachedApk, cachedVersionCode, versionCode = 0 } = installed;
  if (!hasCachedApk || !cachedVersionCode) return false;
  return release?.versionCode ? cachedVersionCode >= release.versionCode : cachedVersionCode > versionCode;
}
