/*
 * Builds the object through which the interface checks for, downloads, cancels and installs
 * updates on the web, Android and desktop. The facts live in one zustand store: `change` merges
 * new ones and derives the state again, and the platform helpers share that store through the
 * context. An action picks its path by platform; the shells run their own downloads, while a page
 * download runs here under an AbortController. `start` hooks up the schedule, the window events
 * and the shells' progress, and returns the function that undoes this.
 */
import { createStore } from 'zustand/vanilla';
import { DEFAULT_RELEASE_PATHS, getReleaseFile, type ReleaseFile } from '../../../protocol/release';
import { failureText } from '../../core/failure';
import { onNativeAppResume } from '../../core/native/foreground';
import { createAndroidUpdates } from './androidUpdates';
import { createChecks } from './checks';
import { createDesktopUpdates } from './desktopUpdates';
import { markUpdatePromptDismissed } from './dismissal';
import { describeBuild } from './installedClient';
import { CANCELLED_PROGRESS, INITIAL_PROGRESS } from './progress';
import { downloadWithFetchProgress } from './releaseDownload';
import { FILE_KINDS } from './releaseFiles';
import { createReloadWarning } from './reloadWarning';
import type { DownloadKind, DownloadOptions, Updater } from './updater';
import type { UpdaterContext, UpdaterEnvironment } from './updaterContext';
import { deriveState, type UpdateFacts, type UpdateTask } from './updateState';

