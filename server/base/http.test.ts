/*
 * Drives a running test server, over a bare socket where a request must stay unfinished and
 * through registered devices elsewhere. Two tests set the silence limit low and look at both sides
 * of it: a request that falls silent loses its connection, one that waits for its answer keeps it.
 * The last makes the database refuse writes in two ways, before and after a restart.
 */
import { connect } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Device, makeGroup, register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

/**
 * Announces two bytes of body. The test sends one, so the server goes on waiting for the other.
 */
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
  // The host lookup takes 2500 ms, so the silence limit of 1000 ms passes while the answer is
  // still pending.
  const server = await startTestServer({ maxSilenceMs: 1000, mediaHosts: ['example.org'], resolveHost });
  onTestFinished(server.close);
  const anna = await register(server, 'anna');
  onTestFinished(() => anna.leave());
  const started = Date.now();
  const answer = await anna.call('GET', '/api/media/resolve-meta?url=https://example.org/film.mp4');
  expect(Date.now() - started).toBeGreaterThan(2000);
  expect(answer.status).toBeLessThan(500);
});

it('says that the disk is full, and lets everybody read, also after a new start', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
    logged.mockRestore();
  });
  const roomId = await makeGroup(anna);
  await anna.send(roomId, 'before');
  // SQLite doesn't go below the present size: the file keeps its pages, but can't grow.
  server.rows('PRAGMA max_page_count = 1');
  const text = 'x'.repeat(60_000);
  const reason = 'На сервере закончилось место';
  expect(await anna.emit('message:send', { roomId, type: 'text', text })).toEqual({ ok: false, error: reason });
  const room = { name: text.slice(0, 50), type: 'text', encryptedCode: text.slice(0, 4000) };
  const answers = await Promise.all(Array.from({ length: 5 }, () => anna.call('POST', '/api/rooms/create', room)));
  expect(answers.at(-1)).toEqual({ status: 507, body: { error: reason } });

  await server.restart();
  const refuse = (change: string) =>
    `CREATE TRIGGER "${change}" BEFORE ${change} BEGIN SELECT raise(ABORT, 'as on a full disk'); END`;
  // The page limit ends with its connection, while triggers are stored in the file and outlast the
  // restart.
  for (const change of ['INSERT ON versions', 'DELETE ON uploads']) server.rows(refuse(change));
  // The trigger fires for each row, so with an empty table no deletion would be refused.
  server.rows(`INSERT INTO uploads (id, userId, fileName, encryptedSize, totalChunks, changedAt)
    VALUES ('old', '${anna.id}', 'file', 1, 1, 1)`);
  await server.restart();
  const back = new Device(server, anna.user, anna.token);
  onTestFinished(() => back.leave());
  // The arrays must have the same length too, so the refused message was not kept.
  expect((await back.get(`/api/rooms/${roomId}/messages`)).messages).toMatchObject([{ text: 'before' }]);
});
