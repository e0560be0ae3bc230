/*
 * Hands updates to the Android shell through the native calls and turns its answers and progress
 * events into changes of the updater's state. The web bundle goes through applyBundle; the package
 * goes through downloadPackage, which may end in showInstallStatus with a wait for the user's
 * permission. The awaitsPermission flag carries that wait over to installIfAllowed, which calls
 * install once the shell reports the permission.
 */
import { getReleaseFile } from '../../../protocol/release';
import {
  type InstallAnswer,
  nativeCancelApkDownload,
  nativeCanInstallPackages,
  nativeDownloadAndApplyOta,
  nativeDownloadAndInstallApk,
  nativeInstallDownloadedApk,
  nativeOpenInstallPermissionSettings,
  onNativeApkProgress,
} from '../../core/native/appUpdates';
import { shellErrorText } from '../../core/native/shell';
import { createLatest, type Turn } from '../../core/tools/latest';
import { getInstalledClientInfo } from './installedClient';
import { CANCELLED_PROGRESS, isDownloadBusy, normalizeProgress, startingProgress } from './progress';
import { DOWNLOAD_FAILED } from './updatePolicy';
import type { UpdaterContext } from './updaterContext';

/** The web bundle and the package, which the Android shell downloads, verifies and installs. */
export function createAndroidUpdates(context: UpdaterContext) {
  const { server, getState, change, showToast } = context;
  /** The package is here, and the user has yet to allow its installation. */
  let awaitsPermission = false;
  /** The shell answers a cancelled download with a failure, which no longer counts. */
  const downloads = createLatest();

  /** The shell knows which package it holds. */
  const rereadClient = async () => change({ installedInfo: await getInstalledClientInfo() });

  // A new download takes back the wait for permission; otherwise a user who returns while it runs
  // would start an installation too early.
  function begin(downloader: 'shell' | 'bundle', size?: number): Turn {
    awaitsPermission = false;
    change({ downloader, downloadProgress: startingProgress(size) });
    return downloads.begin();
  }

  async function applyBundle(): Promise<void> {
    const { updateInfo, downloadProgress } = getState();
    if (!updateInfo || isDownloadBusy(downloadProgress)) return;
    const { url, size, sha256, signature } = getReleaseFile(updateInfo, 'ota');
    begin('bundle', size);
    try {
      // An empty version or a zero code falls back on the release's own, as a missing one does: a
      // release with just version 99.0 sends 99.0 for the bundle.
      await nativeDownloadAndApplyOta({
        url: server.resolveUrl(url),
        expectedSha256: sha256,
        expectedSignature: signature,
        version: updateInfo.webVersion || updateInfo.version,
        versionCode: updateInfo.webVersionCode || updateInfo.versionCode,
      });
      showToast('Обновление применено! Перезагружаем интерфейс...', 'success');
    } catch (error) {
      context.failDownload(shellErrorText(error, 'Ошибка при загрузке OTA-обновления'));
    }
  }

  async function downloadPackage(): Promise<void> {
    const { updateInfo, downloadProgress } = getState();
    if (isDownloadBusy(downloadProgress)) return;
    const { url, size, sha256, signature } = getReleaseFile(updateInfo, 'apk');
    const { isLatest } = begin('shell', size);
    try {
      const answer = await nativeDownloadAndInstallApk(server.resolveUrl(url), sha256, signature);
      if (isLatest()) showInstallStatus(answer);
      await rereadClient();
    } catch (error) {
      if (isLatest()) context.failDownload(shellErrorText(error, DOWNLOAD_FAILED));
    }
  }

  async function cancel(): Promise<void> {
    // The turn ends before the shell is asked, so the failure it answers with finds isLatest
    // false. The progress changes after the shell has agreed; if the call rejects, it stays as it
    // was.
    downloads.cancel();
    await nativeCancelApkDownload();
    change({ downloadProgress: CANCELLED_PROGRESS });
  }

  async function install(): Promise<void> {
    context.forgetFailure('update');
    try {
      showInstallStatus(await nativeInstallDownloadedApk());
    } catch (error) {
      context.failDownload(shellErrorText(error, 'Ошибка запуска установщика'));
    }
  }

  function showInstallStatus(answer: InstallAnswer | undefined): void {
    const state = answer?.status;
    if (state !== 'permission_required' && state !== 'installing') return;
    awaitsPermission = state === 'permission_required';
    // The package is complete here, hence 100 percent, and the error of an earlier attempt goes.
    // The downloader is set as well, because a package the shell already held reaches install
    // without passing through begin.
    const downloadProgress = { ...getState().downloadProgress, state, percent: 100, error: undefined };
    change({ downloader: 'shell', downloadProgress });
    showToast(awaitsPermission ? 'Разрешите установку обновлений для QEL' : 'Запуск установки обновления...', 'info');
  }

  async function openSettings(): Promise<void> {
    context.forgetFailure('update');
    const showFailure = () => context.showFailure('update', 'Не удалось открыть настройки');
    await nativeOpenInstallPermissionSettings().catch(showFailure);
  }

  /** The user comes back, perhaps from the system's settings. */
  async function installIfAllowed(): Promise<void> {
    // The flag is read after the wait and cleared before the next one. When two quick returns both
    // wait for the shell's answer, the first takes the flag, the second finds it false, and
    // install runs once.
    if (!(await nativeCanInstallPackages()) || !awaitsPermission) return;
    awaitsPermission = false;
    await install();
  }

  /** Returns the unsubscribe. */
  function followProgress(): () => void {
    return onNativeApkProgress((event) => {
      const downloadProgress = normalizeProgress(event);
      if (!downloadProgress) return;
      change({ downloadProgress });
      if (downloadProgress.state !== 'permission_required' && downloadProgress.state !== 'installing') return;
      awaitsPermission = downloadProgress.state === 'permission_required';
      void rereadClient();
    });
  }

  return {
    applyBundle,
    downloadPackage,
    cancel,
    install,
    openSettings,
    // A function, because the flag changes after this object is made; a plain property would keep
    // the first false.
    awaitsPermission: () => awaitsPermission,
    installIfAllowed,
    followProgress,
  };
}
