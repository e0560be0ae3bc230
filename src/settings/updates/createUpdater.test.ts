/*
 * Runs the updater against a manual clock, a fake server and, where needed, a fake shell on the
 * window. A test first enters a shell, then opens an updater, and from there moves the clock,
 * fires the captured listeners or emits shell events. It judges the result by the store's state
 * and by what the page object recorded: toasts, saved files, reloads and server calls. Checks ask
 * page.askServer, while downloads made by the page itself use the global fetch, so the two can
 * fail separately.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { AppUpdateInfo } from '../../../protocol/release';
import type { Layout } from '../../core/layoutChoice';
import { createMemoryStorage } from '../../core/native/testing/memoryStorage';
import { createManualClock } from '../../core/session/testing/manualClock';
import { CLIENT_APP_VERSION, CLIENT_APP_VERSION_CODE as CODE } from './installedClient';
import { updatePolicies } from './updatePolicy';
import type { UpdateLoss } from './updaterContext';

const HOME = 'https://qel.example';
/**
 * One code above the installed client, so it counts as an update. It names no files, so downloads
 * based on it are expected at the default paths.
 */
const next: AppUpdateInfo = { version: '99.0', versionCode: CODE + 1 };

// The shells, fetch and sessionStorage are stubbed as globals; left in place, they would put the
// next test into the previous one's shell.
afterEach(() => void vi.unstubAllGlobals());

/** Lets everything finish that waits for nothing outside. */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/**
 * A promise that the test settles from outside, to hold an answer back until a chosen moment. The
 * executor runs synchronously, so both empty functions are already replaced when the object is
 * returned.
 */
function pending<Value>() {
  let resolve: (value: Value) => void = () => {};
  let reject: (error: unknown) => void = () => {};
  const promise = new Promise<Value>((...settlers) => {
    [resolve, reject] = settlers;
  });
  return { promise, resolve, reject };
}

/** An updater as a page starts it, in whichever shell the test has put on the window. */
async function open(layout: Layout, release: AppUpdateInfo = next) {
  // Fresh modules make each call a new page load: what the modules remembered is gone, and globals
  // such as sessionStorage carry over. The prompt's test relies on this when it opens twice.
  vi.resetModules();
  const { createUpdater } = await import('./createUpdater');
  const clock = createManualClock();
  // Both the environment's changeable values and the record of what the updater did. Release,
  // userId and work are read at the time of each call, so a test can change them after the start.
  const page = {
    release,
    userId: null as string | null,
    toasts: [] as string[],
    saved: [] as string[],
    focus: () => {},
    changeUser: () => {},
    missCode: () => {},
    work: null as UpdateLoss | null,
    reload: vi.fn(),
    askServer: vi.fn(async (): Promise<Response> => Response.json(page.release)),
    // The clock fires its timers, but the checks they start go on in promises; without the wait a
    // test would look before their answers are stored.
    async pass(ms: number) {
      clock.pass(ms);
      await settle();
    },
  };
  // Holds one listener per name, so page.focus() calls what the updater registered. Unsubscribing
  // puts the empty function back, and firing the event afterwards does nothing.
  const listen = (name: 'focus' | 'changeUser' | 'missCode') => (listener: () => void) => {
    page[name] = listener;
    return () => {
      page[name] = () => {};
    };
  };
  const updater = createUpdater({
    server: { fetch: page.askServer, resolveUrl: (path) => HOME + path },
    clock,
    getPolicy: () => updatePolicies[layout],
    getUserId: () => page.userId,
    onUserChange: listen('changeUser'),
    onWindowFocus: listen('focus'),
    onMissingCode: listen('missCode'),
    getRunningWork: () => page.work,
    showToast: (text) => page.toasts.push(text),
    saveFile: (_, name) => page.saved.push(name),
    reloadPage: page.reload,
  });
  const stop = updater.start();
  return { page, updater, stop, state: updater.store.getState };
}

/**
 * The check is made by hand and the manual clock stands still, so the record is known while the
 * first background check, due at 400 ms, is yet to come.
 */
async function openChecked(layout: Layout, release?: AppUpdateInfo) {
  const opened = await open(layout, release);
  await opened.updater.checkForUpdate();
  return opened;
}

