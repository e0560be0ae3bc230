/*
 * Uploads pictures that are costly to parse and measures how long an unrelated health request
 * waits meanwhile. The server runs in a process of its own, so its work doesn't hold up the clock
 * here. A plain photo gives the yardstick, and each picture keeps its best round. The pack must
 * exist before the first upload, and the server is killed before its folder is removed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { startServerProcess } from '../e2e/testing/session/serverProcess';
import { fileForm, STICKER_FILES } from '../server/testing/stickerFiles';
import { register } from '../server/testing/testPerson';
import { report } from './page';

const BYTES = 4 * 1024 * 1024;
const UPLOADS = 5;
/** The best of them counts, so that whatever else the machine does spoils none. */
const ROUNDS = 4;

/**
 * In latin1 each character becomes one byte, so `\xff` stays 255 instead of turning into two bytes
 * of UTF-8. The filling repeats until 4 MiB are full: one of four bytes fits in 1,048,576 times.
 */
const filled = (start: string | Buffer, filling: string) =>
  Buffer.concat([Buffer.from(start as string, 'latin1'), Buffer.alloc(BYTES, filling, 'latin1')]);

const plain = filled(STICKER_FILES.jpg, 'a photo');
/** Each takes somebody's parser long. */
const tedious = {
  'a photo without an end to its header': filled('\xff\xd8', '\xff'),
  'a photo of a million parts': filled('\xff\xd8', '\xff\xfe\0\x02'),
  'an AVIF of thousands of kinds': filled('\0\0\x80\0ftypavif', 'mif1'),
  'an AVIF of countless parts': filled('\0\0\0\x14ftypavif\0\0\0\0avif', '\0\0\0\x08free'),
  'an animation of a few kilobytes that unpacks to 16 MiB': gzipSync(`{"layers":[${'""'.repeat(8_000_000)}]}`),
};

const folder = mkdtempSync(join(tmpdir(), 'qel-tedious-'));
const server = await startServerProcess(folder);

try {
  const anna = await register(server, 'anna');
  const { pack } = await anna.post('/api/stickers/packs', { name: 'x' });

  /** The longest that somebody else waits for an answer meanwhile, in milliseconds. */
  async function longestWait(sticker: Buffer): Promise<number> {
    let isUploading = true;
    const uploading = (async () => {
      for (let count = 0; count < UPLOADS; count += 1) {
        await anna.call('POST', `/api/stickers/packs/${pack.id}/stickers`, fileForm('sticker', sticker));
      }
      isUploading = false;
    })();
    let longest = 0;
    // The probes follow one another without a pause, so there is nearly always one waiting when
    // the server gets stuck.
    while (isUploading) {
      const begun = performance.now();
      await (await fetch(`${server.url}/api/health`)).text();
      longest = Math.max(longest, performance.now() - begun);
    }
    await uploading;
    return longest;
  }

  const stickers = [plain, ...Object.values(tedious)];
  // Any measured wait is below infinity, so the first round sets every entry and later ones can
  // only lower it.
  const waits = stickers.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [index, sticker] of stickers.entries()) {
      waits[index] = Math.min(waits[index] ?? 0, await longestWait(sticker));
    }
  }
  // The plain photo leads `stickers`, so its wait comes first. The others keep the order of the
  // keys of `tedious`, which is why one index fits both below.
  const [bare = 0, ...others] = waits;
  console.log(`  ${bare.toFixed(1)} ms beside a plain photo`);
  for (const [index, name] of Object.keys(tedious).entries()) {
    console.log(`  ${others[index]?.toFixed(1)} ms beside ${name}`);
  }
  // The worst picture decides: 8 ms beside the plain photo and 20 ms beside the slowest give 2.5.
  report(
    'the longest wait of others beside a tedious picture, to that beside a plain photo',
    Math.max(...others) / bare,
    {
      atMost: 3,
    },
  );
  anna.leave();
} finally {
  await server.kill();
  rmSync(folder, { recursive: true, force: true });
}
