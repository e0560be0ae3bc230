import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Prints the prepared answer for the video in its last argument, and fails where there is none. Waits while it is held. */
const SCRIPT = `#!/bin/sh
folder=$(dirname "$0")
echo "$*" >> "$folder/runs"
for link; do :; done
while [ -e "$folder/held" ]; do sleep 0.05; done
exec cat "$folder/\${link##*=}.json"
`;

/** A small program for the setting `ytDlp`. */
export function createFakeYtDlp() {
  const folder = mkdtempSync(join(tmpdir(), 'qel-yt-dlp-'));
  const program = join(folder, 'yt-dlp');
  writeFileSync(program, SCRIPT, { mode: 0o755 });
  writeFileSync(join(folder, 'runs'), '');
  return {
    program,
    answer: (videoId: string, video: object) => writeFileSync(join(folder, `${videoId}.json`), JSON.stringify(video)),
    /** No run ends until the returned function is called. */
    hold(): () => void {
      writeFileSync(join(folder, 'held'), '');
      return () => rmSync(join(folder, 'held'));
    },
    /** The arguments of each run so far. */
    runs: () => readFileSync(join(folder, 'runs'), 'utf8').split('\n').filter(Boolean),
    remove: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/** A format with picture and sound, as the program lists it. */
export function playableFormat(url: string, height = 360, more: object = {}): object {
  return { url, height, protocol: 'https', ext: 'mp4', vcodec: 'avc1.42001E', acodec: 'mp4a.40.2', ...more };
}
