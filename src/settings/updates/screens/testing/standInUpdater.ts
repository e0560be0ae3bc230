/*
 * Builds an updater for tests and the gallery that downloads and installs nothing. The facts of a
 * situation go through the real `deriveState`, so screens see fields derived by the same rules as
 * in the app. The operations only write their names into `calls`, and the store changes only when
 * the prompt is dismissed.
 */
import { createStore } from 'zustand/vanilla';
import type { AppUpdateInfo } from '../../../../../protocol/release';
import type { InstalledClientInfo } from '../../installedClient';
import { type DownloadProgress, INITIAL_PROGRESS } from '../../progress';
import type { Updater } from '../../updater';
import { deriveState, type UpdateFacts } from '../../updateState';

const MIB = 1024 * 1024;
const build = { version: '2.0 beta 25', versionCode: 72, otaSupported: true };
const android = { ...build, platform: 'android', nativeVersionCode: 72 } as const;

/**
 * The cached package has code 74, above the 73 of the releases below, so a label shows whether it
 * names the cached version or the offered one.
 */
export const clients = {
  web: { ...build, platform: 'web' },
  desktop: { ...build, platform: 'desktop', nativeVersionCode: 72 },
  portable: { ...build, platform: 'desktop', nativeVersionCode: 72, isPortable: true },
  android,
  androidWithPackage: { ...android, hasCachedApk: true, cachedVersionCode: 74, cachedVersionName: '2.0 beta 27' },
} satisfies Record<string, InstalledClientInfo>;

const sizes = { otaSize: 2 * MIB, apkSize: 30 * MIB, setupSize: 90 * MIB, exeSize: 80 * MIB };
const next = { version: '2.0 beta 26', versionCode: 73, ...sizes };

/**
 * The last two offer the same version 73. They differ in the native code they demand: 73 is more
 * than the installed 72, so the shell itself must be replaced.
 */
export const releases = {
  same: { version: build.version, versionCode: build.versionCode, ...sizes },
  ota: next,
  native: { ...next, minAndroidNativeCode: 73, minDesktopNativeCode: 73 },
} satisfies Record<string, AppUpdateInfo>;

/**
 * The numbers agree: 15 of 30 MiB is 50 percent.
 */
export const halfWay = {
  state: 'downloading',
  downloadedBytes: 15 * MIB,
  totalBytes: 30 * MIB,
  percent: 50,
  speedBytesPerSec: 2.5 * MIB,
} satisfies DownloadProgress;

export interface Situation extends Partial<UpdateFacts> {
  client: keyof typeof clients;
  release?: keyof typeof releases;
  progress?: Partial<DownloadProgress>;
}

/** Stays in one situation, apart from the prompt's dismissal, and lists the operations that were called. */
export function standInUpdater({ client, release, progress, ...overrides }: Situation) {
  // Overrides come last and replace whole facts. `progress` is kept apart because it is merged: `{
  // state: 'ready' }` alone keeps the other initial values.
  const facts: UpdateFacts = {
    installedInfo: clients[client],
    updateInfo: release ? releases[release] : null,
    checkingUpdate: false,
    downloadProgress: { ...INITIAL_PROGRESS, ...progress },
    downloader: client === 'web' ? 'page' : 'shell',
    activeFileName: 'QEL_Setup.exe',
    dismissedVersion: null,
    failure: null,
    readyInstaller: null,
    ...overrides,
  };
  // Derived once: the facts don't change afterwards, whatever is called.
  const store = createStore(() => deriveState(facts));
  const calls: string[] = [];
  const record = async (operation: string, options?: object) => {
    // Options follow the name as keys and values: `{ a: 1 }` turns `download` into `download a 1`.
    // The push happens before the promise is returned, so a caller can read it right after a
    // click.
    calls.push([operation, ...Object.entries(options ?? {}).flat()].join(' '));
  };

  const updater: Updater = {
    store,
    // Returns a stop function, since `Updates` hands the result to its effect as the cleanup.
    start: () => () => {},
    checkForUpdate: () => record('check').then(() => true),
    dismissUpdatePrompt: () => store.setState({ showUpdatePrompt: false }),
    startOtaUpdate: () => record('ota'),
    startUpdateDownload: (options) => record('download', options),
    cancelUpdateDownload: () => record('cancel'),
    installUpdate: () => record('install'),
    openInstallSettings: () => record('settings'),
    showUpdateInFolder: () => record('folder'),
  };
  // The live array, not a copy: callers may empty it in place between presses.
  return { updater, calls };
}
