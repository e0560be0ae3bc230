/*
 * Loads real servers through raw sockets and signed-in devices, to see who still gets an answer
 * and who is refused or cut off. Slowness is made on purpose: by a database trigger, a host lookup
 * that is held open, or answers too large for the system's buffers. Raw sockets let a test send
 * requests without waiting for answers, or stop reading in the middle of one. Cleanup is
 * registered before the expectations, so a failed one still closes the server.
 */
import { once } from 'node:events';
import { truncateSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { basename, join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { expect, it, onTestFinished, vi } from 'vitest';
import { uploadFolder } from '../files/files';
import { fileForm } from '../testing/stickerFiles';
import { makeGroup, register, signIn } from '../testing/testPerson';
import { startTestServer, type TestServerOptions } from '../testing/testServer';

/** Anna's group, in which each new name takes the server some time. */
async function startSlowServer() {
  const server = await startTestServer();
  const [anna, boris] = [await register(server, 'anna'), await register(server, 'boris')];
  onTestFinished(async () => {
    for (const device of [anna, boris]) device.leave();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  const numbers = 'WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 500000)';
  const slowly = `UPDATE rooms SET avatarUrl = (${numbers} SELECT count(*) FROM numbers)`;
  // Counting to 500,000 makes each rename slow. The trigger writes avatarUrl and listens only to
  // name, so it doesn't set itself off.
  server.rows(`CREATE TRIGGER slow AFTER UPDATE OF name ON rooms BEGIN ${slowly}; END`);
  return { server, anna, boris, path: `/api/rooms/${roomId}/rename` };
}

it('lets others have their turn in a flood of requests', async () => {
  const { server, anna, boris, path } = await startSlowServer();
  const rename = (name: string) => {
    const head = [`POST ${path} HTTP/1.1`, 'Host: x', `Authorization: Bearer ${anna.token}`];
    const body = JSON.stringify({ name });
    // The empty item before the body makes the blank line that ends the headers. The length in
    // characters equals that in bytes only because these names are plain digits.
    return [...head, 'Content-Type: application/json', `Content-Length: ${body.length}`, '', body].join('\r\n');
  };
  const flood = connect(server.port, 'localhost').on('error', () => {});
  // Fifteen at once stay within the 16 unanswered requests that one connection may have; with
  // more, the server would end the connection instead of queueing them.
  flood.write(Array.from({ length: 15 }, (_, index) => rename(`${index}`)).join(''));
  // A name that isn't a number gives NaN, which fails the comparison in the poll, so waiting goes
  // on until a rename has been carried out.
  const done = () => Number(server.rows<{ name: string }>('SELECT name FROM rooms')[0]?.name);
  await expect.poll(done).toBeGreaterThanOrEqual(0);
  await boris.rooms();
  // The last rename sets 14, so a smaller number means that Boris had his answer before the flood
  // was through.
  expect(done()).toBeLessThan(14);
});

it("lets others have their turn between the requests of a person's many devices", async () => {
  const { server, boris, path } = await startSlowServer();
  const devices = await Promise.all(Array.from({ length: 12 }, () => signIn(server, 'anna')));
  let answered = 0;
  const renames = devices.map((device) => device.post(path, { name: 'x' }).then(() => (answered += 1)));
  // Once the first rename is answered the others are already under way, so Boris really asks in
  // the middle of them.
  await Promise.race(renames);
  await boris.rooms();
  // If each device had a turn of its own beside Boris, up to 12 renames could come before his
  // answer.
  expect(answered).toBeLessThan(6);
  await Promise.all(renames);
  for (const device of devices) device.leave();
});

it('begins no request before the one ahead of it on the same connection is answered', async () => {
  // Replaced by the real resolver when the server looks up the host. Called before that it would
  // do nothing, and the lookup would stay open for good; hence the wait for resolveHost below.
  let answerLookUp = (_addresses: string[]) => {};
  const resolveHost = vi.fn(
    () =>
      new Promise<string[]>((resolve) => {
        answerLookUp = resolve;
      }),
  );
  const server = await startTestServer({ resolveHost });
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const head = `HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${anna.token}\r\n`;
  const connection = connect(server.port, 'localhost');
  // The head ends with one line break, so the second one here closes the GET. The POST follows on
  // the same connection while the GET is still waiting for its lookup.
  connection.write(`GET /api/media/resolve-meta?url=https://example.org/ ${head}\r\n`);
  connection.write(`POST /api/rooms/saved ${head}Content-Length: 0\r\n\r\n`);
  await vi.waitFor(() => expect(resolveHost).toHaveBeenCalled());
  // They would come after it.
  expect(await anna.rooms()).toEqual([]);
  // An empty list is enough: the lookup only has to end. The second request begins when the answer
  // to the first one closes.
  answerLookUp([]);
  await expect.poll(() => anna.rooms()).toMatchObject([{ type: 'saved' }]);
  connection.destroy();
});

it('makes nobody wait who asks for much, but only for a while', async () => {
  const { anna, path } = await startSlowServer();
  const begunAt = performance.now();
  // The server runs in this process, so the utilization covers its work as well as the test's.
  const before = performance.eventLoopUtilization();
  for (let count = 0; performance.now() - begunAt < 2000; count += 1) await anna.post(path, { name: `${count}` });
  // Where somebody has to wait, nothing happens for most of the time.
  expect(performance.eventLoopUtilization(before).utilization).toBeGreaterThan(0.5);
});

it.each([
  ['requests', '/api/version'],
  ['requests for the event channel', '/socket.io/?EIO=4&transport=polling'],
])(
  'ends a connection that sends many %s without waiting for an answer',
  async (_, path) => {
    const server = await startTestServer();
    onTestFinished(server.close);
    const socket = connect(server.port, 'localhost');
    const closed = new Promise((resolve) => socket.once('close', resolve));
    // Answers are read and thrown away, because unread data can hold back the close event that the
    // test waits for.
    socket.on('error', () => {}).resume();
    socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\n\r\n`.repeat(1000));
    // There is no expectation after this: a connection that stays open makes the test run into its
    // timeout.
    await closed;
  },
  30_000,
);

it.each([
  ['one address', '', '192.0.2.2'],
  ['one address behind a proxy', 'X-Forwarded-For: 192.0.2.1\r\n', '192.0.2.1'],
])('keeps only so many connections from %s', async (_case, header, address) => {
  const server = await startTestServer();
  const connections: Socket[] = [];
  onTestFinished(async () => {
    for (const connection of connections) connection.destroy();
    await server.close();
  });
  // The system itself drops what comes too fast.
  for (let count = 0; count < 2100; count += 100) {
    const some = Array.from({ length: 100 }, () => connect(server.port, '127.0.0.1').on('error', () => {}));
    connections.push(...some);
    await Promise.all(some.map((connection) => once(connection.resume(), 'connect')));
    if (header) for (const connection of some) connection.write(`GET /api/health HTTP/1.1\r\nHost: x\r\n${header}\r\n`);
  }
  // 2100 connections less the 2000 allowed for one address.
  await expect.poll(() => connections.filter(({ destroyed }) => destroyed).length).toBe(100);
  const answerFor = async (served: string) => {
    const answer = fetch(`http://127.0.0.1:${server.port}/api/health`, { headers: { 'x-forwarded-for': served } });
    // A connection that the server destroys makes fetch fail, which shows here as undefined.
    return (await answer.catch(() => null))?.status;
  };
  if (header) expect(await answerFor('192.0.2.3')).toBe(200);
  expect(await answerFor(address)).toBeUndefined();
  for (const connection of connections) connection.destroy();
  await expect.poll(() => answerFor(address)).toBe(200);
});

it('makes no more answers for somebody who reads none', async () => {
  const server = await startTestServer({ maxUnsentBytes: 1_000_000 });
  const anna = await register(server, 'anna');
  // A busy machine takes so long for the long answer that its reader would have to wait for the next one.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  onTestFinished(async () => {
    clock.mockRestore();
    anna.leave();
    await server.close();
  });
  const roomId = await makeGroup(anna);
  await anna.send(roomId, 'x');
  // More than the system takes off the server's hands.
  server.rows('UPDATE messages SET text = hex(zeroblob(8000000))');
  const request = `GET /api/rooms/${roomId}/messages HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${anna.token}\r\n\r\n`;
  // Paused from the start, so the answer stays open on the server and its bytes keep counting.
  const deaf = connect(server.port, 'localhost').pause();
  deaf.write(request);
  // Polled, because the long answer may not have been made yet. These calls come from the person
  // whose token the deaf connection uses, so they meet the same count.
  await expect.poll(async () => (await anna.call('GET', '/api/friends')).status).toBe(429);
  expect((await anna.call('POST', '/api/rooms/saved', new FormData())).status).toBe(429);
  deaf.destroy();
  // Closing the connection closes its answer, which takes the bytes off the count again.
  await expect.poll(async () => (await anna.call('GET', '/api/friends')).status).toBe(200);
});

/** Many devices behind one address that each take the start of a file, and then stop. */
async function startDownloads(count: number, options?: TestServerOptions) {
  const server = await startTestServer(options);
  const anna = await register(server, 'anna');
  const { fileUrl } = await anna.post('/api/upload', fileForm('file', 'a file'));
  // More than the system takes off the server's hands.
  truncateSync(join(uploadFolder(server), basename(fileUrl)), 16_000_000);
  const request = `GET ${fileUrl} HTTP/1.1\r\nHost: x\r\nAuthorization: Bearer ${anna.token}\r\n\r\n`;
  const slow = Array.from({ length: count }, () => connect(server.port, 'localhost').on('error', () => {}));
  onTestFinished(async () => {
    for (const connection of slow) connection.destroy();
    anna.leave();
    await server.close();
  });
  const answers = slow.map(async (connection) => {
    connection.write(request);
    // The first piece begins with the status line, such as HTTP/1.1 200 OK, whose second word is
    // the status. Pausing after it leaves the rest of the file with the server.
    const [start] = await once(connection, 'data');
    connection.pause();
    return String(start).split(' ')[1];
  });
  return { server, slow, statuses: await Promise.all(answers) };
}

it('neither refuses nor cuts a file, however many behind one address read slowly', async () => {
  // Above the 100 open files from which the pieces get smaller, but below the 300 that may stand
  // still.
  const { server, slow, statuses } = await startDownloads(260);
  expect(new Set(statuses)).toEqual(new Set(['200']));
  expect((await fetch(`http://localhost:${server.port}/api/health`)).status).toBe(200);
  expect(slow.filter(({ destroyed }) => destroyed)).toEqual([]);
});

it('ends some of hundreds of files whose readers have stopped for long', async () => {
  // Of 310 files that stand still, 300 may stay, so 10 are ended, those that stopped first.
  const { slow } = await startDownloads(310, { maxSilenceMs: 500 });
  const countEnded = () => {
    // Whoever reads nothing learns of the end by writing.
    for (const connection of slow) if (!connection.destroyed) connection.write('\r\n');
    return slow.filter(({ destroyed }) => destroyed).length;
  };
  // Whatever is written counts as life for a while: on a busy machine for seconds.
  await expect.poll(countEnded, { interval: 4000, timeout: 60_000 }).toBe(10);
});
