/*
 * Runs a real server with two event channels that never answer pings, one of them beside an upload
 * that trickles in. The channel without an upload shows when the server gives up; the other has to
 * outlive it, and closes only after its device has connected again. All of this takes real time,
 * hence the long limit.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { expect, it, onTestFinished } from 'vitest';
import { WebSocket } from 'ws';
import { Device, register } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

/** An event channel whose answers to pings never come. */
async function openSilentChannel(server: TestServer, token: string) {
  // A bare WebSocket, as a Socket.IO client would answer pings by itself. The server speaks first,
  // `40` then asks to connect with the token, and the second message is the reply.
  const channel = new WebSocket(`${server.url.replace('http', 'ws')}/socket.io/?EIO=4&transport=websocket`);
  await once(channel, 'message');
  channel.send(`40${JSON.stringify({ token })}`);
  await once(channel, 'message');
  return channel;
}

it('whoever sends a file keeps the event channel, though answers to pings wait, until the device opens another', async () => {
  const server = await startTestServer();
  const [anna, boris] = [await register(server, 'anna'), await register(server, 'boris')];
  anna.leave();
  const [sending, silent] = [await openSilentChannel(server, anna.token), await openSilentChannel(server, boris.token)];
  const headers = { authorization: `Bearer ${anna.token}`, 'content-type': 'multipart/form-data; boundary=x' };
  const photo = request(`${server.url}/api/upload`, { method: 'POST', headers });
  photo.on('error', () => undefined);
  // Twice within each look of the server at its connections, so that bytes keep counting as signs
  // of life.
  const drip = setInterval(() => photo.write('x'), 500);
  const devices = [boris];
  onTestFinished(async () => {
    clearInterval(drip);
    photo.destroy();
    for (const device of devices) device.leave();
    for (const channel of [sending, silent]) channel.terminate();
    await server.close();
  });
  await once(silent, 'close');
  expect(sending.readyState).toBe(WebSocket.OPEN);

  const [again, other] = [new Device(server, anna.user, anna.token), new Device(server, boris.user, boris.token)];
  devices.push(again, other);
  expect(await again.eventNames()).toContain('upload:arriving');
  expect(await other.eventNames()).not.toContain('upload:arriving');
  // If the old channel stayed open, this would wait until the test's time is up, and fail.
  await once(sending, 'close');
}, 60_000);
