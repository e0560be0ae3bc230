/*
 * Runs a test server against a simulated cloud disk and checks that files leave the upload folder
 * only once the disk has them whole, and leave the disk once no message names them. Moves and
 * deletions go on in the background, so tests wait with `until` or `untilMoved`. To catch a moment
 * in between, `hold` stops the disk at a named step until `release`. Failures are set in
 * `disk.behaviour`, and the clock is put forward before a restart to bring on the next attempt.
 */
import { cpSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, onTestFinished } from 'vitest';
import { uploadFolder } from '../files/files';
import { makeGroup } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';
import { API, hasBytes, startDiskScene, until } from './testing/diskScene';

const FOLDER = 'disk:/QEL_Messenger_Storage';
const HOUR_MS = 60 * 60_000;

describe('moving', () => {
  it('takes earlier files on request and new ones by itself, but no small ones and no notes', async () => {
    const { anna, disk, server, connect, sendFile, status, untilMoved } = await startDiskScene();
    const earlier = await sendFile(100);
    const staying = [await sendFile(99), await sendFile(500, 'voice')];
    // 99 + 100 = 199 bytes: the voice message isn't counted as an ordinary file. Connecting alone
    // queues nothing, though one file is eligible; that takes the request below.
    expect((await connect()).stats).toMatchObject({ localOrdinaryBytes: 199, localEligibleCount: 1, queueLength: 0 });
    expect(await anna.post(`${API}/migrate`)).toEqual({ queuedCount: 1, queuedBytes: 100 });
    staying.push(await sendFile(99), await sendFile(500, 'video_note'));
    const later = await sendFile(2000);
    await untilMoved(2);

    // 100 + 2000 bytes have moved, and the two ordinary files of 99 bytes stay.
    expect((await status()).stats).toMatchObject({ cloudBytes: 2100, localOrdinaryCount: 2, queueLength: 0 });
    for (const { name, bytes } of [earlier, later]) expect(disk.read(`${FOLDER}/${name}`)).toEqual(bytes);
    expect(new Set(server.uploads().map(({ name }) => name))).toEqual(new Set(staying.map(({ name }) => name)));
    expect(await anna.post(`${API}/migrate`)).toEqual({ queuedCount: 0, queuedBytes: 0 });
  });

  it.each([
    ['a full disk', { refusals: { put: 507 } }, 'закончилось место'],
    ['a failed confirmation', { refusals: { confirm: 500 } }, '(500)'],
    ['a file that is stored short', { losesBytes: 1 }, 'не полностью'],
  ])('keeps the local copy after %s, and tries again later', async (_name, trouble, text) => {
    const { clock, disk, server, connect, configure, sendFile, status, untilMoved } = await startDiskScene();
    await connect();
    Object.assign(disk.behaviour, trouble);
    const { name, bytes } = await sendFile();
    await until(async () => expect((await status()).lastError).toContain(text));
    expect(server.uploads()).toEqual([{ name, bytes }]);

    // The name holds an ampersand, which would cut the path short in a query if it weren't
    // encoded. The retry has to use this new folder, not the one of the failed attempt.
    await configure({ folderName: 'Другая папка & ещё' });
    Object.assign(disk.behaviour, { refusals: {}, losesBytes: 0 });
    clock.time += HOUR_MS;
    await server.restart();
    await untilMoved(1);
    expect((await status()).lastError).toBeUndefined();
    await until(() => expect(disk.paths()).toEqual([`disk:/Другая папка & ещё/${name}`]));
  });

  it.each(['folder', 'put', 'confirm'] as const)('loses nothing when the server is killed at "%s"', async (step) => {
    const { boris, disk, server, connect, hold, sendFile } = await startDiskScene();
    await connect();
    const held = hold(step);
    const { name, bytes, fileUrl } = await sendFile();
    await held.reached();
    // A kill leaves the folder as it is at that moment.
    const dataFolder = mkdtempSync(join(tmpdir(), 'qel-'));
    cpSync(server.dataFolder, dataFolder, { recursive: true, filter: (path) => !path.includes('lock') });
    // From here on only the revived server, which works on the copied folder and the same disk,
    // can finish the move.
    await server.stop();
    onTestFinished(() => server.start());

    const revived = await startTestServer({ ...disk.settings, dataFolder });
    onTestFinished(() => revived.close());
    // Checked before the release: until the disk has confirmed the file, the local copy must still
    // be whole.
    expect(revived.uploads()).toEqual([{ name, bytes }]);
    held.release();
    await until(() => expect(revived.uploads()).toEqual([]));
    const response = await fetch(revived.url + fileUrl, { headers: { authorization: `Bearer ${boris.token}` } });
    expect(await hasBytes(response, bytes)).toBe(true);
  });

  it('removes at the start a local copy that outlived its move', async () => {
    const { server, connect, sendFile, untilMoved } = await startDiskScene();
    await connect();
    const { name, bytes } = await sendFile();
    await untilMoved(1);
    // Brings back the state of a server that ended after recording the move but before removing
    // the copy.
    writeFileSync(join(uploadFolder(server), name), bytes);
    await server.restart();
    expect(server.uploads()).toEqual([]);
  });

  it('stops when it is switched off, and leaves nothing half-done on the disk', async () => {
    const { disk, server, connect, configure, hold, sendFile, status } = await startDiskScene();
    await connect();
    const held = hold('confirm');
    await sendFile();
    await sendFile();
    await held.reached();
    // The first file is held after its bytes have gone up, and the second still waits. Switching
    // off must therefore take one file off the disk and clear the queue, and the third file isn't
    // queued at all.
    expect((await status()).stats).toMatchObject({ activeOffloads: 1, queueLength: 1 });
    await configure({ enabled: false });
    await sendFile();
    await until(() => expect(disk.paths()).toEqual([]));
    expect((await status()).stats).toMatchObject({ activeOffloads: 0, queueLength: 0, cloudCount: 0 });
    expect(server.uploads()).toHaveLength(3);
  });
});

