/*
 * Sets up what the cloud disk tests share: a fake disk, a server that uses it, two people in a
 * group, and a clock that tests can move. The returned helpers configure the disk, send files as
 * Anna, load them as Boris and wait for moves. Everything is closed when the test ends, so a scene
 * has to be started inside a running test.
 */
import { randomBytes } from 'node:crypto';
import { expect, onTestFinished, vi } from 'vitest';
import type { YaDiskConfig, YaDiskStatus } from '../../../protocol/cloudDisk';
import { DISK_TOKEN, type DiskStep, startFakeCloudDisk } from '../../testing/fakeCloudDisk';
import { makeGroup, register, signIn, verifiers } from '../../testing/testPerson';
import { startTestServer } from '../../testing/testServer';

export const API = '/api/dev/yadisk';

/**
 * Repeats the check for as long as it throws or rejects, up to 20 seconds, so `check` has to
 * contain an `expect`.
 */
export const until = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 20 });

/** For one test: a server with a disk beside it, and a group of the developer Anna and of Boris. */
export async function startDiskScene() {
  const disk = await startFakeCloudDisk();
  // An object rather than a number: the server reads `clock.time` at each call of `now`, so a test
  // changes the time by assigning to it.
  const clock = { time: Date.now() };
  const accounts = [{ username: 'anna', isDev: true, authHash: verifiers('пароль').authHash }];
  const server = await startTestServer({ ...disk.settings, accounts, now: () => clock.time });
  const anna = await signIn(server, 'anna');
  const boris = await register(server, 'boris');
  const roomId = await makeGroup(anna, boris);
  onTestFinished(async () => {
    anna.leave();
    boris.leave();
    await server.close();
    await disk.close();
  });

  const status = (query = ''): Promise<YaDiskStatus> => anna.get(`${API}/status${query}`);
  const configure = (config: YaDiskConfig): Promise<YaDiskStatus> => anna.post(`${API}/config`, config);

  return {
    disk,
    clock,
    server,
    anna,
    boris,
    roomId,
    status,
    configure,
    // The limit of 100 bytes lets the 1000 bytes of `sendFile` count as large enough to move.
    // Values in `config` win over these.
    connect: (config: YaDiskConfig = {}) =>
      configure({ oauthToken: DISK_TOKEN, enabled: true, minSizeBytes: 100, ...config }),
    // The count alone could be right while another move is still under way.
    untilMoved: (cloudCount: number) =>
      until(async () => expect((await status()).stats).toMatchObject({ cloudCount, activeOffloads: 0 })),

    async sendFile(size = 1000, type = 'file') {
      const bytes = randomBytes(size);
      const form = new FormData();
      form.append('file', new Blob([bytes]));
      const { fileUrl } = await anna.post('/api/upload', form);
      const { id } = await anna.send(roomId, '', { type, fileUrl });
      return { bytes, fileUrl: fileUrl as string, messageId: id, name: fileUrl.replace('/uploads/', '') as string };
    },

    /** As Boris. */
    load: (fileUrl: string, headers: Record<string, string> = {}, method = 'GET') =>
      fetch(server.url + fileUrl, { method, headers: { ...headers, authorization: `Bearer ${boris.token}` } }),

    /** The disk leaves requests of this step unanswered until `release`. */
    hold(step: DiskStep) {
      // Remembers how many steps came before, so that `reached` doesn't take an earlier request of
      // the same kind for the held one.
      const earlier = disk.steps.length;
      let release = () => {};
      disk.behaviour.heldUntil[step] = new Promise<void>((resolve) => {
        // A promise runs this function at once, so `release` already is `resolve` when it is
        // returned below.
        release = resolve;
      });
      return { release, reached: () => until(() => expect(disk.steps.slice(earlier)).toContain(step)) };
    },
  };
}

/**
 * Reads the body to its end, so it works once for each response.
 */
export async function hasBytes(response: Response, bytes: Buffer): Promise<boolean> {
  return Buffer.from(await response.arrayBuffer()).equals(bytes);
}
