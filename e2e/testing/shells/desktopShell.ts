/*
 * Plays the desktop shell for a page: it downloads an installer, keeps it and notes in `started`
 * when the page launches it. Progress takes two ways to the page, as events while it changes and
 * through `getUpdateState` when asked. Failures return as results with `ok: false`, so the page's
 * calls don't reject.
 */
import type { Page } from 'playwright';
import built from '../../../public/version.json';
import type { DownloadProgress } from '../../../src/settings/updates/progress';
import { connectShell, emitShellEvent } from './connectShell';
import { createDownloader, type ShellDownload } from './downloader';

type Request = ShellDownload & { fileName: string };
type Installer = Request & { file: Buffer };

const EMPTY = { downloadedBytes: 0, totalBytes: 0, percent: 0 };

/** The stand-in for the desktop shell, whose bridge is `qelDesktop`. It is as new as this build. */
export async function putInDesktopShell(page: Page) {
  let progress: DownloadProgress = { state: 'idle', ...EMPTY };
  let downloaded: Installer | null = null;
  /** The installers that were started. */
  const started: Installer[] = [];

  const report = (next: DownloadProgress) => {
    // Stored before the event is sent, so a page that reloads and misses the event can still ask
    // for this state.
    progress = next;
    return emitShellEvent(page, 'updateProgress', next);
  };
  const downloader = createDownloader(report);

  const operations = {
    getVersion: () => ({ version: built.version, nativeVersionCode: built.versionCode, isPortable: false }),
    getUpdateState: () => progress,
    async downloadUpdate(request: Request) {
      try {
        const file = await downloader.download(request);
        downloaded = file && { ...request, file };
        // By now `progress` holds the `verifying` report, so `ready` keeps its full byte counts
        // and 100 percent. A cancelled download starts again from zeros.
        await report(file ? { ...progress, state: 'ready' } : { state: 'cancelled', ...EMPTY });
        return { ok: file !== null, cancelled: file === null };
      } catch (error) {
        return { ok: false, error: (error as Error).message };
      }
    },
    cancelUpdateDownload: downloader.cancel,
    installUpdate() {
      // Also the answer after a cancelled download, which sets `downloaded` to null.
      if (!downloaded) return { ok: false, error: 'Файл не найден' };
      started.push(downloaded);
      return { ok: true };
    },
  };

  await connectShell(page, operations, ({ operations: bridge, listen }) => {
    const onUpdateProgress = (listener: (progress: unknown) => void) => listen('updateProgress', listener);
    Object.assign(window, { qelDesktop: { ...bridge, isDesktopShell: true, onUpdateProgress } });
  });
  return { started, finishDownload: downloader.finish };
}
