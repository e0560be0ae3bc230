import { readText } from '../../../protocol/untrusted';
import { type NativeAppVersion, nativeGetAppVersion } from '../../core/native/appUpdates';
import { type DesktopVersion, getDesktopBridge } from '../../core/native/desktopBridge';
import { isNative, queryShell } from '../../core/native/shell';

export const CLIENT_APP_VERSION = __QEL_VERSION__;
export const CLIENT_APP_VERSION_CODE = __QEL_VERSION_CODE__;

export type ClientPlatform = 'web' | 'android' | 'desktop';

/** The running client. */
export interface InstalledClientInfo {
  platform: ClientPlatform;
  /** Of the running interface, as are `webVersion` and `webVersionCode`. */
  version: string;
  versionCode?: number;
  webVersion?: string;
  webVersionCode?: number;
  /** Of the Android package or the desktop shell. */
  nativeVersionCode?: number;
  /** The interface can be updated without a new package. */
  otaSupported?: boolean;
  /** Android: the web bundle that the shell has applied. */
  activeOtaVersion?: string;
  activeOtaVersionCode?: number;
  canInstallApk?: boolean;
  /** Android: a downloaded package waits for its installation. */
  hasCachedApk?: boolean;
  cachedVersionCode?: number;
  cachedVersionName?: string;
  /** Desktop: the shell runs as the portable program. */
  isPortable?: boolean;
}

function interfaceVersion(version: string, versionCode: number) {
  return { version, versionCode, webVersion: version, webVersionCode: versionCode };
}

/** What is known without asking a shell. */
export function describeBuild(): InstalledClientInfo {
  const platform = isNative ? 'android' : getDesktopBridge() ? 'desktop' : 'web';
  return { ...interfaceVersion(CLIENT_APP_VERSION, CLIENT_APP_VERSION_CODE), platform, otaSupported: !isNative };
}

/** Never fails: a shell that doesn't answer leaves what the build says. */
export async function getInstalledClientInfo(): Promise<InstalledClientInfo> {
  if (isNative) {
    const app = await nativeGetAppVersion();
    return app ? describeAndroid(app) : describeBuild();
  }
  const shell = await queryShell<DesktopVersion | null>(() => getDesktopBridge()?.getVersion?.(), null);
  return shell ? describeDesktop(shell) : describeBuild();
}

function describeAndroid(app: NativeAppVersion): InstalledClientInfo {
  const shellVersion = readText(app.activeOtaVersion) || readText(app.versionName) || CLIENT_APP_VERSION;
  return {
    ...interfaceVersion(
      CLIENT_APP_VERSION_CODE >= app.versionCode ? CLIENT_APP_VERSION : shellVersion,
      Math.max(app.activeOtaVersionCode ?? 0, CLIENT_APP_VERSION_CODE),
    ),
    platform: 'android',
    nativeVersionCode: app.versionCode,
    otaSupported: app.otaSupported ?? false,
    activeOtaVersion: app.activeOtaVersion,
    activeOtaVersionCode: app.activeOtaVersionCode,
    canInstallApk: app.canInstall,
    hasCachedApk: app.hasCachedApk,
    cachedVersionCode: app.cachedVersionCode,
    cachedVersionName: app.cachedVersionName,
  };
}

function describeDesktop(shell: DesktopVersion): InstalledClientInfo {
  const nativeVersionCode =
    [shell.nativeVersionCode, shell.versionCode].find((code = 0) => code > 0) ?? CLIENT_APP_VERSION_CODE;
  const shellVersion = readText(shell.version) || CLIENT_APP_VERSION;
  return {
    ...interfaceVersion(
      CLIENT_APP_VERSION_CODE >= nativeVersionCode ? CLIENT_APP_VERSION : shellVersion,
      CLIENT_APP_VERSION_CODE,
    ),
    platform: 'desktop',
    nativeVersionCode,
    otaSupported: shell.otaSupported ?? true,
    isPortable: shell.isPortable ?? false,
  };
}
