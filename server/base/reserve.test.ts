/*
 * Plays a full disk by letting every database change fail while the reserve file exists, then
 * signs in, deletes, renames and logs out.
 */
import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { makeGroup, register, signIn } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';
import { Database } from './database';

it('lets people sign in and delete on a full disk, and nothing else', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    vi.restoreAllMocks();
    anna.leave();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  const message = await anna.send(roomId, 'old');
  const reserve = join(server.dataFolder, 'qel.reserve');
  const { size } = statSync(reserve);
  const { run } = Database.prototype;
  vi.spyOn(Database.prototype, 'run').mockImplementation(function (this: Database, ...change) {
    if (existsSync(reserve)) throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
    return run.apply(this, change);
  });

  const phone = await signIn(server, 'anna');
  expect(await phone.call('DELETE', `/api/messages/${message.id}`)).toEqual({ status: 200, body: {} });
  // This route doesn't give up the reserve, so the error reaches the client as 507.
  expect((await phone.call('POST', `/api/rooms/${roomId}/rename`, { name: 'x' })).status).toBe(507);
  expect(await phone.call('POST', '/api/auth/logout')).toEqual({ status: 200, body: {} });
  expect((await phone.call('GET', '/api/rooms')).status).toBe(401);
  // Each request that removed the reserve has to fill it again, or the next one would find nothing
  // to give up.
  expect(statSync(reserve).size).toBe(size);
  phone.leave();
});
