import { expect, it } from 'vitest';
import { DISK_CLIENT, DISK_LOGIN, DISK_TOKEN } from '../testing/fakeCloudDisk';
import { API, startDiskScene } from './testing/diskScene';

it('is for developers only', async () => {
  const { boris } = await startDiskScene();
  expect((await boris.call('GET', `${API}/status`)).status).toBe(403);
  for (const path of ['config', 'oauth/start', 'test', 'migrate', 'disconnect']) {
    expect((await boris.call('POST', `${API}/${path}`)).status, path).toBe(403);
  }
});

it('keeps what a request leaves out, and shows no credential', async () => {
  const { disk, server, connect, configure, status } = await startDiskScene();
  await connect({ ...DISK_CLIENT, folderName: 'Файлы', minSizeBytes: 0 });
  const steps = disk.steps.length;
  const saved = await configure({ rootMode: 'app' });
  expect(saved).toMatchObject({ enabled: true, connected: true, minSizeBytes: 0, hasClientSecret: true });
  expect(saved).toMatchObject({ folderPath: 'app:/Файлы', accountLogin: DISK_LOGIN });
  expect((await status()).quota).toBeUndefined();
  expect(disk.steps).toHaveLength(steps);
  expect((await status('?quota=1')).quota).toMatchObject({ limitBytes: 10 * 2 ** 30, accountLogin: DISK_LOGIN });
  for (const secret of [DISK_TOKEN, DISK_CLIENT.clientId, DISK_CLIENT.clientSecret]) {
    expect(JSON.stringify(saved)).not.toContain(secret);
    expect(server.findTraces(secret)).toEqual([]);
  }
});

it('refuses bad settings whole', async () => {
  const { anna, status } = await startDiskScene();
  const folders = ['a/b', 'a\\b', '..', '.', 'a\nb'].map((folderName) => ({ folderName }));
  for (const bad of [
    ...folders,
    { minSizeBytes: -1 },
    { minSizeBytes: 0.5 },
    { rootMode: 'x' },
    { oauthToken: 'а б' },
  ]) {
    expect((await anna.call('POST', `${API}/config`, { enabled: true, ...bad })).status, JSON.stringify(bad)).toBe(400);
  }
  expect((await status()).enabled).toBe(false);
});

it("takes the application's folder where the token is good for nothing else", async () => {
  const { anna, disk, connect, configure } = await startDiskScene();
  disk.behaviour.appFolderOnly = true;
  expect(await connect()).toMatchObject({ connected: true, folderPath: 'app:/QEL_Messenger_Storage' });
  expect(await anna.post(`${API}/test`)).toEqual({ folderPath: 'app:/QEL_Messenger_Storage' });
  await configure({ rootMode: 'disk' });
  expect((await anna.call('POST', `${API}/test`)).status).toBe(502);
});

it('says why a token does not work, until it does', async () => {
  const { anna, disk, connect, status } = await startDiskScene();
  expect((await anna.call('POST', `${API}/test`)).status).toBe(503);
  expect(await connect({ oauthToken: 'wrong' })).toMatchObject({
    connected: false,
    lastError: expect.stringContaining('не принял токен'),
  });
  expect((await anna.call('POST', `${API}/test`)).status).toBe(502);
  expect((await anna.call('POST', `${API}/migrate`)).status).toBe(503);

  disk.behaviour.refusals.folder = 409;
  expect((await connect()).connected).toBe(false);
  disk.behaviour.refusals = {};
  await anna.post(`${API}/test`);
  const { connected, lastError } = await status();
  expect({ connected, lastError }).toEqual({ connected: true });
});

it('does not take a huge answer of the disk into memory', async () => {
  const { disk, connect } = await startDiskScene();
  disk.behaviour.answers.quota = (response) => response.end(`{"total_space": 1}${' '.repeat(2 * 1024 * 1024)}`);
  expect(await connect()).toMatchObject({ connected: false, lastError: 'Яндекс Диск прислал неожиданный ответ' });
});
