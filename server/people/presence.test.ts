/*
 * Reconnects one person sixty times in a row and checks that a partner of a direct chat hears of
 * few of these changes, that the database is written to as rarely, and that the last news is
 * "offline".
 */
import { expect, it, onTestFinished } from 'vitest';
import { register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

it('writes and tells little of a line that comes and goes all the time, and in the end the truth', async () => {
  const server = await startTestServer();
  const [anna, boris] = [await register(server, 'anna'), await register(server, 'boris')];
  onTestFinished(async () => {
    for (const device of [anna, boris]) device.leave();
    await server.close();
  });
  // The direct chat puts Anna into Boris's presence audience.
  await anna.post('/api/rooms/dm', { targetUserId: boris.id });
  await anna.events();

  const countWrites = () => Number(server.rows<{ count: number }>('SELECT total_changes() AS count')[0]?.count);
  const written = countWrites();
  const begunAt = performance.now();
  for (let count = 0; count < 60; count += 1) {
    boris.socket.disconnect();
    await new Promise<void>((resolve) => boris.socket.once('connect', resolve).connect());
  }
  boris.leave();
  await expect.poll(() => anna.received.at(-1)?.payload).toMatchObject({ online: false });
  // After 3 seconds this is 31, while sixty reconnects make 120 changes if each were told.
  const most = 25 + (2 * (performance.now() - begunAt)) / 1000;
  expect([anna.received.length < most, countWrites() - written < most]).toEqual([true, true]);
});