/**
 * The fields of app override what the shell tells about itself. Both plugins share one event
 * target, so emit reaches progress and app state listeners alike.
 */
function enterAndroid(app: object = {}) {
  const events = new EventTarget();
  const addListener = async (name: string, listener: (data: unknown) => void) => {
    events.addEventListener(name, (event) => listener((event as CustomEvent).detail));
    return { remove: async () => {} };
  };
  // Unless a test changes it, a bundle download stays under way for good, a package arrives
  // without the permission to install it, and asking for that permission again gets a refusal.
  const plugin = {
    addListener,
    getAppVersion: vi.fn(async () => ({ versionName: 'package', versionCode: CODE, otaSupported: true, ...app })),
    downloadAndApplyOta: vi.fn(() => new Promise<void>(() => {})),
    downloadAndInstallApk: vi.fn(async () => ({ status: 'permission_required' })),
    installDownloadedApk: vi.fn(async () => ({ status: 'installing' })),
    canRequestPackageInstalls: vi.fn(async () => ({ allowed: false })),
    cancelApkDownload: vi.fn(async () => {}),
  };
  vi.stubGlobal('qelShell', { platform: 'android', plugins: { QelCall: plugin, App: { addListener } } });
  // Listeners start work they don't wait for, so emit resolves after that work has had its turn.
  const emit = (name: string, detail: object) => {
    events.dispatchEvent(new CustomEvent(name, { detail }));
    return settle();
  };
  return { plugin, emit, resume: () => emit('appStateChange', { isActive: true }) };
}

/**
 * The fields of version override the bridge's answer. A download is merely accepted with ok; its
 * end has to be emitted as progress. An installation fails unless a test says otherwise.
 */
function enterDesktop(version: object = {}) {
  const bridge = {
    isDesktopShell: true,
    getVersion: vi.fn(async () => ({ version: 'shell', nativeVersionCode: CODE, ...version })),
    getUpdateState: vi.fn(async () => ({ state: 'idle' })),
    onUpdateProgress: vi.fn((_listener: (progress: object) => void) => () => {}),
    downloadUpdate: vi.fn(async (): Promise<object> => ({ ok: true })),
    cancelUpdateDownload: vi.fn(async () => {}),
    installUpdate: vi.fn(async () => ({ ok: false, error: 'нет прав' })),
    reloadFresh: vi.fn(async () => ({ ok: true })),
  };
  vi.stubGlobal('qelDesktop', bridge);
  // Calls the listener of the latest subscription directly, so the state can be read on the next
  // line without waiting. If nobody has subscribed, the optional chain skips the whole call.
  return { bridge, emit: (progress: object) => bridge.onUpdateProgress.mock.lastCall?.[0](progress) };
}

