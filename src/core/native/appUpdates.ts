/*
 * Passes update requests to the plugins of the Android shell: reading the version, applying a new
 * interface bundle, and downloading or installing an APK. Methods are looked up at the moment of
 * the call, since the shell's plugin may lack them. Questions then have a fallback answer, while
 * downloads and installations raise a Failure whose sentence can be shown to people.
 */
import { Failure } from '../failure';
import { callShell, getCallPlugin, getDynamicCallPlugin, onPluginEvent, queryShell } from './shell';

export interface NativeAppVersion {
  versionCode: number;
  versionName: string;
  otaSupported?: boolean;
  activeOtaVersion?: string;
  activeOtaVersionCode?: number;
  canInstall?: boolean;
  hasCachedApk?: boolean;
  cachedVersionCode?: number;
  cachedVersionName?: string;
}

export interface OtaBundle {
  url: string;
  expectedSha256?: string;
  expectedSignature?: string;
  version?: string;
  versionCode?: number;
}

export interface ApkProgress {
  state: string;
  downloadedBytes?: number;
  totalBytes?: number;
  percent?: number;
  speedBytesPerSec?: number;
  error?: string;
}

/**
 * A missing permission comes back as an ordinary answer, not as an error, so callers must look at
 * the status before they take the installation as begun.
 */
export interface InstallAnswer {
  status: 'permission_required' | 'installing';
}

interface Installer {
  getAppVersion(): Promise<NativeAppVersion>;
  downloadAndApplyOta(bundle: OtaBundle): Promise<void>;
  confirmOtaReady(): Promise<void>;
  canRequestPackageInstalls(): Promise<{ allowed: boolean }>;
  openInstallPermissionSettings(): Promise<void>;
  downloadAndInstallApk(apk: {
    url: string;
    expectedSha256?: string;
    expectedSignature?: string;
  }): Promise<InstallAnswer>;
  installDownloadedApk(): Promise<InstallAnswer>;
  cancelApkDownload(): Promise<void>;
}

const NO_INSTALLER = 'Установка обновлений доступна только в приложении для Android';

/**
 * Null stands for a version that could not be learned, as when the plugin has no such method.
 */
export function nativeGetAppVersion(): Promise<NativeAppVersion | null> {
  return queryShell<NativeAppVersion | null>(() => getDynamicCallPlugin<Installer>()?.getAppVersion?.(), null);
}

/** Settles when the new interface is in place; the shell then loads it. */
export async function nativeDownloadAndApplyOta(bundle: OtaBundle): Promise<void> {
  const plugin = getDynamicCallPlugin<Installer>();
  // Checked before the call, because optional chaining would resolve quietly and look like an
  // applied update.
  if (!plugin?.downloadAndApplyOta) {
    throw new Failure('Встроенное OTA-обновление не поддерживается этой сборкой APK');
  }
  await plugin.downloadAndApplyOta(bundle);
}

/** Without this confirmation after start-up, the shell treats a new interface as broken and rolls back. */
export function nativeConfirmOtaReady(): Promise<void> {
  return callShell(() => getDynamicCallPlugin<Installer>()?.confirmOtaReady?.());
}

export async function nativeCanInstallPackages(): Promise<boolean> {
  // The fallback has the shape of a real answer, so allowed can be read without a check, and a
  // plugin without the method counts as not allowed.
  const answer = await queryShell(() => getCallPlugin<Installer>()?.canRequestPackageInstalls?.(), { allowed: false });
  return answer.allowed;
}

/**
 * Without the plugin or its method this resolves and opens nothing; an error from the method
 * itself reaches the caller.
 */
export async function nativeOpenInstallPermissionSettings(): Promise<void> {
  await getCallPlugin<Installer>()?.openInstallPermissionSettings?.();
}

export async function nativeDownloadAndInstallApk(
  url: string,
  expectedSha256?: string,
  expectedSignature?: string,
): Promise<InstallAnswer> {
  const plugin = getCallPlugin<Installer>();
  if (!plugin?.downloadAndInstallApk) throw new Failure(NO_INSTALLER);
  // An undefined or empty checksum or signature is left out of the request altogether: spreading
  // it adds no key, so the plugin gets { url } alone when neither is given.
  return plugin.downloadAndInstallApk({
    url,
    ...(expectedSha256 && { expectedSha256 }),
    ...(expectedSignature && { expectedSignature }),
  });
}

/**
 * Takes no address, as it installs what was downloaded earlier. The answer can again be that the
 * permission is missing.
 */
export async function nativeInstallDownloadedApk(): Promise<InstallAnswer> {
  const plugin = getCallPlugin<Installer>();
  if (!plugin?.installDownloadedApk) throw new Failure(NO_INSTALLER);
  return plugin.installDownloadedApk();
}

export function nativeCancelApkDownload(): Promise<void> {
  return callShell(() => getCallPlugin<Installer>()?.cancelApkDownload?.());
}

/**
 * Progress arrives as events, apart from the promise of nativeDownloadAndInstallApk, which gives
 * just one answer.
 */
export function onNativeApkProgress(listener: (progress: ApkProgress) => void): () => void {
  return onPluginEvent(getDynamicCallPlugin(), 'apkDownloadProgress', listener);
}
