/*
 * Starts a fresh server for each case and plays clients that send too much, read too little or
 * never finish, then checks what the server cuts and what it lets live. Well-behaved devices use
 * the socket.io client, while `openPolling` and `openWebSocket` write packets by hand, so that
 * nothing is answered or tidied up for them. Results are read from outside: the reason of a
 * disconnect, the events another device gets, or a status, where 400 means the polling connection
 * is gone. Some tests add SQL triggers that make writes fail or take long. Clean-up is registered
 * with `onTestFinished`, so it also runs after a failed expectation.
 */
import { once } from 'node:events';
import { get, type IncomingMessage, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import { io } from 'socket.io-client';
import { expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { Device, makeGroup, register, signIn } from '../testing/testPerson';
import { startTestServer, type TestServer } from '../testing/testServer';

it('survives listeners that fail when a device comes or goes', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const server = await startTestServer();
  onTestFinished(async () => {
    // The server closes while the mock is still in place, so errors logged on the way out don't
    // reach the real console.
    await server.close();
    logged.mockRestore();
  });
  // Presence is written at both moments.
  server.rows(`CREATE TRIGGER broken BEFORE UPDATE ON users BEGIN SELECT raise(ABORT, 'disk trouble'); END`);
  const anna = await register(server, 'anna');
  // The answer shows that the connection still works although a listener failed when it opened.
  expect(await anna.emit('voice:leave', {})).toEqual({ ok: true });
  anna.leave();
  await expect.poll(() => logged.mock.calls.map(([label]) => label)).toEqual(['connection:', 'disconnect:']);
});

it('cuts a connection whose packet would unpack into a huge value, before parsing it', async () => {
  const server = await startTestServer();
  // Some 300,000 characters turn into 100,000 separate arrays, which take far more memory than the
  // text. Without `reconnection: false` the client would come back after the cut.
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

it('cuts a connection that announces binary parts, instead of keeping what comes until the last of them', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  // Listens before the packet is written, so the disconnect can't slip by.
  const reason = new Promise((resolve) => anna.socket.once('disconnect', resolve));
  // Goes round the client's encoder. In `51-`, 5 is an event with binary parts and 1 is how many
  // will follow. None does, so a server that waited for it would keep the packet.
  anna.socket.io.engine.write('51-["message:send",{"_placeholder":true,"num":0}]');
  expect(await reason).toBe('transport close');
});

it('cuts a device that stopped reading, before it fills the memory', async () => {
  const server = await startTestServer({ maxUnsentBytes: 1_000_000 });
  // Both are devices of the same person, in turn: the account has to exist before the second one
  // signs in.
  const [anna, deaf] = [await register(server, 'anna'), await signIn(server, 'anna')];
  onTestFinished(async () => {
    for (const device of [anna, deaf]) device.leave();
    await server.close();
  });
  const { room } = await anna.post('/api/rooms/create', { name: 'Группа', type: 'voice', encryptedCode: 'x' });
  for (const device of [anna, deaf]) await device.emit('voice:join', { roomId: room.id });
  await anna.events();
  const to = deaf.socket.id;
  // Pausing the TCP socket under the client leaves the connection open while nothing is read from
  // it, so what the server sends piles up on its side.
  (deaf.socket.io.engine.transport as unknown as { ws: { _socket: Socket } }).ws._socket.pause();

  const signal = { type: 'offer', sdp: 'x'.repeat(250_000) };
  let isCut = false;
  // At most 60 × 250,000 characters, some 15 MB. That is well above the limit of 1 MB set here,
  // because the system's own buffers fill up before anything counts as unsent.
  for (let sent = 0; sent < 60 && !isCut; sent += 1) {
    await anna.emit('voice:signal', { to, signal });
    // The cut is seen through the other device, which is told that its peer left the call.
    isCut = (await anna.eventNames()).includes('voice:peer-left');
  }
  expect(isCut).toBe(true);
});

/** A connection by polling, of which nobody else reads the answers. `headers` are those of its first request. */
async function openPolling(server: TestServer, headers = {}) {
  const address = `${server.url}/socket.io/?EIO=4&transport=polling`;
  // The first answer is an open packet, `0{"sid":…}`. Without its leading type digit the rest is
  // JSON.
  const { sid } = JSON.parse((await (await fetch(address, { headers })).text()).slice(1));
  const url = `${address}&sid=${sid}`;
  // One body can carry several packets, separated by the character 0x1e. Gives the status alone,
  // and rejects if the server breaks the connection instead of answering.
  const post = async (...packets: string[]) =>
    (await fetch(url, { method: 'POST', body: packets.join('\x1e') })).status;
  /** As some proxies pass it on: without saying how much it is. */
  const postInPieces = async (packet: string) => {
    // A stream has no known length, so `fetch` sends it in chunks without a `content-length`. Node
    // demands `duplex: 'half'` for such a body.
    const body = new Blob([packet]).stream();
    return (await fetch(url, { method: 'POST', body, duplex: 'half' } as RequestInit)).status;
  };
  return { url, post, postInPieces, read: async () => (await fetch(url)).text() };
}

it.each([
  ['more than its token before it has signed in', Array.from({ length: 60 }, () => '3')],
  ['several greetings, of which each looks up a token', ['40{"token":"x"}', '40{"token":"x"}']],
])('ends a polling connection that sends %s', async (_, packets) => {
  const server = await startTestServer();
  onTestFinished(() => server.close());
  const polling = await openPolling(server);
  // Two answers to pings are harmless, so what ends the connection below is the amount or the kind
  // of packets.
  expect(await polling.post('3', '3')).toBe(200);
  // Its status isn't checked, as the connection may end during this request or after it. The next
  // post shows that the session is unknown.
  await polling.post(...packets);
  expect(await polling.post('3')).toBe(400);
});

it('keeps nothing long of a device that has not signed in', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const long = `42["typing:start",{"roomId":"${'x'.repeat(100_000)}"}]`;
  // Rejects, rather than giving a status: the request is broken off. The same packet passes below
  // once the connection has greeted with a token.
  await expect((await openPolling(server)).post(long)).rejects.toThrow();
  const polling = await openPolling(server);
  const greeting = `40${JSON.stringify({ token: anna.token })}`;
  await polling.post(greeting);
  expect(await polling.post(long)).toBe(200);

  // Here no header tells the size beforehand, so it shows only while the pieces arrive.
  await expect((await openPolling(server)).postInPieces(long)).rejects.toThrow();
  const behindProxy = await openPolling(server);
  expect(await behindProxy.postInPieces(greeting)).toBe(200);
  expect(await behindProxy.postInPieces(long)).toBe(200);

  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/socket.io/?EIO=4&transport=websocket`);
  // With `fin: false` the message stays unfinished, so there is never a whole packet to parse and
  // refuse.
  socket.once('open', () => socket.send(long, { fin: false }));
  await new Promise((resolve) => socket.once('close', resolve));
});

it.each(['asks for the next one', 'leaves'])('keeps no unread answer for a polling device that %s', async (how) => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const { room } = await anna.post('/api/rooms/create', { name: 'Группа', type: 'voice', encryptedCode: 'x' });
  await anna.emit('voice:join', { roomId: room.id });
  const deaf = await openPolling(server);
  await deaf.post(`40${JSON.stringify({ token: anna.token })}`);
  // The id of the socket.io socket, from the answer to the greeting. It differs from the `sid` in
  // the address, and signals are sent to this one.
  const to = (await deaf.read()).match(/"sid":"(.+?)"/)?.[1];
  await deaf.post(`42["voice:join",{"roomId":"${room.id}"}]`);
  const signal = { type: 'offer', sdp: 'x'.repeat(250_000) };
  // More than the system takes off the server's hands.
  for (let sent = 0; sent < 80; sent += 1) {
    await anna.emit('voice:signal', { to, signal });
    await deaf.post('3'); // or a busy machine would be late with the answer to a ping
  }

  // Resolves as soon as the headers are here and leaves the body unread. `agent: false` gives the
  // request a TCP connection of its own.
  const unread = await new Promise<IncomingMessage>((resolve) => get(deaf.url, { agent: false }, resolve));
  // Must be attached before the connection is dropped, since an `error` without a listener would
  // be thrown.
  const isDropped = new Promise((resolve) => unread.on('error', resolve));
  // `1` is the packet that closes a connection. The other case asks again while the first answer
  // is still under way.
  if (how === 'leaves') await deaf.post('1');
  else void deaf.read().catch(() => {});
  // Only now is the body read: what the system had already taken comes first, then the reset.
  unread.resume();
  expect(await isDropped).toMatchObject({ code: 'ECONNRESET' });
});

it.each(['websocket', 'polling'])('lets others have their turn in a flood of events by %s', async (transport) => {
  const server = await startTestServer();
  const [anna, boris] = [await register(server, 'anna'), await register(server, 'boris')];
  // `forceNew` keeps the client from sharing a connection with another one to the same address.
  const flooding = io(server.url, { auth: { token: anna.token }, transports: [transport], forceNew: true });
  onTestFinished(async () => {
    for (const device of [anna, boris]) device.leave();
    flooding.disconnect();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  const numbers = 'WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 200000)';
  const slowly = `UPDATE rooms SET name = (${numbers} SELECT count(*) FROM numbers)`;
  // Each stored message now counts to 200,000 first, so that 200 of them take noticeable time.
  server.rows(`CREATE TRIGGER slow AFTER INSERT ON messages BEGIN ${slowly}; END`);
  await new Promise<void>((resolve) => flooding.once('connect', resolve));

  const answered: number[] = [];
  for (let index = 0; index < 200; index += 1) {
    // Counts accepted events only; a refusal adds nothing.
    const onAnswer = ({ ok }: { ok: boolean }) => ok && answered.push(index);
    flooding.emit('message:send', { roomId, type: 'text', text: `${index}` }, onAnswer);
  }
  await expect.poll(() => answered.length).toBeGreaterThan(0);
  // If the flood ran without a break, this request would be answered after all 200 events. Fewer
  // than 100 by then shows that it got its turn in between.
  await boris.rooms();
  expect(answered.length).toBeLessThan(100);
});

it('keeps no mountain of long events for polling devices whose person has to wait', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  const numbers = 'WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 3000000)';
  const slowly = `UPDATE rooms SET name = (${numbers} SELECT count(*) FROM numbers)`;
  server.rows(`CREATE TRIGGER slow AFTER INSERT ON messages BEGIN ${slowly}; END`);
  // Two very slow events use up more than the time a person may take, so whatever her devices send
  // next has to wait.
  for (let count = 0; count < 2; count += 1)
    await anna.emit('message:send', { roomId, type: 'text', text: `${count}` });

  const devices = await Promise.all(Array.from({ length: 12 }, () => openPolling(server)));
  for (const { post, read } of devices) {
    await post(`40${JSON.stringify({ token: anna.token })}`);
    // Takes the answer to the greeting, so that the next read gets what comes after it.
    await read();
  }
  // The 0 after `42` asks for an acknowledgement. Twelve of these make 12 million characters,
  // while `MAX_WAITING_SIZE` is 8,388,608: eight fit, and a ninth would go beyond it.
  const long = `420["message:send",{"roomId":"${roomId}","type":"text","text":"${'x'.repeat(1_000_000)}"}]`;
  for (const { post } of devices) void post(long, '42["voice:leave",{}]').catch(() => {});
  // The first answer is a refusal, as the letters that were taken in are still waiting.
  expect(await Promise.race(devices.map(({ read }) => read()))).toContain('Слишком много действий сразу');
});

it('ends a polling connection whose packets, each of them small, take long together', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const polling = await openPolling(server);
  await polling.post(`40${JSON.stringify({ token: anna.token })}`);
  // About 12,000 characters that unpack into 4,000 arrays. Ten such packets pass, and twenty more
  // right after them are too much.
  const costly = `42["unknown",[${Array(4000).fill('[]')}]]`;
  expect(await polling.post(...Array.from({ length: 10 }, () => costly))).toBe(200);
  await polling.post(...Array.from({ length: 20 }, () => costly));
  expect(await polling.post('3')).toBe(400);
});

/** Anna in a call, and another device of hers that polls, with signals for the first one. */
async function startPollingCall() {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  await anna.emit('voice:join', { roomId });
  const polling = await openPolling(server);
  await polling.post(`40${JSON.stringify({ token: anna.token })}`);
  await polling.read();
  await polling.post(`42["voice:join",{"roomId":"${roomId}"}]`);
  await anna.events();
  // Each signal carries its number as `sdp`, from 0 to 1999, so a lost, doubled or misplaced one
  // shows up in `received`.
  const signals = Array.from(
    { length: 2000 },
    (_, number) => `42["voice:signal",{"to":"${anna.socket.id}","signal":{"type":"offer","sdp":"${number}"}}]`,
  );
  const received = () => {
    const events = anna.received.filter(({ event }) => event === 'voice:signal');
    return events.map(({ payload }) => Number((payload as { signal: { sdp: string } }).signal.sdp));
  };
  return { polling, signals, received };
}

it('takes all signals in order that a polling device has for a large call', async () => {
  const { polling, signals, received } = await startPollingCall();
  // The last signal comes in a request of its own: it must not overtake the 1999 that may still
  // wait for their turn.
  expect(await polling.post(...signals.slice(0, -1))).toBe(200);
  expect(await polling.post(...signals.slice(-1))).toBe(200);
  await expect.poll(() => received().length).toBe(2000);
  expect(received()).toEqual([...signals.keys()]);
});

it.each([
  ['what makes no sense', 'x'],
  ['a goodbye', '1'],
])('lets others have their turn before it reads %s at the end of all that a polling device sends', async (_, end) => {
  const { polling, signals, received } = await startPollingCall();
  // The request itself succeeds, because the bad or final packet comes after 2000 good ones. Once
  // it is reached the connection ends, and the post below gets 400.
  expect(await polling.post(...signals, end)).toBe(200);
  expect(await polling.post('3')).toBe(400);
  await expect.poll(() => received().length).toBeGreaterThan(0);
});

it('ends a polling connection that sends more at once than anybody has saved up', async () => {
  const { polling, signals } = await startPollingCall();
  // 6000 packets at once, where 2000 pass in the tests above.
  await polling.post(...signals, ...signals, ...signals);
  expect(await polling.post('3')).toBe(400);
});

it('lets a person have many devices, but no crowd that leaves everything unread', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  const others = Array.from({ length: 32 }, () => new Device(server, anna.user, anna.token));
  onTestFinished(async () => {
    for (const device of [anna, ...others]) device.leave();
    await server.close();
  });
  const connected = () => others.filter(({ socket }) => socket.connected).length;
  // Anna's own device holds one of the 32 places that `MAX_CONNECTIONS` gives a person, so one of
  // the others stays out.
  await expect.poll(connected).toBe(31);
  anna.leave();
  // The one left out had its connection closed instead of being refused, so its client keeps
  // trying and gets the free place.
  await expect.poll(connected).toBe(32);
});

it('keeps only the newest connections that have not signed in, so that nobody takes the place of those who will', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  const devices = [anna];
  onTestFinished(async () => {
    for (const device of devices) device.leave();
    await server.close();
  });
  const oldest = await openPolling(server);
  const behindProxy = await openPolling(server, { 'x-forwarded-for': '192.0.2.1' });
  // With `oldest` these are 201 from one address, one more than may wait there, so the first gives
  // way. `behindProxy` is older than the crowd but counts under another address.
  const crowd = await Promise.all(Array.from({ length: 200 }, () => openPolling(server)));
  expect(await oldest.post('3')).toBe(400);
  expect(await behindProxy.post('3')).toBe(200);
  expect(await crowd.at(-1)?.post('3')).toBe(200);
  // The crowd still fills every place, yet a newcomer gets in, and anna's first device is spared
  // because it no longer counts as waiting.
  devices.push(await signIn(server, 'anna'));
  expect(devices.map(({ socket }) => socket.connected)).toEqual([true, true]);
});

/** A connection that answers nothing by itself. */
async function openWebSocket(server: TestServer, token: string) {
  // A cut may surface as an error, which would be thrown without a listener.
  const socket = connect(server.port, 'localhost').on('error', () => {});
  let received = '';
  socket.on('data', (piece) => {
    // Latin-1 keeps one character for each byte, so the heads of frames can be searched for as
    // text.
    received += piece.toString('latin1');
  });
  const head = ['GET /socket.io/?EIO=4&transport=websocket HTTP/1.1', 'Host: x', 'Connection: Upgrade'];
  const upgrade = ['Upgrade: websocket', 'Sec-WebSocket-Version: 13', `Sec-WebSocket-Key: ${'x'.repeat(22)}==`];
  // The two empty strings produce the blank line that ends an HTTP head.
  socket.write([...head, ...upgrade, '', ''].join('\r\n'));
  /** `length` says how long the packet is, where the rest of it comes later. */
  const write = (text: string, length = text.length) => {
    // Bytes 0x81 and 0xff mean a final text frame, masked, with its length in the next eight
    // bytes. The length goes into the lower four, from offset 6. The last four are the mask: left
    // at zero, it changes nothing, so the text can follow as it is. `text.length` equals the bytes
    // for ASCII only.
    const head = Buffer.alloc(14);
    head.writeUInt16BE(0x81ff);
    head.writeUInt32BE(length, 6);
    socket.write(Buffer.concat([head, Buffer.from(text)]));
  };
  await expect.poll(() => received).toContain('"sid"');
  write(`40${JSON.stringify({ token })}`);
  await expect.poll(() => received).toContain('40{');
  // Forgets the handshake, so that tests find only what came after it.
  received = '';
  return { socket, write, received: () => received };
}

it.each([
  ['that says goodbye', '41'],
  ['whose packets make no sense', 'x'],
])(
  'closes the connection of a device %s, though it takes no notice',
  async (_, packet) => {
    const server = await startTestServer();
    const anna = await register(server, 'anna');
    const { socket, write } = await openWebSocket(server, anna.token);
    onTestFinished(async () => {
      anna.leave();
      socket.destroy();
      await server.close();
    });
    write(packet);
    // This client never answers a closing frame, so the event comes only when the server ends the
    // TCP connection by itself.
    await once(socket, 'close');
  },
  20_000,
);

it('cuts a packet that comes in countless tiny frames', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  const { socket } = await openWebSocket(server, anna.token);
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  // 0x01 begins a text message and 0x00 continues it, neither with the bit that marks the last
  // frame. Each frame takes seven bytes to carry a single space. The 1001 of them exceed the 128
  // of `maxFragments`.
  const [begin, goOn] = [0x01, 0x00].map((kind) => Buffer.from([kind, 0x81, 0, 0, 0, 0, 0x20]));
  socket.write(Buffer.concat([begin, ...Array(1000).fill(goOn)] as Buffer[]));
  // Long before its silence would end it.
  await expect.poll(() => socket.destroyed, { timeout: 8000 }).toBe(true);
});

it('makes room for honest letters where others together never finish theirs', async () => {
  const server = await startTestServer();
  const honest = await register(server, 'honest');
  const crowd = await Promise.all(Array.from({ length: 5 }, (_, index) => register(server, `greedy${index}`)));
  const letter = await openWebSocket(server, honest.token);
  // Thirty each, plus the device from `register`, stays within the 32 connections of a person.
  // Together they send 150 million bytes of messages that each lack their last 40,000.
  const open = crowd.flatMap(({ token }) => Array.from({ length: 30 }, () => openWebSocket(server, token)));
  const others = await Promise.all(open);
  onTestFinished(async () => {
    for (const device of [honest, ...crowd]) device.leave();
    for (const { socket } of [letter, ...others]) socket.destroy();
    await server.close();
  });
  const text = `421["message:send",{"text":"${'x'.repeat(60_000)}"}]`;
  // Announces the full length but holds back ten characters, so the letter is already under way
  // when the crowd begins.
  letter.write(text.slice(0, -10), text.length);
  const isCut = Promise.race(others.map(({ socket }) => once(socket, 'close')));
  for (const { write } of others) write('x'.repeat(1_000_000), 1_040_000);
  await isCut;
  // Written without a head, as these bytes complete the frame begun above. An answer of either
  // kind then proves that the letter was read whole.
  letter.socket.write(text.slice(-10));
  await expect.poll(letter.received).toContain('431[{"ok":');
  // Room is made by cutting some of the crowd, not all of it.
  expect(others.some(({ socket }) => !socket.destroyed)).toBe(true);
});

it('keeps the connections of devices whose answers to pings wait behind long letters', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  const { socket, write, received } = await openWebSocket(server, anna.token);
  const isClosed = vi.fn();
  socket.once('close', isClosed);
  // Announces 60,000 bytes and sends only the beginning. Whatever follows belongs to this frame,
  // so no answer to a ping can get through.
  write('42["message:send"', 60_000);
  const polling = await openPolling(server);
  await polling.post(`40${JSON.stringify({ token: anna.token })}`);
  const letter = request(polling.url, { method: 'POST', headers: { 'content-length': 1000 } });
  const status = once(letter, 'response').then(([answer]) => answer.statusCode);
  let left = 1000;
  const drip = setInterval(() => {
    socket.write(' ');
    // The body is a single answer to a ping, `3`, padded with spaces. It counts only when all 1000
    // bytes are here.
    letter.write(left === 1000 ? '3' : ' ');
    left -= 1;
  }, 500);
  onTestFinished(async () => {
    clearInterval(drip);
    anna.leave();
    socket.destroy();
    await server.close();
  });
  // A device takes the server for gone unless further pings come.
  const pings = () => received().split('\x81\x012').length - 1;
  // The third ping comes after some 15 seconds, beyond the 13 that a silent connection gets. So
  // the trickle of bytes must have counted as a sign of life.
  await expect.poll(pings, { timeout: 30_000 }).toBe(3);
  expect(isClosed).not.toHaveBeenCalled();
  clearInterval(drip);
  // Fills the body up to exactly the announced 1000 bytes: after 30 ticks, 970 are left. Status
  // 200 shows that the polling connection survived too.
  letter.end(' '.repeat(left));
  expect(await status).toBe(200);
}, 40_000);
