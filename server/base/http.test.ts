import { connect } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { startTestServer } from '../testing/testServer';

const HEAD =
  'POST /api/auth/login HTTP/1.1\r\nHost: localhost\r\nContent-Type: application/json\r\nContent-Length: 2\r\n\r\n';

it('drops a request that stops in the middle', async () => {
  const server = await startTestServer({ maxSilenceMs: 200 });
  onTestFinished(server.close);
  const socket = connect(server.port, 'localhost');
  socket.write(`${HEAD}{`);
  let answer = '';
  socket.on('data', (bytes) => {
    answer += bytes;
  });
  await new Promise((resolve) => socket.once('close', resolve));
  expect(answer).toBe('');
});

it('leaves a request alone that waits for its answer', async () => {
  const server = await startTestServer({ maxSilenceMs: 20, passwordCost: 2 ** 14 });
  onTestFinished(server.close);
  const answer = await fetch(`${server.url}/api/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ username: 'nobody', authHash: 'x' }),
  });
  expect(answer.status).toBe(401);
});