describe('checks', () => {
  it('run soon after the start, anew for a new user, and every quarter of an hour until the stop', async () => {
    const { page, stop } = await open('wide');
    const countAfter = (ms: number) => page.pass(ms).then(() => page.askServer.mock.calls.length);
    expect([await countAfter(399), await countAfter(1)]).toEqual([0, 1]);
    page.userId = 'anna';
    page.changeUser();
    // The new user's timers start at 400, so the checks are due at 1400 and 900400. The last count
    // here is taken at 900399, past 900000, when the first timers would have checked again had
    // they not been stopped.
    expect([await countAfter(999), await countAfter(1), await countAfter(898_999)]).toEqual([1, 2, 2]);
    expect([await countAfter(1), await countAfter(900_000)]).toEqual([3, 4]);
    stop();
    expect(await countAfter(900_000)).toBe(4);
  });

  it.each([
    ['wide', 300_000, 2],
    ['compact', 310_000, 1],
  ] as const)('follow only the trigger of the %s layout, after its pause', async (layout, pause, forNewUser) => {
    // The Android shell is entered for the wide layout too, so that both triggers exist in both
    // cases and the wrong one can be shown to do nothing.
    const { resume } = enterAndroid();
    const { page } = await open(layout);
    const focus = async () => page.focus();
    const [trigger, otherTrigger] = layout === 'compact' ? [resume, focus] : [focus, resume];
    // The first check starts at 400 and fails at 10400, which tells the two ways of counting
    // apart: the wide layout's pause runs from the start, the compact one's from the finish.
    const slow = pending<Response>();
    page.askServer.mockReturnValueOnce(slow.promise);
    await page.pass(400);
    await page.pass(10_000);
    slow.resolve(new Response('', { status: 503 }));
    await settle();
    page.askServer.mockClear();

    // One millisecond short of the pause. The wide layout reaches 300399, which is 299999 after
    // the start at 400; the compact one reaches 310399, which is 299999 after the finish at 10400.
    await page.pass(pause - 10_001);
    await trigger();
    expect(page.askServer).not.toHaveBeenCalled();
    await page.pass(1);
    await otherTrigger();
    expect(page.askServer).not.toHaveBeenCalled();
    await trigger();
    expect(page.askServer).toHaveBeenCalledOnce();
    // Where the pause counts from the start, a new user resets it, so the trigger checks a second
    // time. Where it counts from the finish, the check just made still holds the next one back.
    page.changeUser();
    await trigger();
    expect([page.askServer.mock.calls.length, page.toasts]).toEqual([forNewUser, []]);
  });

  it('drop what was asked before the user changed', async () => {
    const { page, state } = await open('wide');
    page.focus();
    // The check begun by the focus belongs to the first user's schedule, which ends here. Its
    // answer still arrives, but isLatest is false by then and nothing is stored.
    page.changeUser();
    await settle();
    expect(state().updateInfo).toBeNull();
  });

  it('end although the shell never tells its version', async () => {
    enterDesktop().bridge.getVersion.mockReturnValue(new Promise(() => {}));
    const { page, updater, state } = await open('wide');
    void updater.checkForUpdate();
    // At the 12-second limit the client known before is used, so the release gets stored and the
    // prompt can show. The background check that started meanwhile doesn't keep checkingUpdate on,
    // since that counts checks made by hand.
    await page.pass(12_000);
    expect(state()).toMatchObject({ checkingUpdate: false, showUpdatePrompt: true });
  });

  const NO_SERVER = 'Не удалось связаться с сервером обновлений';
  // This is how fetch reports a missing network. As a function it makes a new rejection for each
  // call, so none is left unhandled before the updater asks.
  const offline = () => Promise.reject(new TypeError('Failed to fetch'));
  // The wide layout puts one fixed text into the notice, whatever the cause. The compact one shows
  // a toast that tells causes apart: an answer that looks like a web page counts as no connection,
  // while plain text or status 500 counts as no update server.
  it.each([
    ['wide', offline, NO_SERVER, []],
    ['compact', offline, null, [expect.stringContaining('Нет связи с сервером')]],
    ['compact', async () => new Response('<html>'), null, [expect.stringContaining('Нет связи с сервером')]],
    ['compact', async () => new Response('OK'), null, [NO_SERVER]],
    ['compact', async () => Response.json({}, { status: 500 }), null, [NO_SERVER]],
  ] as const)(
    'by hand show their failure until one succeeds, and keep the record (%s, %#)',
    async (layout, answer, updateNotice, toasts) => {
      const { page, updater, state } = await openChecked(layout);
      page.askServer.mockImplementation(answer);
      // Not awaited yet, because checkingUpdate is set before the first wait and is off again once
      // the check has ended.
      const checking = updater.checkForUpdate();
      expect(state().checkingUpdate).toBe(true);
      expect(await checking).toBe(false);
      expect(state()).toMatchObject({ checkingUpdate: false, updateInfo: next, updateNotice });
      expect(page.toasts).toEqual(toasts);
      page.askServer.mockResolvedValue(Response.json(next));
      // Nobody presses anything here: the background checks that fall due succeed, and a success
      // takes back the failure shown by the earlier check.
      await page.pass(900_000);
      expect(state().updateNotice).toBeNull();
    },
  );
});

