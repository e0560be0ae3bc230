import { expect, it, onTestFinished } from 'vitest';
import { startTestServer } from '../testing/testServer';

it('removes thousands of forgotten files while the server already answers', async () => {
  const server = await startTestServer();
  onTestFinished(server.close);
  server.rows(`WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 20000)
    INSERT INTO files (name, ownerId, mime, isOpen, createdAt) SELECT n, '', '', n = 1, 1 FROM numbers`);
  const left = () => server.rows('SELECT 1 FROM files').length;
  await server.restart();
  expect(left()).toBeGreaterThan(1);
  await expect.poll(left, { timeout: 20_000 }).toBe(1);
});
