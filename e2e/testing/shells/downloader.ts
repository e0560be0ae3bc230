import { createHash } from 'node:crypto';
import type { DownloadProgress } from '../../../src/settings/updates/progress';

export interface ShellDownload {
  url: string;
  expectedSha256?: string;
  expectedSignature?: string;
}

/** How both shells fetch a file. Each download waits half-way, until the test calls `finish` or the page cancels. */
export function createDownloader(report: (progress: DownloadProgress) => Promise<void>) {
  // Belongs to the latest download. Before the first one it does nothing, and a second call for
  // the same pause changes nothing.
  let endPause: (isCancelled: boolean) => void = () => {};

  /** Null when cancelled. */
  async function download({ url, expectedSha256 }: ShellDownload): Promise<Buffer | null> {
    // Made before the request, so a cancel during the fetch is remembered and takes effect at the
    // pause.
    const pause = new Promise<boolean>((resolve) => {
      endPause = resolve;
    });
    const response = await fetch(url);
    if (!response.ok) throw new Error(`Ошибка сервера HTTP ${response.status}`);
    const file = Buffer.from(await response.arrayBuffer());
    const totalBytes = file.length;

    await report({ state: 'downloading', downloadedBytes: totalBytes / 2, totalBytes, percent: 50 });
    if (await pause) return null;
    await report({ state: 'verifying', downloadedBytes: totalBytes, totalBytes, percent: 100 });
    if (expectedSha256 && createHash('sha256').update(file).digest('hex') !== expectedSha256) {
      throw new Error('Контрольная сумма не совпадает');
    }
    return file;
  }

  return { download, finish: () => endPause(false), cancel: () => endPause(true) };
}