describe('the prompt', () => {
  it('stays away for a dismissed version, also after a reload, and returns for the next', async () => {
    vi.stubGlobal('sessionStorage', createMemoryStorage());
    // This updater is left behind; what it shares with the one opened next is the stubbed storage,
    // so the dismissal can come from nowhere else.
    (await openChecked('wide')).updater.dismissUpdatePrompt();
    const { page, updater, state } = await openChecked('wide');
    expect(state()).toMatchObject({ hasAppUpdate: true, showUpdatePrompt: false });
    page.release = { version: '99.1' };
    await updater.checkForUpdate();
    expect(state().showUpdatePrompt).toBe(true);
  });

  it('closes without any storage too', async () => {
    const { updater, state } = await openChecked('compact');
    updater.dismissUpdatePrompt();
    expect(state().showUpdatePrompt).toBe(false);
  });

  it('needs a version to name', async () => {
    // The higher code is enough for hasAppUpdate, but without a version the prompt has nothing to
    // offer.
    const { state } = await openChecked('compact', { versionCode: CODE + 1 });
    expect(state()).toMatchObject({ hasAppUpdate: true, showUpdatePrompt: false });
  });
});

describe('in a browser', () => {
  // The setup path tests how the file's name is found: the backslash separates as a slash does,
  // and the slash inside the query must not count, which leaves Setup-3.exe.
  const release = { ...next, apkUrl: '/QEL_Beta.apk', setupUrl: '/get/..\\Setup-3.exe?from=a/b' };

  it.each([
    ['compact', undefined, release.apkUrl, 'QEL.apk', ['Файл обновления сохранён на устройство']],
    ['wide', undefined, release.setupUrl, 'Setup-3.exe', []],
    ['wide', 'portable', '/QEL.exe', 'QEL.exe', []],
  ] as const)('the %s layout saves a file (kind %s)', async (layout, kind, path, name, toasts) => {
    // Any other address gets a 404, so a wrong choice of file ends in an error instead of the
    // expected ready state. The portable file has no address in this release and is expected at
    // its default path.
    vi.stubGlobal('fetch', async (url: string) => new Response('file', { status: url === HOME + path ? 200 : 404 }));
    const { page, updater, state } = await openChecked(layout, release);
    await updater.startUpdateDownload({ kind });
    expect(page).toMatchObject({ saved: [name], toasts });
    expect(state()).toMatchObject({ downloadProgress: { state: 'ready' }, canInstallUpdate: false });
  });

  it.each([
    ['call', 'прервёт звонок'],
    ['unsent', 'Неотправленное пропадёт'],
  ] as const)('a reload warns of running work (%s), and needs a second, deliberate press', async (work, warning) => {
    const { page, updater } = await openChecked('compact');
    const pressAfter = (ms: number) => page.pass(ms).then(updater.startOtaUpdate);
    page.work = work;
    // The first press warns. The second comes 200 ms later, too soon to be deliberate, and the
    // third a minute later, when the warning has lapsed. The press 2 seconds after that one is
    // taken as the answer.
    for (const ms of [0, 200, 60_000]) await pressAfter(ms);
    expect(page.reload).not.toHaveBeenCalled();
    expect(page.toasts.at(-1)).toContain(warning);
    await pressAfter(2000);
    expect(page.reload).toHaveBeenCalledOnce();
  });

  it.each([
    [next, [expect.stringContaining('Вышла новая версия')]],
    [{ version: CLIENT_APP_VERSION, versionCode: CODE }, []],
  ])('code that fails to load is put down to a new release only if there is one (%#)', async (release, toasts) => {
    const { page } = await open('wide', release);
    page.missCode();
    // The second failure arrives while the first is still being explained and is ignored, hence
    // one toast at most. In the second case the server has the installed version, so there is no
    // newer release to name.
    page.missCode();
    await settle();
    expect(page.toasts).toEqual(toasts);
  });

  it('a file that was replaced since the last check fails once, and the retry knows its digest', async () => {
    vi.stubGlobal('fetch', async () => new Response('abc'));
    const { page, updater, state } = await openChecked('wide', { ...next, setupSha256: '00' });
    // The digest of the stubbed body, abc, in capitals; the comparison must therefore ignore case.
    // The test makes no further check itself, so this value can reach the retry only through a
    // check by the updater.
    page.release = { ...next, setupSha256: 'BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD' };
    await updater.startUpdateDownload();
    await settle();
    expect([state().downloadProgress.state, page.saved]).toEqual(['error', []]);
    await updater.startUpdateDownload();
    expect([state().updateNotice, page.saved]).toEqual([null, ['QEL_Setup.exe']]);
  });

  it.each(['the user', 'the end of the updater'])('a download is ended by the next one, and by %s', async (end) => {
    const signals = new Set<AbortSignal>();
    vi.stubGlobal('fetch', async (_: string, { signal }: { signal: AbortSignal }) => {
      signals.add(signal);
      // An aborted signal doesn't fire its event again, so waiting for it would hang. Otherwise
      // the stub behaves like fetch: it stays open until the abort and then rejects with the
      // reason.
      if (!signal.aborted) await new Promise((resolve) => signal.addEventListener('abort', resolve));
      throw signal.reason;
    });
    const { page, updater, stop, state } = await openChecked('compact');
    const [first, second] = [updater.startUpdateDownload(), updater.startUpdateDownload()];
    // The first download ends because the second one began. Its late rejection must not touch the
    // progress, which belongs to the second by now.
    await first;
    expect(state().downloadProgress.state).toBe('downloading');
    await Promise.all([end === 'the user' ? updater.cancelUpdateDownload() : stop(), second]);
    expect([state().downloadProgress.state, page.toasts]).toEqual(['cancelled', []]);
    // Two entries show that each download had a signal of its own, and that both were really
    // aborted instead of merely being disregarded.
    expect([...signals].map(({ aborted }) => aborted)).toEqual([true, true]);
  });
});