describe('deleting', () => {
  it('waits for the last message that names the file, and finds it in its old folder', async () => {
    const { anna, boris, disk, roomId, connect, configure, load, sendFile, untilMoved } = await startDiskScene();
    await connect();
    const { bytes, fileUrl, messageId } = await sendFile();
    await untilMoved(1);
    await configure({ folderName: 'Новая' });
    const otherRoomId = await makeGroup(boris);
    // A second message now names the same file, so deleting the first one and its room must not
    // touch it. The disk gets no second copy either: 'put' happens once.
    await boris.send(otherRoomId, '', { type: 'file', fileUrl });
    await anna.call('DELETE', `/api/messages/${messageId}`);
    await anna.call('DELETE', `/api/rooms/${roomId}`);
    expect(await hasBytes(await load(fileUrl), bytes)).toBe(true);
    expect(disk.steps.filter((step) => step === 'put')).toHaveLength(1);

    await anna.call('DELETE', `/api/dev/users/${boris.id}`);
    await until(() => expect(disk.paths()).toEqual([]));
  });

  it('catches up with a file whose message went in the middle of the move', async () => {
    const { anna, disk, server, connect, hold, sendFile } = await startDiskScene();
    await connect();
    const held = hold('put');
    const { messageId } = await sendFile();
    await held.reached();
    // The file loses its only message while its bytes are under way, so the deletion has to follow
    // the move.
    await anna.call('DELETE', `/api/messages/${messageId}`);
    held.release();
    await until(() => expect(server.rows('SELECT * FROM cloudFiles')).toEqual([]));
    expect(disk.steps.at(-1)).toBe('delete');
    expect(disk.paths()).toEqual([]);
  });

  it('keeps a file here that is above the limit of the disk, and does not send it again', async () => {
    const { disk, connect, sendFile, status } = await startDiskScene();
    disk.behaviour.refusals.put = 413;
    await connect();
    await sendFile();
    await until(async () => {
      // The counts are zero before the move begins as well; without the wait for 'put' they would
      // prove nothing.
      expect(disk.steps).toContain('put');
      expect((await status()).stats).toMatchObject({ activeOffloads: 0, queueLength: 0, cloudCount: 0 });
    });
  });

  it('is remembered while the disk is disconnected or refuses', async () => {
    const { anna, clock, disk, server, connect, sendFile, status, untilMoved } = await startDiskScene();
    await connect();
    const { messageId } = await sendFile();
    await untilMoved(1);
    await anna.post(`${API}/disconnect`);
    await anna.call('DELETE', `/api/messages/${messageId}`);
    // Two obstacles in turn: the deletion comes while no disk is connected, and after reconnecting
    // the disk refuses it. The record of it must outlast both, and the restart.
    disk.behaviour.refusals.delete = 503;
    await connect();
    await until(async () => expect((await status()).lastError).toContain('(503)'));

    disk.behaviour.refusals = {};
    clock.time += HOUR_MS;
    await server.restart();
    await until(() => expect(disk.paths()).toEqual([]));
  });
});
