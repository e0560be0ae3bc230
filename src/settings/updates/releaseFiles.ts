import { isFileMissing, type ReleaseFileKind } from '../../../protocol/release';
import type { DownloadKind, UpdaterState } from './updater';

export const FILE_KINDS = { setup: 'setup', portable: 'exe', apk: 'apk' } satisfies Record<
  DownloadKind,
  ReleaseFileKind
>;

/** A fresh server has no installers yet. A package that the Android shell has downloaded needs none. */
export function canDownload({ updateInfo, hasReadyCachedUpdate }: UpdaterState, kind: DownloadKind): boolean {
  return (kind === 'apk' && hasReadyCachedUpdate) || !isFileMissing(updateInfo, FILE_KINDS[kind]);
}
