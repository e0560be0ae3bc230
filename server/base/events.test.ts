import { io } from 'socket.io-client';
import { expect, it, onTestFinished, vi } from 'vitest';
import { register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

it('survives listeners that fail when a device comes or goes', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const server = await startTestServer();
  onTestFinished(async () => {
    await server.close();
    logged.mockRestore();
  });
  // Presence is written at both moments.
  server.rows(`CREATE TRIGGER broken BEFORE UPDATE ON users BEGIN SELECT raise(ABORT, 'disk trouble'); END`);
  const anna = await register(server, 'anna');
  expect(await anna.emit('voice:leave', {})).toEqual({ ok: true });
  anna.leave();
  await expect
    .poll(() => logged.mock.calls.map(([label]) => label), { timeout: 10_000 })
    .toEqual(['connection:', 'disconnect:']);
});

it('cuts a connection whose packet would unpack into a huge value, before parsing it', async () => {
  const server = await startTestServer();
  const socket = io(server.url, {
    auth: { token: Array.from({ length: 100_000 }, () => []) },
    transports: ['websocket'],
    reconnection: false,
  });
  onTestFinished(async () => {
    socket.disconnect();
    await server.close();
  });
  // After a refusal the client would close by itself, as a "forced close".
  const reason = await new Promise((resolve) => socket.io.on('close', resolve));
  expect(reason).toBe('transport close');
});
