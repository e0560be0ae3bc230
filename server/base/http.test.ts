import { connect } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { register } from '../testing/testPerson';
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
  const resolveHost = () => new Promise<string[]>((resolve) => setTimeout(resolve, 2500, []));
  const server = await startTestServer({ maxSilenceMs: 1000, mediaHosts: ['example.org'], resolveHost });
  onTestFinished(server.close);
  const anna = await register(server, 'anna');
  onTestFinished(() => anna.leave());
  const started = Date.now();
  const answer = await anna.call('GET', '/api/media/resolve-meta?url=https://example.org/film.mp4');
  expect(Date.now() - started).toBeGreaterThan(2000);
  expect(answer.status).toBeLessThan(500);
});
