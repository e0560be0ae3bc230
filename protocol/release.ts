import { readCount, readFields, readText } from './untrusted';

/** The files of a release, and where each lies unless the record names another address. */
export const DEFAULT_RELEASE_PATHS = {
  /** The web bundle for the Android app. */
  ota: '/ota-bundle.zip',
  apk: '/QEL.apk',
  /** The desktop installer. */
  setup: '/QEL_Setup.exe',
  /** The portable desktop program. */
  exe: '/QEL.exe',
} as const;

export type ReleaseFileKind = keyof typeof DEFAULT_RELEASE_PATHS;

export const RELEASE_FILE_KINDS = Object.keys(DEFAULT_RELEASE_PATHS) as ReleaseFileKind[];

type FileFields = { [Field in `${ReleaseFileKind}${'Url' | 'Sha256' | 'Signature'}`]?: string } & {
  [Field in `${ReleaseFileKind}Size`]?: number;
};

/** The release record: the answer of "/api/version". */
export interface AppUpdateInfo extends FileFields {
  name?: string;
  version?: string;
  versionCode?: number;
  /** The interface; `version` and `versionCode` stand in where these are missing. */
  webVersion?: string;
  webVersionCode?: number;
  /** The oldest packages that can run this interface. */
  minAndroidNativeCode?: number;
  minDesktopNativeCode?: number;
  otaAvailable?: boolean;
}

/** What the record says about one of its files. */
export interface ReleaseFile {
  /** A server path or an absolute address. */
  url: string;
  size?: number;
  sha256?: string;
  signature?: string;
}

export function getReleaseFile(release: AppUpdateInfo | null, kind: ReleaseFileKind): ReleaseFile {
  return {
    url: release?.[`${kind}Url`] || DEFAULT_RELEASE_PATHS[kind],
    size: release?.[`${kind}Size`],
    sha256: release?.[`${kind}Sha256`],
    signature: release?.[`${kind}Signature`],
  };
}

/** The server gives the size of each file that it has. Nothing is known of files elsewhere. */
export function isFileMissing(release: AppUpdateInfo | null, kind: ReleaseFileKind): boolean {
  const { url, size } = getReleaseFile(release, kind);
  return release !== null && size === undefined && url.startsWith('/');
}

/** Versions are shown on screens; nothing else in the record is. */
const MAX_VERSION_LENGTH = 100;

const readFilled = (input: unknown) => readText(input) || undefined;
const readVersion = (input: unknown) => readFilled(input)?.slice(0, MAX_VERSION_LENGTH);

/** The fields that have their type. An empty text counts as missing. */
export function normalizeRelease(input: unknown): AppUpdateInfo {
  const release = readFields<AppUpdateInfo>(input, {
    name: readFilled,
    version: readVersion,
    versionCode: readCount,
    webVersion: readVersion,
    webVersionCode: readCount,
    minAndroidNativeCode: readCount,
    minDesktopNativeCode: readCount,
    otaAvailable: (flag) => flag === true,
  });
  const files = RELEASE_FILE_KINDS.map((kind) =>
    readFields<FileFields>(input, {
      [`${kind}Url`]: readFilled,
      [`${kind}Size`]: readCount,
      [`${kind}Sha256`]: readFilled,
      [`${kind}Signature`]: readFilled,
    }),
  );
  return Object.assign(release, ...files);
}