describe('in the desktop shell', () => {
  const signed = { ...next, setupSha256: 'a', setupSignature: 'b', exeSha256: 'c', exeSignature: 'd' };

  it.each([
    [false, { url: `${HOME}/QEL_Setup.exe`, fileName: 'QEL_Setup.exe', expectedSha256: 'a', expectedSignature: 'b' }],
    [true, { url: `${HOME}/QEL.exe`, fileName: 'QEL.exe', expectedSha256: 'c', expectedSignature: 'd' }],
  ])('the bridge downloads its own kind (portable: %s)', async (isPortable, request) => {
    const { bridge, emit } = enterDesktop({ isPortable });
    const { page, updater, state } = await openChecked('wide', signed);
    await updater.startUpdateDownload();
    expect(bridge.downloadUpdate).toHaveBeenCalledExactlyOnceWith(request);
    emit({ state: 'ready', percent: 100 });
    expect(state().canInstallUpdate).toBe(true);
    await updater.installUpdate();
    expect(state().updateNotice).toBe('Не удалось запустить установщик: нет прав');
    bridge.installUpdate.mockResolvedValue({ ok: true, error: '' });
    await updater.installUpdate();
    expect(state().updateNotice).toBeNull();

    // A finished installer belongs to its release. When a check stores another version,
    // storeRelease drops readyInstaller, and the old file is no longer offered.
    page.release = { version: '99.1' };
    await updater.checkForUpdate();
    expect(state().canInstallUpdate).toBe(false);
  });

  it.each(['setupSha256', 'setupSignature'])('the bridge gets no installer without %s', async (field) => {
    const { bridge } = enterDesktop();
    // One of the two is not enough for the bridge, which would run the file. In a browser the same
    // release without digest and signature can still be saved.
    const { updater, state } = await openChecked('wide', { ...signed, [field]: '' });
    await updater.startUpdateDownload();
    expect(bridge.downloadUpdate).not.toHaveBeenCalled();
    expect(state().downloadProgress).toMatchObject({ state: 'error', error: expect.stringContaining('подписи') });
  });

  it('a failure stays when the first record arrives, and goes when the next release does', async () => {
    enterDesktop();
    const { page, updater, state } = await open('wide', { ...signed, webVersion: '99.1' });
    // No check has been made, so there is no digest or signature to send and the download fails.
    // The first record then replaces null, which storeRelease doesn't count as news, and the error
    // stays.
    await updater.startUpdateDownload();
    await updater.checkForUpdate();
    expect(state().downloadProgress.state).toBe('error');
    // The version is unchanged, but webVersion goes from 99.1 to 99.2. That is news enough to
    // clear an error, though it would not discard a finished installer.
    page.release = { ...signed, webVersion: '99.2' };
    await updater.checkForUpdate();
    expect(state().downloadProgress.state).toBe('idle');
  });

  it.each([
    ['answers with an error', async () => ({ ok: false, error: 'Диск полон' })],
    ['throws', () => Promise.reject(new Error('Диск полон'))],
  ])('a download fails when the bridge %s, until the next try', async (_, answer) => {
    enterDesktop().bridge.downloadUpdate.mockImplementationOnce(answer);
    const { updater, state } = await openChecked('wide', signed);
    await updater.startUpdateDownload();
    expect(state()).toMatchObject({ downloadProgress: { state: 'error' }, updateNotice: 'Диск полон' });
    // The failing answer was set for one call. This time the bridge accepts, and the progress
    // stays at downloading because the end would come as an event.
    await updater.startUpdateDownload();
    expect(state()).toMatchObject({ downloadProgress: { state: 'downloading' }, updateNotice: null });
  });

  it.each([
    ['apk', true],
    ['portable', true],
    // It was written over.
    ['setup', false],
  ] as const)('after a failed download of "%s", the finished installer is offered: %s', async (kind, isOffered) => {
    const { bridge, emit } = enterDesktop();
    const { updater, state } = await openChecked('wide', signed);
    await updater.startUpdateDownload();
    emit({ state: 'ready' });
    // Both routes are made to fail, the page's own fetch and the bridge, since the kind decides
    // which of them is taken.
    vi.stubGlobal('fetch', async () => new Response('', { status: 404 }));
    bridge.downloadUpdate.mockRejectedValue(new Error('Обрыв'));
    await updater.startUpdateDownload({ kind });
    expect(state()).toMatchObject({ downloadProgress: { state: 'error' }, canInstallUpdate: isOffered });
  });

  it('the installer restarts the program, so it warns as a reload does', async () => {
    const { bridge } = enterDesktop();
    const { page, updater } = await openChecked('wide', signed);
    page.work = 'call';
    await updater.installUpdate();
    expect([bridge.installUpdate.mock.calls, page.toasts]).toEqual([[], [expect.stringContaining('прервёт звонок')]]);
  });

  it.each(['getUpdateState', 'downloadUpdate'] as const)(
    'a late answer to %s covers no newer progress',
    async (asked) => {
      const answer = pending<{ state: string; error: string }>();
      const { bridge, emit } = enterDesktop();
      // The status is asked for at the start, the download by the first press. Either answer is
      // held back here while that download is cancelled and a second one begins.
      bridge[asked].mockReturnValueOnce(answer.promise);
      const { updater, state } = await openChecked('wide', signed);
      void updater.startUpdateDownload();
      await updater.cancelUpdateDownload();
      await updater.startUpdateDownload();
      emit({ state: 'verifying' });
      // One object serves both cases: as a status it says downloading, and as the answer to a
      // download it lacks ok and carries an error. Neither may replace verifying.
      answer.resolve({ state: 'downloading', error: 'Отменено' });
      await settle();
      expect(state().downloadProgress.state).toBe('verifying');
    },
  );

  it('a download that outlived a reload shows, and is cancelled only when the bridge says so', async () => {
    const { bridge } = enterDesktop();
    bridge.getUpdateState.mockResolvedValue({ state: 'downloading' });
    bridge.cancelUpdateDownload.mockRejectedValueOnce(new Error());
    const { updater, state } = await openChecked('wide');
    // The bridge rejects this call, so the file may still be coming in and the progress must not
    // claim otherwise.
    await updater.cancelUpdateDownload();
    expect(state().downloadProgress.state).toBe('downloading');
    await updater.cancelUpdateDownload();
    expect(state().downloadProgress.state).toBe('cancelled');
  });

  it('a bridge that throws at the subscription does not take the page down', async () => {
    enterDesktop().bridge.onUpdateProgress.mockImplementation(() => {
      throw new Error('No such channel');
    });
    const { stop, state } = await openChecked('wide');
    expect(state().showUpdatePrompt).toBe(true);
    // The subscription gave back nothing to call, so the stop has to manage without it too.
    stop();
  });

  it("the page downloads an Android package by itself, and the shell's progress does not cover it", async () => {
    vi.stubGlobal('fetch', async () => new Response('file'));
    const { emit } = enterDesktop();
    const { page, updater, state } = await openChecked('wide');
    const downloading = updater.startUpdateDownload({ kind: 'apk' });
    // The page is the downloader now, so progress reported by the shell concerns some other file
    // and is passed over.
    emit({ state: 'cancelled' });
    expect(state().downloadProgress.state).toBe('downloading');
    await downloading;
    expect([page.saved, state().canInstallUpdate]).toEqual([['QEL.apk'], false]);
  });

  it('the page reloads by itself only when the bridge does not', async () => {
    const { bridge } = enterDesktop();
    const { page, updater } = await openChecked('wide');
    await updater.startOtaUpdate();
    expect(page.reload).not.toHaveBeenCalled();
    bridge.reloadFresh.mockRejectedValue(new Error());
    await updater.startOtaUpdate();
    expect(page.reload).toHaveBeenCalledOnce();
  });
});

