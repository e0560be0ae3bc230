import { type DownloadProgress, formatFileSizeMb, formatSpeedMb } from '../progress';
import type { UpdaterState } from '../updater';

/** "Обновить (12.0 МБ)", or the bare label while the size is unknown. */
export function withSize(label: string, bytes?: number): string {
  const size = formatFileSizeMb(bytes);
  return size ? `${label} (${size})` : label;
}

/** "40% • 2.0 МБ/с" */
export function describePace({ percent, speedBytesPerSec }: DownloadProgress): string {
  const speed = formatSpeedMb(speedBytesPerSec);
  return speed ? `${percent}% • ${speed}` : `${percent}%`;
}

/** "4.0 МБ / 10.0 МБ"; empty while the total is unknown. */
export function describeBytes({ downloadedBytes, totalBytes }: DownloadProgress): string {
  return totalBytes > 0 ? `${formatFileSizeMb(downloadedBytes) || '0.0 МБ'} / ${formatFileSizeMb(totalBytes)}` : '';
}

/** Of the Android package that waits for its installation. */
export function getCachedVersion({ installedInfo, updateInfo }: UpdaterState): string {
  return installedInfo.cachedVersionName || updateInfo?.version || '';
}
