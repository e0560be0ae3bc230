/*
 * Checks how the server shares out its room for request bodies that are announced but not here
 * yet. The requests are written by hand on raw sockets and stop after their headers, so each stays
 * open until the server refuses or drops it or the test destroys it. Ordinary requests made
 * meanwhile show who is still served. What the server does with the open ones takes time, so the
 * counts are polled.
 */
import { connect, type Socket } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { call, register, signIn } from '../testing/testPerson';
import { startTestServer, type TestServerOptions } from '../testing/testServer';

const MIB = 1024 * 1024;

async function startWithAnna(options?: TestServerOptions) {
  const server = await startTestServer(options);
  const anna = await register(server, 'anna');
  const connections: Socket[] = [];
  onTestFinished(async () => {
    for (const connection of connections) connection.destroy();
    anna.leave();
    await server.close();
  });

  /** Begins a request that never ends. Gives the status that it is refused with, or nothing. */
  function begin(path: string, token: string, ...headers: string[]) {
    // The blank line ends the headers, and no body follows, so the server keeps waiting for what
    // Content-Length or the chunked encoding has promised.
    const head = [`POST ${path} HTTP/1.1`, 'Host: x', `Authorization: Bearer ${token}`, ...headers];
    // A connection that the server resets emits an error, which would be thrown if nobody
    // listened.
    const connection = connect(server.port, 'localhost').on('error', () => {});
    connection.write(`${[...head, 'Content-Type: application/json'].join('\r\n')}\r\n\r\n`);
    connections.push(connection);
    let answer = '';
    connection.on('data', (piece) => {
      answer += piece;
    });
    // The answer begins like "HTTP/1.1 429 Too Many Requests", so the second word is the status.
    // Until something arrives it is undefined.
    return { connection, status: () => answer.split(' ')[1] };
  }
  return { server, anna, begin };
}

// The two numbers are how many requests are begun and over how many devices they are spread.
// Twelve bodies of 8 MiB announce 96 MiB, while 400 small ones come to 24 MB.
it.each([
  ['of a known length', ['/api/auth/change-password', `Content-Length: ${8 * MIB}`], 12, 1],
  ['of an unknown length', ['/api/auth/change-password', 'Transfer-Encoding: chunked'], 12, 1],
  ['small, but many', ['/api/rooms/create', 'Content-Length: 60000'], 400, 1],
  ['from many devices', ['/api/auth/change-password', `Content-Length: ${8 * MIB}`], 16, 8],
])(
  'counts what one person has announced before it is here: %s',
  async (_, [path = '', length = ''], count, devices) => {
    const { server, anna, begin } = await startWithAnna();
    const boris = await register(server, 'boris');
    const others = await Promise.all(Array.from({ length: devices - 1 }, () => signIn(server, 'anna')));
    onTestFinished(() => {
      for (const device of [boris, ...others]) device.leave();
    });
    const tokens = [anna, ...others].map(({ token }) => token);
    // The requests go round the devices: 16 over 8 gives each device two.
    const requests = Array.from({ length: count }, (_, index) => begin(path, tokens[index % devices] ?? '', length));
    const countRefused = () => requests.filter(({ status }) => status() === '429').length;
    // Together with the upper bound below, 12 requests must end with exactly 10 refused and 2
    // open.
    await expect.poll(countRefused).toBeGreaterThanOrEqual(10);
    const rename = { displayName: 'x' };
    // Another person is served while anna's requests are still open.
    expect((await boris.call('POST', `/api/users/${boris.id}/profile`, rename)).status).toBe(200);
    expect(countRefused()).toBeLessThanOrEqual(count - 2);
    for (const { connection } of requests) connection.destroy();
    // Once her connections are gone, anna is served again. This is polled, as the server notices
    // their end a little later.
    await expect.poll(async () => (await anna.call('POST', `/api/users/${anna.id}/profile`, rename)).status).toBe(200);
  },
);

it.each([
  ['has announced less, though with one device', 1, 'own'],
  ['was robbed of a device that has announced most', 3, 'stolen'],
])('makes room where all is announced that there is, for somebody who %s', async (_, count, device) => {
  const { server, anna, begin } = await startWithAnna();
  const stolen = await signIn(server, 'anna');
  const names = Array.from({ length: 13 }, (_, index) => `greedy${index}`);
  const others = await Promise.all(names.map((name) => register(server, name)));
  // Two more devices for each of the 13 people make 39, and each begins one body of 7 MiB. With
  // those of anna's account that is 40 or 42 requests.
  for (const name of [...names, ...names]) others.push(await signIn(server, name));
  onTestFinished(() => {
    for (const device of [stolen, ...others]) device.leave();
  });
  const first = Array.from({ length: count }, () => (device === 'own' ? anna : stolen));
  const requests = [...first, ...others].map(({ token }) =>
    begin('/api/auth/change-password', token, `Content-Length: ${7 * MIB}`),
  );
  // Open means neither answered nor closed by either side.
  const countOpen = () => requests.filter(({ connection, status }) => !connection.destroyed && !status()).length;
  await expect.poll(countOpen).toBe(36); // as many as fit
  const passwords = { oldAuthHash: 'wrong', padding: 'x'.repeat(7 * MIB) };
  // A 403 for the wrong password shows that the large body was read to its end instead of being
  // refused for its size.
  expect((await anna.call('POST', '/api/auth/change-password', passwords)).status).toBe(403);
  // One of the open requests had to give way to it.
  await expect.poll(countOpen).toBe(35);
});

it('lets people sign in whose neighbour at the same address begins requests without end', async () => {
  const { server, begin } = await startWithAnna();
  // The bodies are tiny, so it is their number that counts here, and without a token only the
  // address tells whose they are.
  const requests = Array.from({ length: 1600 }, () => begin('/api/auth/login', '', 'Content-Length: 100'));
  const countRefused = () => requests.filter(({ status, connection }) => status() || connection.destroyed).length;
  await expect.poll(countRefused).toBeGreaterThan(0);
  // The refusals above show that a limit has been reached. A 401 then means that the sign-in
  // itself was judged, not turned away with the crowd.
  expect((await call(server, '', 'POST', '/api/auth/login', { username: 'nobody', authHash: 'x' })).status).toBe(401);
});

it('drops a body that never stops coming, and never ends', async () => {
  const { anna, begin } = await startWithAnna({ maxSilenceMs: 500 });
  const { connection } = begin('/api/rooms/create', anna.token, 'Content-Length: 1000');
  // A byte every 50 ms never leaves a silence of 500 ms, and 1000 bytes would take 50 seconds.
  const drip = setInterval(() => connection.write(' '), 50);
  onTestFinished(() => clearInterval(drip));
  // The test passes as soon as the server closes the connection, and otherwise runs into its time
  // limit.
  await new Promise((resolve) => connection.once('close', resolve));
});