describe('in the Android shell', () => {
  it('a web bundle is applied once and cannot be cancelled', async () => {
    const { plugin, emit } = enterAndroid();
    const { updater, state } = await openChecked('compact', { ...next, otaSize: 5, otaSha256: 'a', otaSignature: 'b' });
    void updater.startUpdateDownload();
    await emit('apkDownloadProgress', { state: 'downloading', percent: 40 });
    // The bundle is still on its way. Cancelling leaves it alone, and the second start returns
    // early because the progress is busy, so the shell is asked once.
    await Promise.all([updater.cancelUpdateDownload(), updater.startOtaUpdate()]);
    expect(state()).toMatchObject({
      canCancelDownload: false,
      downloadProgress: { state: 'downloading', percent: 40 },
    });
    // The release has no webVersion or webVersionCode, so applyBundle sends its version 99.0 and
    // its code, CODE + 1, which are the two fields of next.
    expect(plugin.downloadAndApplyOta).toHaveBeenCalledExactlyOnceWith({
      url: `${HOME}/ota-bundle.zip`,
      expectedSha256: 'a',
      expectedSignature: 'b',
      ...next,
    });
  });

  it('a package waits for the permission, and is installed when the user returns with it', async () => {
    const { plugin, resume } = enterAndroid();
    const { page, updater, state } = await openChecked('compact', { ...next, otaAvailable: true });
    await updater.startUpdateDownload({ forceNativeApk: true });
    expect(state().downloadProgress).toMatchObject({ state: 'permission_required', percent: 100 });
    await page.pass(400);
    // The pause between checks is over by now. If the return below makes no check, that is because
    // a package awaits its permission and not because it came too early.
    await page.pass(300_000);
    page.askServer.mockClear();
    await resume();
    expect([plugin.installDownloadedApk.mock.calls, page.askServer.mock.calls]).toEqual([[], []]);

    plugin.canRequestPackageInstalls.mockResolvedValue({ allowed: true });
    // Both returns ask the shell before either gets its answer. The first then clears the flag, so
    // the second installs nothing.
    await Promise.all([resume(), resume()]);
    expect(plugin.installDownloadedApk).toHaveBeenCalledOnce();
    expect(page.toasts).toEqual(['Разрешите установку обновлений для QEL', 'Запуск установки обновления...']);
  });

  it('a failed installation shows until the next try', async () => {
    // The shell already holds a newer package, so installUpdate has something to install without a
    // download before it.
    const { plugin } = enterAndroid({ hasCachedApk: true, cachedVersionCode: CODE + 1 });
    plugin.installDownloadedApk.mockRejectedValueOnce({ message: 'Нет места' });
    const { updater, state } = await openChecked('wide');
    await updater.installUpdate();
    expect(state()).toMatchObject({ updateNotice: 'Нет места', downloadProgress: { error: 'Нет места' } });
    await updater.installUpdate();
    expect(state()).toMatchObject({ updateNotice: null, downloadProgress: { error: undefined } });
  });

  it('a package that is downloaded anew is not installed before it is here', async () => {
    const { plugin, resume } = enterAndroid();
    const { updater } = await openChecked('compact');
    // Leaves the updater waiting for the permission. The forced download below has to end that
    // wait, or the return would install while the new package is still on its way.
    await updater.startUpdateDownload();
    plugin.downloadAndInstallApk.mockReturnValue(new Promise(() => {}));
    plugin.canRequestPackageInstalls.mockResolvedValue({ allowed: true });
    void updater.startUpdateDownload({ forceDownload: true });
    await resume();
    expect(plugin.installDownloadedApk).not.toHaveBeenCalled();
  });

  // A package the shell holds is used if its code is above the installed one: CODE + 1 is
  // installed at once, CODE is downloaded anew. Forcing the download passes over even a usable
  // package.
  it.each([
    [CODE + 1, {}, 'installDownloadedApk'],
    [CODE + 1, { forceDownload: true }, 'downloadAndInstallApk'],
    [CODE, {}, 'downloadAndInstallApk'],
  ] as const)('a waiting package of code %i with %o leads to %s', async (cachedVersionCode, options, method) => {
    const { plugin } = enterAndroid({ hasCachedApk: true, cachedVersionCode });
    await (await openChecked('compact')).updater.startUpdateDownload(options);
    expect(plugin[method]).toHaveBeenCalledOnce();
  });

  it.each([
    [false, 'error', ['Обрыв']],
    [true, 'cancelled', []],
  ])(
    'the one download at a time shows its failure unless the user cancelled (%s)',
    async (isCancelled, progress, toasts) => {
      const download = pending<never>();
      const { plugin } = enterAndroid();
      plugin.downloadAndInstallApk.mockReturnValue(download.promise);
      const { page, updater, state } = await openChecked('compact');
      const downloading = updater.startUpdateDownload();
      await updater.startUpdateDownload();
      expect(plugin.downloadAndInstallApk).toHaveBeenCalledOnce();
      // Cancelling ends the turn before the rejection below arrives, so the failure is dropped and
      // the state stays cancelled. Without it the same rejection gives an error and a toast.
      if (isCancelled) await updater.cancelUpdateDownload();
      download.reject({ message: 'Обрыв' });
      await downloading;
      expect([state().downloadProgress.state, page.toasts]).toEqual([progress, toasts]);
    },
  );
});

