/*
 * Checks the thin wrappers around the shell's call plugin in four surroundings: a shell that
 * answers, a plain page, a shell that refuses, and a substitute plugin. Each test first stubs the
 * globals it needs and then calls `load`, because the modules look at their surroundings while
 * loading. The table in the first part fixes which plugin method a wrapper calls and with what
 * request; the later tests fix what a caller gets when the shell cannot help.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

/** The wrappers as a page loads them: what surrounds it is fixed from the start. */
async function load() {
  // Without the reset a second `load` would return the cached modules, with `isNative` still as
  // the first test left it.
  vi.resetModules();
  return {
    ...(await import('./callAudio')),
    ...(await import('./voiceNoteEarpiece')),
    ...(await import('./pushService')),
    ...(await import('./appUpdates')),
    ...(await import('./screenShare')),
    ...(await import('./shellWindow')),
  };
}
type Wrappers = Awaited<ReturnType<typeof load>>;

// Removes the stubbed shell and the substitute, so that the plain page further down really has
// neither.
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * The table uses these objects both as the argument and as the expected request, so a wrapper that
 * drops or renames a field fails.
 */
const playback = { id: 'n', base64: 'AA==', mimeType: 'audio/webm', positionMs: 5, playbackRate: 2 };
const session = { userId: 'u', serverUrl: 'https://qel.example', token: 't' };
const bundle = { url: '/ota.zip', expectedSha256: 'aa', expectedSignature: 'bb', version: '2', versionCode: 2 };

describe('in the Android shell', () => {
  const calls: unknown[][] = [];
  /** Answers every method with itself. */
  const plugin = new Proxy({} as Record<string, unknown>, {
    // Any property read gives a working method, so a misspelt name does not fail here but shows up
    // in `calls`. The call is recorded before the first await, that is, while the wrapper is still
    // running.
    get: (_, method) => async (request: unknown) => {
      // A missing request is left out of the record, so `[method]` and `[method, {}]` stay
      // different: some wrappers send an empty object, others nothing.
      calls.push(request === undefined ? [method] : [method, request]);
      return { allowed: true, method };
    },
  });

  beforeEach(() => {
    // Emptied in place, because the proxy keeps writing to this same array.
    calls.length = 0;
    vi.stubGlobal('qelShell', { platform: 'android', plugins: { QelCall: plugin } });
  });

  it.each<[string, unknown, (wrappers: Wrappers) => unknown]>([
    ['startCall', {}, (w) => w.nativeCallStart()],
    ['startCall', { route: 'earpiece' }, (w) => w.nativeCallStart('earpiece')],
    ['getAudioRoutes', undefined, (w) => w.nativeGetAudioRoutes()],
    ['setAudioRoute', { route: 'speaker' }, (w) => w.nativeSetAudioRoute('speaker')],
    ['endCall', undefined, (w) => w.nativeCallEnd()],
    ['startVoiceNoteProximity', { id: 'n' }, (w) => w.nativeStartVoiceNoteProximity('n')],
    ['stopVoiceNoteProximity', {}, (w) => w.nativeStopVoiceNoteProximity()],
    ['playVoiceNoteEarpiece', playback, (w) => w.nativePlayVoiceNoteEarpiece(playback)],
    ['stopVoiceNoteEarpiece', undefined, (w) => w.nativeStopVoiceNoteEarpiece()],
    ['saveUserSession', session, (w) => w.nativeSaveSession(session)],
    ['clearUserSession', undefined, (w) => w.nativeClearSession()],
    ['setAppState', { inForeground: true, activeRoomId: null }, (w) => w.nativeSetAppState(true, null)],
    ['clearRoomNotifications', { roomId: 'r' }, (w) => w.nativeClearRoomNotifications('r')],
    ['getPushStatus', undefined, (w) => w.nativeGetPushStatus()],
    ['ensurePushService', undefined, (w) => w.nativeEnsurePushService()],
    ['openBatteryOptimizationSettings', undefined, (w) => w.nativeOpenBatteryOptimizationSettings()],
    ['openNotificationSettings', undefined, (w) => w.nativeOpenNotificationSettings()],
    ['getAppVersion', undefined, (w) => w.nativeGetAppVersion()],
    ['downloadAndApplyOta', bundle, (w) => w.nativeDownloadAndApplyOta(bundle)],
    ['confirmOtaReady', undefined, (w) => w.nativeConfirmOtaReady()],
    ['canRequestPackageInstalls', undefined, (w) => w.nativeCanInstallPackages()],
    ['openInstallPermissionSettings', undefined, (w) => w.nativeOpenInstallPermissionSettings()],
    ['downloadAndInstallApk', { url: '/a.apk' }, (w) => w.nativeDownloadAndInstallApk('/a.apk')],
    ['installDownloadedApk', undefined, (w) => w.nativeInstallDownloadedApk()],
    ['cancelApkDownload', undefined, (w) => w.nativeCancelApkDownload()],
    ['startScreenShare', undefined, (w) => w.nativeStartScreenShare()],
    ['stopScreenShare', undefined, (w) => w.nativeStopScreenShare()],
    ['setSystemBarColors', { color: '#061021', darkIcons: false }, (w) => w.nativeSetSystemBarColors('#061021', false)],
    ['setScreenOrientation', { orientation: 'landscape' }, (w) => w.nativeSetScreenOrientation('landscape')],
    ['setFullscreenImmersive', { enabled: true }, (w) => w.nativeSetFullscreenImmersive(true)],
    ['setWatchPartyActive', { active: false }, (w) => w.nativeSetWatchPartyActive({ active: false })],
  ])('%s receives %j', async (method, request, call) => {
    // Some wrappers, such as `nativeSetScreenOrientation`, return nothing to wait for. Their call
    // is recorded all the same, since `callShell` runs it synchronously.
    await call(await load());
    // The whole list is compared, so a second, unexpected call to the plugin fails too.
    expect(calls).toEqual([request === undefined ? [method] : [method, request]]);
  });

  it('hears of events until the listener goes, also when it goes first', async () => {
    const remove = vi.fn();
    const listeners: ((data: unknown) => void)[] = [];
    const addListener = async (_: string, listener: (data: unknown) => void) => {
      listeners.push(listener);
      return { remove };
    };
    // Takes the place of the proxy from `beforeEach`, and must come before `load` like any other
    // stub.
    vi.stubGlobal('qelShell', { platform: 'android', plugins: { QelCall: { addListener } } });
    const { onNativeCallHangup } = await load();
    const hangUp = vi.fn();

    const stop = onNativeCallHangup(hangUp);
    // The listener is already there without any waiting, because the subscription calls
    // `addListener` at once; only its handle comes later.
    listeners[0]?.({});
    expect(hangUp).toHaveBeenCalledOnce();
    // Nothing has been awaited since the subscription, so the handle has not arrived yet. The
    // listener must fall silent now, although the plugin still holds it and calls it once more
    // below.
    stop();
    listeners[0]?.({});
    expect(hangUp).toHaveBeenCalledOnce();
    // `remove` can run only when the promised handle has come, hence the polling.
    await expect.poll(() => remove).toHaveBeenCalledOnce();
  });
});

