/*
 * Runs desktop updates through the bridge that the shell offers to the page. `download` hands over
 * the URL, digest and signature, and its outcome comes back as progress events through
 * `followProgress`, not as the call's result. `showProgress` turns these events into store changes
 * and records the finished installer under the name that `download` remembered. Failures end up in
 * the context's `failDownload` or `showFailure` instead of being thrown to the caller.
 */
import type { ReleaseFile } from '../../../protocol/release';
import { getDesktopBridge } from '../../core/native/desktopBridge';
import { callShell, queryShell, shellErrorText } from '../../core/native/shell';
import { createLatest } from '../../core/tools/latest';
import {
  CANCELLED_PROGRESS,
  isDownloadBusy,
  isDownloadComplete,
  normalizeProgress,
  startingProgress,
} from './progress';
import { DOWNLOAD_FAILED } from './updatePolicy';
import type { UpdaterContext } from './updaterContext';

const UNSIGNED = 'У обновления нет контрольной суммы или подписи. Без них его нельзя проверить и установить.';
const INSTALLER_FAILED = 'Не удалось запустить установщик';

/** The installer and the portable program, which the desktop shell downloads, verifies and starts. */
export function createDesktopUpdates(context: UpdaterContext) {
  const { server, getState, change } = context;
  const downloads = createLatest();
  // Progress events are read without a file name, so the name of the last requested download is
  // kept here for `showProgress`.
  let downloadedName = getState().activeFileName;

  async function download({ url, sha256, signature }: ReleaseFile, fileName: string): Promise<void> {
    // The shell would start the program unchecked.
    if (!sha256 || !signature) return context.failDownload(UNSIGNED);
    const bridge = getDesktopBridge();
    if (!bridge?.downloadUpdate) return context.failDownload(DOWNLOAD_FAILED);

    // A request that rejects late must not put its error over the progress of a newer download.
    const { isLatest } = downloads.begin();
    // Set before the shell is asked, since a completion event can arrive while the call is still
    // awaited.
    downloadedName = fileName;
    // The same file is written anew, while another one leaves the finished installer alone.
    const readyInstaller = getState().readyInstaller === fileName ? null : getState().readyInstaller;
    change({ downloader: 'shell', downloadProgress: startingProgress(), readyInstaller });
    try {
      const request = { url: server.resolveUrl(url), fileName, expectedSha256: sha256, expectedSignature: signature };
      const answer = await bridge.downloadUpdate(request);
      // Success and cancellation arrive as progress events.
      if (!answer?.ok && !answer?.cancelled && answer?.error) throw new Error(answer.error);
    } catch (error) {
      if (isLatest()) context.failDownload(shellErrorText(error, DOWNLOAD_FAILED));
    }
  }

  async function cancel(): Promise<void> {
    try {
      // The shell comes first: if it throws, the download still counts as the latest and its
      // progress stays on the screen.
      await getDesktopBridge()?.cancelUpdateDownload?.();
      downloads.cancel();
      change({ downloadProgress: CANCELLED_PROGRESS });
    } catch {
      context.showFailure('update', 'Не удалось отменить загрузку');
    }
  }

  async function install(): Promise<void> {
    context.forgetFailure('update');
    try {
      const answer = await getDesktopBridge()?.installUpdate?.();
      // A missing bridge or method gives no answer and lands here as well, so a click on install
      // never passes without a message.
      if (!answer?.ok) throw new Error(answer?.error);
    } catch (error) {
      const reason = shellErrorText(error, '');
      context.showFailure('update', reason ? `${INSTALLER_FAILED}: ${reason}` : INSTALLER_FAILED);
    }
  }

  /** False when the page has to reload by itself. */
  async function reloadFresh(): Promise<boolean> {
    const answer = await queryShell(() => getDesktopBridge()?.reloadFresh?.(), undefined);
    // Only an explicit `ok` counts. With no answer the caller reloads the page, so the update
    // isn't left waiting.
    return answer?.ok === true;
  }

  async function showInFolder(): Promise<void> {
    context.forgetFailure('update');
    try {
      await getDesktopBridge()?.showUpdateInFolder?.();
    } catch {
      context.showFailure('update', 'Не удалось открыть папку');
    }
  }

  function showProgress(event: unknown): void {
    const downloadProgress = normalizeProgress(event);
    if (!downloadProgress) return;
    // Recorded even while the page downloads something else, because the installer is ready all
    // the same.
    if (isDownloadComplete(downloadProgress)) change({ readyInstaller: downloadedName });
    // An APK may be loading in the page at the same time. Its progress is what the user started
    // last and can cancel, so shell events don't replace it until it ends.
    const isPageDownloading = getState().downloader === 'page' && isDownloadBusy(getState().downloadProgress);
    if (!isPageDownloading) change({ downloader: 'shell', downloadProgress });
  }

  /** Returns the unsubscribe. */
  function followProgress(): () => void {
    const bridge = getDesktopBridge();
    let isFollowing = true;
    // A download outlives a reload. An event that came meanwhile is newer than this answer.
    void queryShell(() => bridge?.getUpdateState?.(), null).then((progress) => {
      // The answer may come after the stop, or after a download has begun here; in both cases it
      // is dropped.
      if (isFollowing && getState().downloadProgress.state === 'idle') showProgress(progress);
    });
    const subscription = queryShell(async () => bridge?.onUpdateProgress?.(showProgress), undefined);
    return () => {
      isFollowing = false;
      // The stop may run before the subscription is settled, so the unsubscribe is awaited through
      // its promise.
      void callShell(() => subscription.then((unsubscribe) => unsubscribe?.()));
    };
  }

  return { download, cancel, install, reloadFresh, showInFolder, followProgress };
}
