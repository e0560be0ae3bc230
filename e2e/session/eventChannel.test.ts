/*
 * Tests the connection for events over lines that let WebSockets pass, refuse them or leave them
 * unanswered. Most tests open a bare channel through a helper that closes it and its line when the
 * test ends, and the last one uses the channel as a session does. One server and one signed-in
 * person serve them all.
 */
import { io } from 'socket.io-client';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { type Device, register } from '../../server/testing/testPerson';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import type { ServerAccess } from '../../src/core/server/serverAccess';
import { createChannel } from '../../src/core/session/channel';
import { openEventChannel } from '../../src/core/session/eventChannel';
import { createListeners } from '../../src/core/tools/listeners';
import { type Line, openLine } from '../testing/line/line';
import { createDevice } from '../testing/session/device';

let server: TestServer;
let anna: Device;

beforeAll(async () => {
  server = await startTestServer();
  anna = await register(server, 'anna');
});
afterAll(async () => {
  anna?.leave();
  await server?.close();
});

async function openChannel(webSockets: Line['webSockets']) {
  const line = await openLine(server, { webSockets });
  // A person waits longer until an attempt counts as failed.
  const signsOfLife: ServerAccess['signsOfLife'] = createListeners();
  const access = { getAuthToken: () => anna.token, signsOfLife };
  const channel = openEventChannel(io, line.url, access, { timeout: 1000 });
  // Registered here, so the channel and the line are closed even when the test fails.
  onTestFinished(() => {
    channel.disconnect();
    line.close();
  });
  return { line, channel, signsOfLife };
}

test.each(['refused', 'unanswered'] as const)('where WebSockets are %s, events go without', async (webSockets) => {
  const { channel } = await openChannel(webSockets);
  // The acknowledgement shows that events go both ways over polling.
  expect(await channel.timeout(20_000).emitWithAck('voice:leave')).toEqual({ ok: true });
  expect(channel.io.engine.transport.name).toBe('polling');
});

test('a refusal that was a moment’s trouble leaves nobody without a WebSocket', async () => {
  const { channel, line } = await openChannel('refused');
  const { engine } = channel.io;
  await new Promise((resolve) => engine.once('handshake', resolve));
  expect(engine.transport.name).toBe('polling');
  // The line lets WebSockets pass from now on, while the channel stays open. It has to move over
  // by itself.
  line.webSockets = 'pass';
  await expect.poll(() => engine.transport.name).toBe('websocket');
});

test('pings that wait behind a large download don’t cost the connection, and silence does as before', async () => {
  // The two channels fall silent in the same way and differ only in the signs of a download. The
  // silent one shows how long a dead connection is kept normally.
  const [receiving, silent] = [await openChannel('pass'), await openChannel('pass')];
  for (const { channel } of [receiving, silent]) {
    await expect.poll(() => channel.connected).toBe(true);
    // Nothing more comes over it, as behind a long queue.
    (channel.io.engine.transport as unknown as { ws: { pause(): void } }).ws.pause();
  }
  // Ten times a second, as if parts of a file were coming in.
  const download = setInterval(() => receiving.signsOfLife.emit('download'), 100);
  onTestFinished(() => clearInterval(download));
  const pausedAt = Date.now();
  const onDisconnect = vi.fn();
  receiving.channel.on('disconnect', onDisconnect);
  await new Promise((resolve) => silent.channel.once('disconnect', resolve));
  // Shows that silence alone still ends a connection in time. The other channel then has to last
  // five seconds longer.
  expect(Date.now() - pausedAt).toBeLessThan(15_000);
  // Nor has the server cut it, which waits as long.
  await new Promise((resolve) => setTimeout(resolve, 5000));
  expect(onDisconnect).not.toHaveBeenCalled();
  // But a download by another connection doesn't hide for long that this one is dead.
  await expect.poll(() => onDisconnect.mock.calls.length, { timeout: 20_000 }).toBe(1);
});

test('asking for the connection while it opens doesn’t cost it', async () => {
  const { environment, line } = await createDevice(server);
  environment.server.setAuthToken(anna.token);
  const [ignore, onDisconnect] = [() => undefined, vi.fn()];
  const events = { onOpen: ignore, onClose: ignore, onConnect: ignore, onEvent: ignore, onRefused: ignore };
  const channel = createChannel(environment, { ...events, onDisconnect });
  onTestFinished(() => {
    channel.close();
    line.close();
  });
  channel.open(anna.user);
  // Waits for the moment when the transport is open but the channel isn't connected yet, for that
  // is when asking again could break it off.
  await new Promise((resolve) => channel.opened()?.io.once('open', () => resolve(null)));
  channel.reconnectNow();
  await expect.poll(channel.connected).not.toBeNull();
  // A full round trip to the server, so that a late break would have shown before the check.
  await channel.opened()?.timeout(20_000).emitWithAck('voice:leave');
  expect(onDisconnect).not.toHaveBeenCalled();
});
