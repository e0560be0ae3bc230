import { downloadWithFetchProgress } from '../src/settings/updates/releaseDownload';
import { compareSpeed } from './compareSpeed';

export function compare(url: string, sha256: string): Promise<number> {
  return compareSpeed({
    own: () =>
      downloadWithFetchProgress({
        url,
        sha256,
        fileName: 'QEL_Setup.exe',
        signal: new AbortController().signal,
        onProgress: () => {},
        // Writing to the disk is the browser's work, and would slow down the next round.
        save: () => {},
      }),
    async bare() {
      const response = await fetch(url, { cache: 'no-store' });
      await crypto.subtle.digest('SHA-256', await response.arrayBuffer());
    },
  });
}