export function createUpdater(environment: UpdaterEnvironment): Updater {
  const { server, getPolicy, showToast } = environment;
  const installedInfo = describeBuild();
  const { platform } = installedInfo;
  const store = createStore(() =>
    deriveState({
      installedInfo,
      updateInfo: null,
      checkingUpdate: false,
      downloadProgress: INITIAL_PROGRESS,
      downloader: platform === 'web' ? 'page' : 'shell',
      activeFileName: defaultFileName('setup'),
      dismissedVersion: null,
      failure: null,
      readyInstaller: null,
    }),
  );
  const { getState } = store;
  // Derived values are never patched by hand: each change runs `deriveState` over the old state
  // and the new facts, so they can't drift from the facts.
  const change = (facts: Partial<UpdateFacts>) => store.setState(deriveState({ ...getState(), ...facts }));

  // The functions named here are hoisted, but `checks` isn't set yet. `failDownload` uses it, so a
  // helper may call that only after its own creation.
  const context: UpdaterContext = { ...environment, getState, change, showFailure, forgetFailure, failDownload };
  const checks = createChecks(context);
  const android = createAndroidUpdates(context);
  const desktop = createDesktopUpdates(context);
  const mayReload = createReloadWarning(environment);
  // The newest page download. It stays set after the end, since aborting a finished download does
  // nothing.
  let pageDownload: AbortController | undefined;

  // The policy decides where a failure goes. Only one kept in the state has a task to be forgotten
  // by; a toast leaves nothing behind.
  function showFailure(of: UpdateTask, text: string): void {
    if (getPolicy().showsFailuresAs === 'toast') showToast(text, 'error');
    else change({ failure: { of, text } });
  }

  function forgetFailure(of: UpdateTask): void {
    if (getState().failure?.of === of) change({ failure: null });
  }

  function failDownload(error: string): void {
    change({ downloadProgress: { ...INITIAL_PROGRESS, state: 'error', error } });
    showFailure('update', error);
    // The file may have been replaced since the last check, and a retry needs its new digest.
    void checks.checkSilently();
  }

  /** Drafts and unsent texts survive the reload: they are stored as they are written. */
  async function startOtaUpdate(): Promise<void> {
    if (!mayReload()) return;
    forgetFailure('update');
    if (platform === 'android') await android.applyBundle();
    else if (!(await desktop.reloadFresh())) environment.reloadPage();
  }

  async function startUpdateDownload(options: DownloadOptions = {}): Promise<void> {
    forgetFailure('update');
    if (platform === 'android') return updateAndroid(options);

    // `describeBuild` leaves `isPortable` unset, so this is `setup` until the shell's own
    // description has reached the state.
    const ownKind = getState().installedInfo.isPortable ? 'portable' : 'setup';
    // An explicit kind wins. Otherwise a portable desktop program gets `portable`, while the same
    // program with `forceNativeApk`, or a browser, gets the policy's `browserKind`.
    const kind =
      options.kind ?? (platform === 'desktop' && !options.forceNativeApk ? ownKind : getPolicy().browserKind);
    const file = getReleaseFile(getState().updateInfo, FILE_KINDS[kind]);
    // A URL that ends in a slash yields an empty name, and `||` then falls back to the default
    // one.
    const fileName = (getPolicy().keepsServerFileName && fileNameOf(file.url)) || defaultFileName(kind);
    // Must come before the new progress is set. The aborted download sees its own signal and stays
    // silent, so it can't report a failure over its successor.
    pageDownload?.abort();
    change({ activeFileName: fileName });
    // The desktop shell takes only its own programs; an APK is saved through the page even there.
    await (platform === 'desktop' && kind !== 'apk'
      ? desktop.download(file, fileName)
      : downloadInPage(file, fileName));
  }

  function updateAndroid({ forceNativeApk, forceDownload }: DownloadOptions): Promise<void> {
    const { updateMode, hasReadyCachedUpdate } = getState();
    // To download again means the package that was downloaded before.
    if (updateMode === 'ota' && !forceNativeApk && !forceDownload) return android.applyBundle();
    return hasReadyCachedUpdate && !forceDownload ? android.install() : android.downloadPackage();
  }

  async function downloadInPage(file: ReleaseFile, fileName: string): Promise<void> {
    pageDownload = new AbortController();
    // Kept locally because `pageDownload` may already belong to the next download when this one
    // fails.
    const { signal } = pageDownload;
    try {
      await downloadWithFetchProgress({
        ...file,
        url: server.resolveUrl(file.url),
        fileName,
        signal,
        // Naming the page as downloader makes a later cancel abort the controller instead of
        // asking a shell.
        onProgress: (downloadProgress) => change({ downloader: 'page', downloadProgress }),
        save: environment.saveFile,
      });
      const { saved } = getPolicy().texts;
      if (saved) showToast(saved, 'success');
    } catch (error) {
      // Whoever cancelled has set the progress, perhaps to that of the next download.
      if (!signal.aborted) failDownload(failureText(error, getPolicy().texts.pageDownloadFailed));
    }
  }

  async function cancelUpdateDownload(): Promise<void> {
    const { canCancelDownload, downloader } = getState();
    if (!canCancelDownload) return;
    forgetFailure('update');
    // The shell's helper sets the progress itself; on desktop that happens only after the shell
    // has accepted the cancellation.
    if (downloader === 'shell') return platform === 'android' ? android.cancel() : desktop.cancel();
    pageDownload?.abort();
    change({ downloadProgress: CANCELLED_PROGRESS });
  }

  async function installUpdate(): Promise<void> {
    if (platform === 'android') await android.install();
    // The installer restarts the program.
    if (platform === 'desktop' && mayReload()) await desktop.install();
  }

  function dismissUpdatePrompt(): void {
    const { offeredVersion } = getState();
    if (!offeredVersion) return;
    // Storage keeps the choice past a reload, and the state hides it now. The version is saved
    // rather than a flag, so another version counts as not dismissed.
    markUpdatePromptDismissed(offeredVersion);
    change({ dismissedVersion: offeredVersion });
  }

  function start(): () => void {
    const stops = [
      checks.startSchedule(),
      environment.onWindowFocus(() => checks.onTrigger('focus')),
      environment.onMissingCode(checks.explainMissingCode),
      onNativeAppResume(() => (android.awaitsPermission() ? android.installIfAllowed() : checks.onTrigger('resume'))),
      android.followProgress(),
      desktop.followProgress(),
    ];
    return () => {
      for (const stop of stops) stop();
      // A shell's download goes on without the page.
      if (getState().downloader === 'page') void cancelUpdateDownload();
    };
  }

  return {
    store,
    start,
    checkForUpdate: checks.checkByHand,
    dismissUpdatePrompt,
    startOtaUpdate,
    startUpdateDownload,
    cancelUpdateDownload,
    installUpdate,
    openInstallSettings: android.openSettings,
    showUpdateInFolder: desktop.showInFolder,
  };
}

function defaultFileName(kind: DownloadKind): string {
  return fileNameOf(DEFAULT_RELEASE_PATHS[FILE_KINDS[kind]]);
}

/** The server chooses it and the desktop shell writes to it, so it must not lead out of the downloads folder. */
function fileNameOf(url: string): string {
  // The query goes first, because a slash inside it would pass for a path: `files/a.exe?from=x/y`
  // becomes `files/a.exe`, then `a.exe`. Backslashes separate folders on Windows, so they count
  // too.
  const lastSegment = url.replace(/[?#].*/s, '').replace(/.*[/\\]/s, '');
  // `a:b.exe` becomes `a_b.exe`, and `..` becomes empty, which makes the caller take the default
  // name.
  return lastSegment.replace(/[:*"<>|]/g, '_').replace(/^\.+/, '');
}
