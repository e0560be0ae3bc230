import type { AppUpdateInfo } from '../../../protocol/release';
import type { InstalledClientInfo } from './installedClient';

/** "ota" changes only the interface; "native" needs a new package or installer. */
export type UpdateMode = 'none' | 'ota' | 'native';

type Order = 1 | 0 | -1;

const compare = <Value>(a: Value, b: Value): Order => (a > b ? 1 : a < b ? -1 : 0);

/** "2.0 beta 25" has the core [2, 0] and the pre-release ['beta', 25]. */
function parseVersion(version = '') {
  const text = version.trim().replace(/^v/i, '').replace(/\+.*/s, '');
  const [, core = text, rest = ''] = /^(\d+(?:\.\d+)*)(.*)$/s.exec(text) ?? [];
  const preRelease = rest
    .split(/[\s._-]+|(?<=\p{L})(?=\d)|(?<=\d)(?=\p{L})/u)
    .filter(Boolean)
    .map((piece) => (/^\d+$/.test(piece) ? Number(piece) : piece.toLowerCase()));
  return { core: core.split('.').map((piece) => Number(piece) || 0), preRelease };
}

/** A missing piece is older than a number, and a number older than a text. */
function comparePieces(a?: number | string, b?: number | string): Order {
  const rank = (piece: unknown) => ['undefined', 'number', 'string'].indexOf(typeof piece);
  return compare(rank(a), rank(b)) || compare(a, b);
}

function compareLists<Piece>(a: Piece[], b: Piece[], comparePiece: (a?: Piece, b?: Piece) => Order): Order {
  for (let index = 0; index < Math.max(a.length, b.length); index += 1) {
    const order = comparePiece(a[index], b[index]);
    if (order) return order;
  }
  return 0;
}

/** 1 when `a` is newer, -1 when it is older. */
export function compareSemver(a?: string, b?: string): Order {
  const [first, second] = [parseVersion(a), parseVersion(b)];
  return (
    compareLists(first.core, second.core, (one = 0, other = 0) => compare(one, other)) ||
    // "2.0" is newer than "2.0 beta 25".
    compare(first.preRelease.length === 0, second.preRelease.length === 0) ||
    compareLists(first.preRelease, second.preRelease, comparePieces)
  );
}

/** The codes decide where both are known and differ; otherwise the texts do. */
export function compareVersionWithOptionalCode(a?: string, b?: string, codeA = 0, codeB = 0): Order {
  return (codeA > 0 && codeB > 0 && compare(codeA, codeB)) || compareSemver(a, b);
}

/** The release may have a newer interface than package. An Android shell can take it only as a bundle. */
function takesInterface({ platform, otaSupported }: InstalledClientInfo, release: AppUpdateInfo): boolean {
  const isBundleOffered = release.otaAvailable || (release.otaSize ?? 0) > 0;
  return platform !== 'android' || Boolean(otaSupported && isBundleOffered);
}

/** The version that the release has for this client: an interface of its own, or a whole package. */
export function getOfferedVersion(installed: InstalledClientInfo, release: AppUpdateInfo, mode: UpdateMode): string {
  const isInterface = mode !== 'native' && takesInterface(installed, release);
  const version = (isInterface && release.webVersion) || release.version || '';
  const code = (isInterface ? release.webVersionCode : undefined) ?? release.versionCode;
  // Where only the code was raised, "beta 25 → beta 25" would say nothing.
  const isSameText = mode !== 'none' && version === installed.version;
  return isSameText && code ? `${version} (${code})` : version;
}

export function resolveUpdateMode(installed: InstalledClientInfo, release: AppUpdateInfo | null): UpdateMode {
  if (!release) return 'none';
  const nativeCode = installed.nativeVersionCode ?? installed.versionCode ?? 0;
  const isBelow = (minimum = 0) => nativeCode > 0 && minimum > nativeCode;

  if (installed.platform === 'desktop' && isBelow(release.minDesktopNativeCode)) return 'native';
  if (installed.platform === 'android') {
    if (isBelow(release.minAndroidNativeCode)) return 'native';
    if (!takesInterface(installed, release)) {
      const packageCode = nativeCode || installed.versionCode;
      const order = compareVersionWithOptionalCode(
        release.version,
        installed.version,
        release.versionCode,
        packageCode,
      );
      return order > 0 ? 'native' : 'none';
    }
  }

  const order = compareVersionWithOptionalCode(
    release.webVersion || release.version,
    installed.webVersion || installed.version,
    release.webVersionCode ?? release.versionCode,
    installed.webVersionCode ?? installed.versionCode,
  );
  return order > 0 ? 'ota' : 'none';
}
