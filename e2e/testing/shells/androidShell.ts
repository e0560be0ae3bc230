/*
 * Plays the Android shell for a page: it serves the version, both kinds of update and the install
 * permission, and records in `device` what the page made it do. The page's plugin calls arrive
 * here through `connectShell`, and progress goes back as shell events. A download pauses half-way
 * until the test calls `finishDownload` or the page cancels. The state lives on the test's side,
 * so an applied bundle is still there after a reload.
 */
import type { Page } from 'playwright';
import built from '../../../public/version.json';
import type { DownloadProgress } from '../../../src/settings/updates/progress';
import { connectShell, emitShellEvent } from './connectShell';
import { createDownloader, type ShellDownload } from './downloader';

type Bundle = ShellDownload & { version?: string; versionCode?: number };

/** The stand-in for the Android shell, with its plugins `QelCall` and `App`. It may not install packages at first. */
export async function putInAndroidShell(page: Page) {
  const device = {
    bundle: null as (Bundle & { file: Buffer }) | null,
    /** The packages that were handed to the system's installer. */
    installed: [] as Buffer[],
    isInSettings: false,
    isMinimized: false,
  };
  let canInstall = false;
  // Outlives a refused installation, so the page can call `installDownloadedApk` again after the
  // permission is given, without a second download.
  let cachedPackage: Buffer | null = null;

  const report = (progress: DownloadProgress) => emitShellEvent(page, 'apkDownloadProgress', progress);
  const packages = createDownloader(report);
  const bundles = createDownloader(report);

  function installDownloadedApk() {
    if (!cachedPackage) throw new Error('Файл обновления не найден');
    if (canInstall) device.installed.push(cachedPackage);
    return { status: canInstall ? 'installing' : 'permission_required' };
  }

  const operations = {
    getAppVersion: () => ({
      versionName: built.version,
      versionCode: built.versionCode,
      otaSupported: true,
      activeOtaVersion: device.bundle?.version,
      activeOtaVersionCode: device.bundle?.versionCode,
      canInstall,
      hasCachedApk: cachedPackage !== null,
    }),
    async downloadAndApplyOta(bundle: Bundle) {
      const file = await bundles.download(bundle);
      device.bundle = file && { ...bundle, file };
    },
    async downloadAndInstallApk(request: ShellDownload) {
      cachedPackage = await packages.download(request);
      // The download gives null when cancelled; here that becomes a rejected call on the page.
      if (!cachedPackage) throw new Error('Загрузка отменена');
      return installDownloadedApk();
    },
    installDownloadedApk,
    cancelApkDownload: packages.cancel,
    canRequestPackageInstalls: () => ({ allowed: canInstall }),
    openInstallPermissionSettings() {
      device.isInSettings = true;
    },
    minimizeApp() {
      device.isMinimized = true;
    },
  };

  // This callback is sent to the page as source text, so it can use only its argument and the
  // page's globals, no variables from around it.
  await connectShell(page, operations, ({ operations: { minimizeApp, ...methods }, listen }) => {
    const addListener = async (event: string, listener: (data: unknown) => void) => {
      const stop = listen(event, listener);
      return { remove: async () => stop() };
    };
    const plugins = { QelCall: { ...methods, addListener }, App: { minimizeApp, addListener } };
    Object.assign(window, { qelShell: { platform: 'android', plugins } });
  });

  return {
    device,
    finishDownload(): void {
      // Finishing the downloader that isn't waiting does no harm: its pause is already over or
      // never began.
      packages.finish();
      bundles.finish();
    },
    pressBack: () => emitShellEvent(page, 'backButton'),
    async returnFromSettings({ allowed }: { allowed: boolean }): Promise<void> {
      // Changed before the event goes out, so a page that asks for the permission in response gets
      // the new answer.
      canInstall = allowed;
      device.isInSettings = false;
      await emitShellEvent(page, 'appStateChange', { isActive: true });
    },
  };
}