// The package or shell gives its name when its code is above this build's; otherwise the build's
// own version stands, also when the name is no text. A nativeVersionCode of 0 gives way to
// versionCode. When the shell fails to answer, its platform is still known.
it.each([
  ['an older package', () => enterAndroid({ versionCode: 1 }), { version: CLIENT_APP_VERSION, nativeVersionCode: 1 }],
  ['a newer package', () => enterAndroid({ versionCode: CODE + 1 }), { version: 'package', versionCode: CODE }],
  ['a newer bundle', () => enterAndroid({ activeOtaVersionCode: CODE + 2 }), { webVersionCode: CODE + 2 }],
  ['a silent plugin', () => enterAndroid().plugin.getAppVersion.mockRejectedValue(0), { otaSupported: false }],
  ['a newer shell', () => enterDesktop({ nativeVersionCode: 0, versionCode: CODE + 1 }), { version: 'shell' }],
  [
    'no text as a name',
    () => enterAndroid({ versionCode: CODE + 1, versionName: {} }),
    { version: CLIENT_APP_VERSION },
  ],
  [
    'no text as a version',
    () => enterDesktop({ nativeVersionCode: CODE + 1, version: {} }),
    { version: CLIENT_APP_VERSION },
  ],
  ['a silent bridge', () => enterDesktop().bridge.getVersion.mockRejectedValue(0), { platform: 'desktop' }],
  ['a bridge that is no shell', () => vi.stubGlobal('qelDesktop', {}), { platform: 'web' }],
])('describes the installed client with %s', async (_, enter, described) => {
  enter();
  expect((await openChecked('compact')).state().installedInfo).toMatchObject(described);
});
