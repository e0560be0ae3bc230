import type { StoreApi } from 'zustand/vanilla';
import type { AppUpdateInfo } from '../../../protocol/release';
import type { InstalledClientInfo } from './installedClient';
import type { DownloadProgress } from './progress';
import type { UpdateMode } from './versions';

/** The desktop installer, the portable desktop program or the Android package. */
export type DownloadKind = 'setup' | 'portable' | 'apk';

/** Lives as long as the page: neither signing out nor a change of layout touches it. */
export interface UpdaterState {
  installedInfo: InstalledClientInfo;
  /** The server's release record; null before the first answer. */
  updateInfo: AppUpdateInfo | null;
  updateMode: UpdateMode;
  /** What the release brings to this client; empty before the first answer. */
  offeredVersion: string;
  hasAppUpdate: boolean;
  /** Android: a package of this release is downloaded already. */
  hasReadyCachedUpdate: boolean;
  /** There is an update, and its version was not dismissed in this tab. */
  showUpdatePrompt: boolean;
  /** A check that the user asked for is running. */
  checkingUpdate: boolean;
  downloadProgress: DownloadProgress;
  /** A download is running and can be stopped. The Android shell can't stop a web bundle. */
  canCancelDownload: boolean;
  /** A shell has downloaded a file that `installUpdate` can start. It may be another than the last one. */
  canInstallUpdate: boolean;
  /** The last file was not for a shell: the browser has it. */
  isSavedByPage: boolean;
  /** The name of the file that is being downloaded, or was last. */
  activeFileName: string;
  /** The last failure, in the wide layout. The compact one shows a toast instead. */
  updateNotice: string | null;
}

export interface DownloadOptions {
  /** By default the platform's own kind; in a browser, the layout's. */
  kind?: DownloadKind;
  /** Android: the package, even where a web bundle would do. */
  forceNativeApk?: boolean;
  /** Android: download the package again, even if one is waiting. */
  forceDownload?: boolean;
}

/**
 * The one controller of updates, for both layouts. The page's own is `updater` in `browserUpdater.ts`.
 * No operation throws: a failure goes into `downloadProgress`, and into `updateNotice` or a toast.
 */
export interface Updater {
  readonly store: StoreApi<UpdaterState>;
  /** Starts the scheduled checks and listens to the shells. Returns the stop. */
  start(): () => void;
  /** The check by hand. True when the server's record was read. */
  checkForUpdate(): Promise<boolean>;
  dismissUpdatePrompt(): void;
  /** Updates the interface: a web bundle on Android, a fresh reload on the desktop, a reload in a browser. */
  startOtaUpdate(): Promise<void>;
  /** On Android it prefers a web bundle, then a waiting package, and goes on to install what it has downloaded. */
  startUpdateDownload(options?: DownloadOptions): Promise<void>;
  cancelUpdateDownload(): Promise<void>;
  /** Starts the package or installer that the shell has downloaded. */
  installUpdate(): Promise<void>;
  /** Android: the system page that allows this app to install packages. */
  openInstallSettings(): Promise<void>;
  /** Desktop: the file manager, at the downloaded installer. */
  showUpdateInFolder(): Promise<void>;
}