const unavailable = { started: false, error: 'Захват экрана недоступен' };
const noOta = 'Встроенное OTA-обновление не поддерживается этой сборкой APK';

it('is quiet on a plain page', async () => {
  // No global is stubbed, so there is neither a shell nor a substitute, and the wrappers must give
  // their neutral answers.
  const wrappers = await load();
  expect(await wrappers.nativeGetAudioRoutes()).toEqual({ routes: [], active: 'default' });
  expect(await wrappers.nativeGetPushStatus()).toBeNull();
  expect(await wrappers.nativeGetAppVersion()).toBeNull();
  expect(await wrappers.nativeCanInstallPackages()).toBe(false);
  expect(await wrappers.nativeStopVoiceNoteEarpiece()).toEqual({ positionMs: 0 });
  expect(await wrappers.nativeStartScreenShare()).toEqual(unavailable);
  expect(wrappers.isNativeScreenShareSupported()).toBe(false);
  await expect(wrappers.nativeDownloadAndApplyOta(bundle)).rejects.toThrow(noOta);
  // Subscribing without a plugin still returns a function, and calling it must not throw.
  wrappers.onNativeApkProgress(() => {})();
});

it('lives with a shell that refuses, and tells only of failed updates and captures', async () => {
  const refuse = async () => {
    throw new Error('no');
  };
  const plugin = new Proxy({}, { get: () => refuse });
  vi.stubGlobal('qelShell', { platform: 'ios', plugins: { QelCall: plugin } });
  const wrappers = await load();
  // With a shell that fails to answer there are still two routes to choose from, while the plain
  // page above has none.
  expect((await wrappers.nativeGetAudioRoutes()).routes.map((route) => route.id)).toEqual(['speaker', 'earpiece']);
  expect(await wrappers.nativeStartVoiceNoteProximity('n')).toEqual({ active: false });
  // The check is that this does not throw: the refusal is swallowed.
  await wrappers.nativeSaveSession(session);
  // The proxy does offer `startScreenShare`, so the platform `ios` alone makes this false.
  expect(wrappers.isNativeScreenShareSupported()).toBe(false);
  // These let the shell's error through, so the caller can tell the person why it failed.
  for (const call of [wrappers.nativeInstallDownloadedApk, wrappers.nativeStartScreenShare]) {
    await expect(call()).rejects.toThrow('no');
  }
});

it('takes a substitute plugin also on a plain page', async () => {
  const startScreenShare = async () => ({ started: true, wsUrl: 'ws://127.0.0.1:1' });
  const startVoiceNoteProximity = async () => ({ active: true });
  vi.stubGlobal('__QEL_TEST_CALL_PLUGIN__', { startScreenShare, startVoiceNoteProximity });
  const wrappers = await load();
  // There is no shell and so no platform here; the substitute alone makes it supported.
  expect(wrappers.isNativeScreenShareSupported()).toBe(true);
  expect(await wrappers.nativeStartScreenShare()).toMatchObject({ started: true });
  expect(await wrappers.nativeStartVoiceNoteProximity('n')).toEqual({ active: true });
});
