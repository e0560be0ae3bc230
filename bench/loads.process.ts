import { request } from 'node:http';
import { connect } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { MAX_MEDIA_LINK_LENGTH } from '../protocol/media/party';
import { Device, register, signIn, verifiers } from '../server/testing/testPerson';

/** Loads one server in every way that one person can. Each says when it has begun, and ends by itself. */
const loads = { signals, party, lists, passwords, bodies };
export type Load = keyof typeof loads;

/** How many requests say how much is to come. */
export interface Announced {
  requests: number;
  bytesEach: number;
}

const LOAD_MS = 8000;
const url = process.argv[2] ?? '';
const begin = (announced: Announced | null = null) => process.send?.(announced);

/** Large signals to an own device that answers pings, and reads nothing. */
async function signals(): Promise<void> {
  const [sender, other] = [await register({ url }, 'signals'), await signIn({ url }, 'signals')];
  const { room } = await sender.post('/api/rooms/create', { name: 'x', type: 'voice', encryptedCode: 'x' });
  await sender.emit('voice:join', { roomId: room.id });
  const until = Date.now() + LOAD_MS;
  begin();
  while (Date.now() < until) {
    const deaf = new Device({ url }, other.user, other.token);
    await deaf.emit('voice:join', { roomId: room.id });
    const { ws } = deaf.socket.io.engine.transport as unknown as { ws: WebSocketOfNode };
    ws._socket.pause();
    const pongs = setInterval(() => ws.send('3'), 1000);
    const signal = { type: 'offer', sdp: 'x'.repeat(250_000) };
    const to = deaf.socket.id;
    while (Date.now() < until) {
      await Promise.all(Array.from({ length: 4 }, () => sender.emit('voice:signal', { to, signal })));
      if (sender.received.splice(0).some(({ event }) => event === 'voice:peer-left')) break;
    }
    clearInterval(pongs);
    ws._socket.destroy();
    deaf.leave();
  }
}

interface WebSocketOfNode {
  _socket: { pause(): void; destroy(): void };
  send(text: string): void;
}

/** Hundreds of tiny events in a party whose record is as large as it may be. */
async function party(): Promise<void> {
  const host = await register({ url }, 'host');
  const { id: partyId } = (await host.post('/api/watch-party/rooms', { name: 'x' })).party;
  await host.emit('wp:join-socket', { partyId });
  for (let index = 0; index < 200; index += 1) {
    const link = `https://example.org/${index}.mp4?`.padEnd(MAX_MEDIA_LINK_LENGTH, 'x');
    await host.emit('wp:queue:add', { partyId, track: { url: link } });
  }
  begin();
  const seeks = Array.from({ length: 400 }, (_, index) =>
    host.socket
      .timeout(60_000)
      .emitWithAck('wp:playback:action', { partyId, action: 'seek', currentTime: index } as never),
  );
  await Promise.all(seeks);
}

/** A hundred connections at once, each with an answer of megabytes. */
async function lists(): Promise<void> {
  const reader = await register({ url }, 'lists');
  for (let count = 0; count < 4; count += 1) {
    const { room } = await reader.post('/api/rooms/create', { name: 'x', type: 'text', encryptedCode: 'x' });
    const secrets = { encryptedCode: 'x', encryptedKeyHistory: 'x'.repeat(1_000_000) };
    await reader.post(`/api/rooms/${room.id}/save-encrypted-code`, secrets);
  }
  const until = Date.now() + LOAD_MS;
  const askOn = async () => {
    while (Date.now() < until) await reader.call('GET', '/api/rooms');
  };
  begin();
  await Promise.race([Promise.all(Array.from({ length: 100 }, askOn)), sleep(LOAD_MS)]);
}

/** Wrong passwords from twenty addresses, without an account. */
async function passwords(): Promise<void> {
  const until = Date.now() + LOAD_MS;
  const body = JSON.stringify({ username: 'nobody', ...verifiers('wrong') });
  const headers = { 'content-type': 'application/json', 'content-length': Buffer.byteLength(body) };
  const tryOnce = (localAddress: string) =>
    new Promise<void>((resolve) => {
      const options = {
        method: 'POST',
        headers,
        localAddress,
        host: '127.0.0.1',
        port: new URL(url).port,
        agent: false,
      };
      request({ ...options, path: '/api/auth/login' }, (answer) => answer.resume().on('end', resolve)).end(body);
    });
  begin();
  const senders = Array.from({ length: 20 }, async (_, index) => {
    while (Date.now() < until) await Promise.all([1, 2, 3].map(() => tryOnce(`127.0.1.${index + 1}`)));
  });
  await Promise.race([Promise.all(senders), sleep(LOAD_MS)]);
}

/** Large requests, of which the end never comes. */
async function bodies(): Promise<void> {
  const { token } = await register({ url }, 'bodies');
  const head = ['POST /api/auth/change-password HTTP/1.1', 'Host: x', `Authorization: Bearer ${token}`];
  const announced = { requests: 100, bytesEach: 8 * 1024 * 1024 };
  const length = `Content-Length: ${announced.bytesEach}`;
  const start = [...head, 'Content-Type: application/json', length, '', ' '.repeat(announced.bytesEach - 1000)];
  begin(announced);
  for (let count = 0; count < announced.requests; count += 1) {
    connect(Number(new URL(url).port), 'localhost')
      .on('error', () => {})
      .resume()
      .write(start.join('\r\n'));
  }
  await sleep(LOAD_MS);
}

await loads[process.argv[3] as Load]();
process.exit();
