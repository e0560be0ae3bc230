import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chrome.exe'];
const MAC = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
];

function runnable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The Chromium that tests and measurements drive: QEL_BROWSER, else the first one on the PATH. */
export function findBrowser() {
  const chosen = process.env.QEL_BROWSER;
  if (chosen) return chosen;
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const candidates = folders.flatMap((folder) => NAMES.map((name) => join(folder, name)));
  return [...candidates, ...MAC.filter((path) => existsSync(path))].find(runnable);
}

/**
 * Chromium's memory sampler now and then puts an empty string at an odd address. Fontconfig takes an odd address for
 * an offset, and the whole browser crashes as it opens a window. The flag replaces Playwright's, so its two features
 * are named again.
 */
const WITHOUT_MEMORY_SAMPLER =
  '--enable-features=CDPScreenshotNewSurface,SkipListAccountsWithoutGaiaCookies,GwpAsanMalloc:ProcessSamplingProbability/0';

/** A second `--disable-features` replaces Playwright's, so its list is repeated. Compare the two when upgrading it. */
const DISABLED_BY_PLAYWRIGHT = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'HttpsFirstBalancedModeAutoEnable',
  'LensOverlay',
  'MediaRouter',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'TcpPortRandomizationWin',
  'OptimizationHints',
  'NetworkTimeServiceQuerying',
  'AimEnabled',
  'PreconnectToSearch',
  'msForceBrowserSignIn',
  'msEdgeUpdateLaunchServicesPreferredVersion',
];

/** For each window Chromium renders the address bar's popups in a process of their own, and keeps a spare process. */
const UNUSED_RENDERERS = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'SpareRendererForSitePerProcess'];

/** Saves tests the work that no page needs. Benchmarks keep the browser as users have it. */
const TEST_FLAGS = [`--disable-features=${[...DISABLED_BY_PLAYWRIGHT, ...UNUSED_RENDERERS].join(',')}`];

/** Two cameras and a microphone that need no permission, and sound that needs no tap. */
export const FAKE_DEVICES = [
  '--use-fake-device-for-media-stream=device-count=2',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
];

/** How Playwright starts that browser, with these further flags. */
export function launchOptions(...flags) {
  const testFlags = process.env.VITEST ? TEST_FLAGS : [];
  return { executablePath: findBrowser(), args: [WITHOUT_MEMORY_SAMPLER, ...testFlags, ...flags] };
}
