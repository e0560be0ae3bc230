/*
 * Times six requests while one message names a file, then again after that message has been copied
 * 100,000 times, and reports each ratio with 2 as the bound. Both measurings go through the same
 * LOOKUPS, so their results pair up by index. At the end, one member marks everything as read
 * while somebody else's requests are timed; this comes last because it uses up the unread
 * messages.
 */
import { fileForm } from '../server/testing/stickerFiles';
import { type Device, makeGroup, register } from '../server/testing/testPerson';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';

const MESSAGES = 100_000;
const ROUNDS = 50;

const server = await startTestServer();
const [anna, boris, vera] = [
  await register(server, 'anna'),
  await register(server, 'boris'),
  await register(server, 'vera'),
];
/**
 * Vera stays out of the group: she is the stranger who asks for the file, and later the bystander
 * whose requests are timed.
 */
const roomId = await makeGroup(anna, boris);
const { fileUrl } = await anna.post('/api/upload', fileForm('file', 'a small file'));
const { id } = await anna.send(roomId, '', { type: 'file', fileUrl });

async function load({ token }: Device): Promise<void> {
  const answer = await fetch(server.url + fileUrl, { headers: { authorization: `Bearer ${token}` } });
  // Reading the body to its end makes the time cover the whole answer. The status is not looked
  // at, as Vera's request is timed in the same way.
  await answer.arrayBuffer();
}

const LOOKUPS = {
  'a member loads the file': () => load(boris),
  'a stranger asks for the file': () => load(vera),
  'a member sends the file on': () => boris.emit('message:send', { roomId, type: 'file', fileUrl }),
  'a member loads the newest messages': () => boris.get(`/api/rooms/${roomId}/messages?limit=2`),
  'a member who has read none of them loads the rooms': () => boris.rooms(),
  'their sender looks into the chat': () => anna.emit('messages:read', { roomId }),
};

/** The best time of each. */
async function measure(): Promise<number[]> {
  const times = Object.values(LOOKUPS).map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [index, look] of Object.values(LOOKUPS).entries()) {
      const started = performance.now();
      await look();
      times[index] = Math.min(times[index] ?? 0, performance.now() - started);
    }
  }
  return times;
}

/** In seconds, until everything is marked. */
async function longestWaitWhileRead(): Promise<number> {
  const unread = 'SELECT 1 FROM messages WHERE roomId = ? AND senderId = ? AND readAt IS NULL LIMIT 1';
  // Not awaited, because the requests below have to run while the marking is still going on.
  boris.socket.emit('messages:read', { roomId, userId: boris.id });
  let longest = 0;
  // At least one request is timed, even if the marking is over by the first check. The query asks
  // only whether a single unread message from Anna is left.
  do {
    const started = performance.now();
    await vera.get('/api/friends');
    longest = Math.max(longest, performance.now() - started);
  } while (server.rows(unread, roomId, anna.id).length > 0);
  return longest / 1000;
}

try {
  const few = await measure();
  server.copyMessage(id, MESSAGES);
  // The lookup of a member who has read none of the messages needs Boris's mark to be this early
  // when the second measuring starts.
  server.rows('UPDATE members SET readAt = 1 WHERE userId = ?', boris.id);
  const many = await measure();
  for (const [index, what] of Object.keys(LOOKUPS).entries()) {
    const ratio = (many[index] ?? Number.NaN) / (few[index] ?? Number.NaN);
    report(`${what}, which ${MESSAGES} messages name, against a single one`, ratio, { atMost: 2 });
  }
  report('the longest request of others while somebody reads all of them, in seconds', await longestWaitWhileRead(), {
    atMost: 0.1,
  });
  for (const device of [anna, boris, vera]) device.leave();
} finally {
  await server.close();
}
