/*
 * Opens sealed files in a real browser and looks at what lies in its private folder meanwhile. The
 * tests share one key and one pattern of content, and the last one places a file by hand instead.
 * The `afterEach` waits until no file is left, so it is what proves the removal after a release, a
 * damaged container or a full storage.
 */
import { afterEach, expect, it, onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';
import { encodeQel2Header, encryptQel2Chunk } from '../../../protocol/crypto/containers';
import { QEL2_CHUNK_PLAIN_SIZE } from '../../../protocol/limits';
import { decryptFileResponse } from './arrivingFile';
import { removeForgottenFiles } from './diskFile';
import { releaseDecryptedFile } from './openedFile';

const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
/**
 * `OpenedFile` turns to the disk with its second append, so the content must span more than one
 * chunk.
 */
const size = 2 * QEL2_CHUNK_PLAIN_SIZE + 1000;
const content = new Uint8Array(size).map((_, index) => (index * 7919) % 251);

async function seal(length = size): Promise<Blob> {
  const parts: BlobPart[] = [encodeQel2Header(length)];
  for (let start = 0; start < length; start += QEL2_CHUNK_PLAIN_SIZE) {
    const chunk = content.subarray(start, start + QEL2_CHUNK_PLAIN_SIZE);
    parts.push(...(await encryptQel2Chunk(key, start / QEL2_CHUNK_PLAIN_SIZE, chunk)));
  }
  return new Blob(parts);
}

const open = (container: Blob) => decryptFileResponse(key, new Response(container), 'video/mp4');

const digest = async (bytes: BufferSource) => new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));

async function filesOnDisk(): Promise<string[]> {
  const names: string[] = [];
  // The name must match the folder in diskFile.ts. It is created here so that listing also works
  // before a file was opened.
  const folders = await (await navigator.storage.getDirectory()).getDirectoryHandle('open-files', { create: true });
  for await (const folder of folders.values()) {
    for await (const name of (folder as FileSystemDirectoryHandle).keys()) names.push(`${folder.name}/${name}`);
  }
  return names;
}

/** Files go away in the background. */
const expectFiles = (count: number) => expect.poll(async () => (await filesOnDisk()).length).toBe(count);

afterEach(() => expectFiles(0));

it('a large file lies on disk, reads like any other, and goes when it is released', async () => {
  const file = await open(await seal());
  await expectFiles(1);
  expect(file.type).toBe('video/mp4');
  expect(await digest(await file.arrayBuffer())).toEqual(await digest(content));

  // As players do.
  const url = URL.createObjectURL(file);
  // Ten bytes across the first chunk border, where the part in memory ends and the part on disk
  // begins.
  const start = QEL2_CHUNK_PLAIN_SIZE - 5;
  const part = await fetch(url, { headers: { Range: `bytes=${start}-${start + 9}` } });
  expect(new Uint8Array(await part.arrayBuffer())).toEqual(content.slice(start, start + 10));
  URL.revokeObjectURL(url);

  // This page still holds the lock named after its folder, so the cleanup must pass it by.
  await removeForgottenFiles();
  expect(await filesOnDisk()).toHaveLength(1);
  releaseDecryptedFile(file);
});

it('nothing stays of a file that turns out to be damaged', async () => {
  const container = await seal();
  await expect(open(container.slice(0, -1))).rejects.toThrow('Файл повреждён или загружен не полностью');
});

it('a file that outgrows the storage is a failure, and gives the space back', async () => {
  const { origin } = location;
  const container = await seal(2 * QEL2_CHUNK_PLAIN_SIZE);
  const { usage = 0 } = await navigator.storage.estimate();
  // The first chunk stays in a Blob and the second goes to disk, where only half of it fits.
  // `write` doesn't wait for the answer to its own bytes, so the failure comes out at the close.
  await cdp().send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + QEL2_CHUNK_PLAIN_SIZE / 2 });
  onTestFinished(async () => void (await cdp().send('Storage.overrideQuotaForOrigin', { origin })));
  await expect(open(container)).rejects.toThrow('На устройстве не хватает места для этого файла');
});

it('what a closed page left behind is removed', async () => {
  const root = await navigator.storage.getDirectory();
  // No lock bears the name "closed", just as after a page has ended. The outer folder exists by
  // now, since `filesOnDisk` created it after the earlier tests.
  const folder = await (await root.getDirectoryHandle('open-files')).getDirectoryHandle('closed', { create: true });
  await folder.getFileHandle('film', { create: true });
  await removeForgottenFiles();
  expect(await filesOnDisk()).toEqual([]);
});
