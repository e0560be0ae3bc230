/*
 * Checks that large clean-ups run in pieces behind a server that already answers. Both tests write
 * 20000 rows straight into the database, see that many are still there right after the start or
 * the deletion, and then wait until they are gone.
 */
import { expect, it, onTestFinished } from 'vitest';
import { makeGroup, register } from '../testing/testPerson';
import { startTestServer } from '../testing/testServer';

it('removes thousands of forgotten files while the server already answers', async () => {
  const server = await startTestServer();
  onTestFinished(server.close);
  // Only file 1 is open, and open files are kept however old they are. The others have no message
  // and a creation time of 1 ms, so they count as forgotten: 40 pages of 500.
  server.rows(`WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 20000)
    INSERT INTO files (name, ownerId, mime, isOpen, createdAt) SELECT n, '', '', n = 1, 1 FROM numbers`);
  const left = () => server.rows('SELECT 1 FROM files').length;
  await server.restart();
  expect(left()).toBeGreaterThan(1);
  await expect.poll(left, { timeout: 20_000 }).toBe(1);
});

it('removes a large deleted room in pieces, also after a restart', async () => {
  const server = await startTestServer();
  const anna = await register(server, 'anna');
  onTestFinished(async () => {
    anna.leave();
    await server.close();
  });
  const fill = (roomId: string) =>
    server.rows(
      `WITH RECURSIVE numbers(n) AS (VALUES(1) UNION ALL SELECT n + 1 FROM numbers WHERE n < 20000)
         INSERT INTO messages (id, roomId, senderId, type, text, fileUrl, fileName, fileSize, fileMime, duration, createdAt)
         SELECT ?1 || n, ?1, ?2, 'text', 'x', '', '', 0, '', 0, n FROM numbers`,
      roomId,
      anna.id,
    );
  // Counts the rooms too, as a room's own row has to go with its messages.
  const left = () => server.rows('SELECT 1 FROM messages').length + server.rows('SELECT 1 FROM rooms').length;
  const rooms = [await makeGroup(anna), await makeGroup(anna)];
  for (const roomId of rooms) {
    fill(roomId);
    await anna.call('DELETE', `/api/rooms/${roomId}`);
    expect((await anna.call('GET', `/api/rooms/${roomId}/messages`)).status).toBe(404);
    expect(await anna.rooms()).toHaveLength(roomId === rooms[0] ? 1 : 0);
    expect(left()).toBeGreaterThan(1000);
    // Interrupts the second removal. The next start finds the room again because it has no
    // members.
    if (roomId === rooms[1]) await server.restart();
  }
  await expect.poll(left, { timeout: 20_000 }).toBe(0);
});
