import { type AppUpdateInfo, normalizeRelease } from '../../../protocol/release';
import { Failure, failureText } from '../../core/failure';
import { fetchAnswer } from '../../core/server/fetchAnswer';
import { createLatest } from '../../core/tools/latest';
import { getInstalledClientInfo, type InstalledClientInfo } from './installedClient';
import { INITIAL_PROGRESS, isDownloadComplete } from './progress';
import { NO_UPDATE_SERVER, type UpdatePolicy } from './updatePolicy';
import type { UpdaterContext, UpdaterEnvironment } from './updaterContext';

const FIRST_CHECK_MS = { signedIn: 1000, signedOut: 400 };
const CHECK_INTERVAL_MS = 900_000;
const TRIGGER_PAUSE_MS = 300_000;
const TIME_LIMIT_MS = 12_000;

export async function fetchServerUpdateInfo(server: UpdaterEnvironment['server']): Promise<AppUpdateInfo> {
  const { ok, record } = await fetchAnswer(server.fetch, server.resolveUrl('/api/version'), { cache: 'no-store' });
  if (!ok || !record) throw new Failure(NO_UPDATE_SERVER);
  return normalizeRelease(record);
}

/** Keeps the installed client and the server's record up to date. */
export function createChecks(context: UpdaterContext) {
  const { clock, getPolicy, getState, change } = context;
  let lastCheckTime = Number.NEGATIVE_INFINITY;
  /** A background check stores nothing once its schedule has ended. */
  const schedules = createLatest();
  let visibleChecks = 0;
  let isExplaining = false;

  function noteTime(moment: UpdatePolicy['pauseCountsFrom']): void {
    if (getPolicy().pauseCountsFrom === moment) lastCheckTime = clock.now();
  }

  /** A shell that never answers must not hold up the check: what was known before stands in. */
  function readInstalledClient(): Promise<InstalledClientInfo> {
    return new Promise((resolve) => {
      const cancelLimit = clock.after(TIME_LIMIT_MS, () => resolve(getState().installedInfo));
      void getInstalledClientInfo().then(resolve).finally(cancelLimit);
    });
  }

  async function check(isWanted = () => true): Promise<void> {
    const [installed, release] = await Promise.allSettled([
      readInstalledClient(),
      fetchServerUpdateInfo(context.server),
    ]);
    if (!isWanted()) return;
    if (installed.status === 'fulfilled') change({ installedInfo: installed.value });
    if (release.status === 'rejected') throw release.reason;
    context.forgetFailure('check');
    storeRelease(release.value);
    noteTime('finish');
  }

  function storeRelease(updateInfo: AppUpdateInfo): void {
    const { updateInfo: before, downloadProgress } = getState();
    // The installer of an earlier release must not be offered as this one.
    const isNewer = before !== null && before.version !== updateInfo.version;
    const isNews = isNewer || (before !== null && before.webVersion !== updateInfo.webVersion);
    const isOutdated =
      (isNewer && isDownloadComplete(downloadProgress)) || (isNews && downloadProgress.state === 'error');
    change({
      updateInfo,
      ...(isNewer && { readyInstaller: null }),
      ...(isOutdated && { downloadProgress: INITIAL_PROGRESS, failure: null }),
    });
  }

  async function checkSilently(): Promise<void> {
    const { isLatest } = schedules.join();
    noteTime('start');
    // Nobody asked for it, and the next check will try again.
    await check(isLatest).catch(() => undefined);
  }

  async function checkByHand(): Promise<boolean> {
    visibleChecks += 1;
    context.forgetFailure('check');
    change({ checkingUpdate: true });
    try {
      await check();
      return true;
    } catch (error) {
      const { explainsFailedCheck, texts } = getPolicy();
      context.showFailure('check', explainsFailedCheck ? failureText(error, texts.checkFailed) : texts.checkFailed);
      return false;
    } finally {
      visibleChecks -= 1;
      change({ checkingUpdate: visibleChecks > 0 });
    }
  }

  /** A new release takes this build's files off the server, and the screen that misses one blames the network. */
  async function explainMissingCode(): Promise<void> {
    if (isExplaining) return;
    isExplaining = true;
    try {
      await check();
      if (getState().updateMode === 'ota') context.showToast('Вышла новая версия QEL. Обновите страницу', 'error');
    } catch {
      // Then it was the network.
    } finally {
      isExplaining = false;
    }
  }

  function onTrigger(trigger: UpdatePolicy['trigger']): void {
    if (getPolicy().trigger === trigger && clock.now() - lastCheckTime >= TRIGGER_PAUSE_MS) void checkSilently();
  }

  /** The timers for the current user. Returns the stop. */
  function startTimers(): () => void {
    if (getPolicy().pauseCountsFrom === 'start') lastCheckTime = Number.NEGATIVE_INFINITY;
    const delay = context.getUserId() ? FIRST_CHECK_MS.signedIn : FIRST_CHECK_MS.signedOut;
    // The first check begins the pause even when it fails.
    const cancelFirst = clock.after(delay, () => void checkSilently().then(() => noteTime('finish')));
    let cancelNext = clock.after(CHECK_INTERVAL_MS, function repeat() {
      cancelNext = clock.after(CHECK_INTERVAL_MS, repeat);
      void checkSilently();
    });
    return () => {
      schedules.cancel();
      cancelFirst();
      cancelNext();
    };
  }

  /** Returns the stop. */
  function startSchedule(): () => void {
    let stopTimers = startTimers();
    const unsubscribe = context.onUserChange(() => {
      stopTimers();
      stopTimers = startTimers();
    });
    return () => {
      unsubscribe();
      stopTimers();
    };
  }

  return { checkByHand, checkSilently, explainMissingCode, onTrigger, startSchedule };
}
