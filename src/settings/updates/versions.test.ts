/*
 * Pins down how versions are ordered, which kind of update a client is offered and under what
 * name. The tables run the same three clients against small release records, so a changed rule
 * shows up as a named row. The last test uses the project's own release record instead of a
 * made-up one.
 */
import { expect, it } from 'vitest';
import { type AppUpdateInfo, normalizeRelease } from '../../../protocol/release';
import built from '../../../public/version.json';
import { describeBuild, type InstalledClientInfo } from './installedClient';
import { compareSemver, getOfferedVersion, resolveUpdateMode, type UpdateMode } from './versions';

// Borders between letters and digits split a pre-release as separators do, so "2.0beta25" and
// "2.0-BETA.25" both become ['beta', 25]. A text without leading digits has the core [0], which is
// why "beta" equals "0.0.0".
it.each([
  ['2.0 beta 25', '2.0 beta 3', 1],
  ['2.0', '2.0 beta 25', 1],
  ['v2.0.0', '2', 0],
  ['2.0beta25', '2.0-BETA.25', 0],
  ['1.2.3+7', '1.2.3', 0],
  ['1.10', '1.9', 1],
  ['2.0 beta', '2.0 beta 1', -1],
  ['2.0-rc1', '2.0-beta9', 1],
  ['2.0 1', '2.0 beta', -1],
  ['', '0.0.0', 0],
  ['beta', '0.0.0', 0],
])('compares "%s" with "%s" as %i', (a, b, order) => {
  // Negating an order of 0 gives -0, which `toEqual` tells apart from 0, hence the `|| 0`.
  expect([compareSemver(a, b), compareSemver(b, a)]).toEqual([order, -order || 0]);
});

const web: InstalledClientInfo = { platform: 'web', version: '2.0', versionCode: 72 };
/**
 * The shell's code is one below the interface's 72, so a row shows which of the two was compared:
 * a minimum of 72 is above this shell, and 71 is not.
 */
const desktop: InstalledClientInfo = { ...web, platform: 'desktop', nativeVersionCode: 71 };
const android: InstalledClientInfo = { ...web, platform: 'android', nativeVersionCode: 71, otaSupported: true };
const newer = { version: '2.1', versionCode: 73 };

// Without a bundle, Android compares package codes: release 72 against shell 71 gives "native",
// though the interface is at 72 already.
it.each<[string, InstalledClientInfo, AppUpdateInfo | null, UpdateMode]>([
  ['no record', web, null, 'none'],
  ['an empty record', web, {}, 'none'],
  ['a higher code with an older text', web, { version: '1.0', versionCode: 73 }, 'ota'],
  ['a lower code with a newer text', web, { version: '3.0', versionCode: 71 }, 'none'],
  ['equal codes and a newer text', web, { version: '2.1', versionCode: 72 }, 'ota'],
  ['a code of 0 and a newer text', web, { version: '2.1', versionCode: 0 }, 'ota'],
  ['a newer release with the same interface', web, { ...newer, webVersion: '2.0', webVersionCode: 72 }, 'none'],
  ['minimums in a browser', web, { minDesktopNativeCode: 99, minAndroidNativeCode: 99 }, 'none'],
  ['desktop below the minimum', desktop, { minDesktopNativeCode: 72 }, 'native'],
  ['desktop at the minimum', desktop, { ...newer, minDesktopNativeCode: 71 }, 'ota'],
  ['desktop of unknown code', { ...desktop, nativeVersionCode: 0 }, { minDesktopNativeCode: 99 }, 'none'],
  ['Android below the minimum', android, { ...newer, otaAvailable: true, minAndroidNativeCode: 72 }, 'native'],
  ['Android with a bundle', android, { ...newer, otaAvailable: true }, 'ota'],
  ['Android with the size of a bundle', android, { ...newer, otaSize: 1 }, 'ota'],
  ['Android that runs the bundle already', android, { version: '2.0', versionCode: 72, otaSize: 1 }, 'none'],
  ['Android without a bundle, by its package', android, { version: '2.0', versionCode: 72, otaSize: 0 }, 'native'],
  ['Android that takes no bundles', { ...android, otaSupported: false }, { ...newer, otaSize: 1 }, 'native'],
  ['Android with the current package', android, { version: '2.0', versionCode: 71, webVersion: '9' }, 'none'],
])('%s', (_, installed, release, mode) => {
  expect(resolveUpdateMode(installed, release)).toBe(mode);
});

// The client is `web` at "2.0" in each row. In the third row the texts are equal and only the code
// rose, so the code is added to the name.
it.each<[string, AppUpdateInfo, UpdateMode, string]>([
  ['a new interface', { version: '2.0', versionCode: 72, webVersion: '2.1', webVersionCode: 73 }, 'ota', '2.1'],
  ['a new package', { version: '2.2', versionCode: 74, webVersion: '2.1' }, 'native', '2.2'],
  [
    'a raised code alone',
    { version: '2.0', versionCode: 72, webVersion: '2.0', webVersionCode: 73 },
    'ota',
    '2.0 (73)',
  ],
  ['nothing new', { version: '2.0', versionCode: 72 }, 'none', '2.0'],
])('%s is offered by its own name', (_, release, mode, name) => {
  expect(getOfferedVersion(web, release, mode)).toBe(name);
});

it.each([
  ['a browser', web, '2.1'],
  ['an Android app', android, '2.1'],
  ['an Android app that takes no bundles', { ...android, otaSupported: false }, '2.0'],
])('%s that is current reads the version that it is compared with', (_, client, name) => {
  // The package is older than its interface. A client that takes interfaces compares 73 with 73
  // and reads "2.1". The Android app without bundles compares package 71 with 71, then the texts,
  // where "2.0" is older than "2.1", and reads "2.0".
  const release = { version: '2.0', versionCode: 71, webVersion: '2.1', webVersionCode: 73, otaSize: 1 };
  const installed = { ...client, version: '2.1', versionCode: 73 };
  expect(resolveUpdateMode(installed, release)).toBe('none');
  expect(getOfferedVersion(installed, release, 'none')).toBe(name);
});

it.each(['web', 'desktop', 'android'] as const)('offers nothing to a %s client of the same build', (platform) => {
  // Fails when the release record and the build's own description drift apart so far that a fresh
  // build would be offered an update.
  expect(resolveUpdateMode({ ...describeBuild(), platform }, normalizeRelease(built))).toBe('none');
});
