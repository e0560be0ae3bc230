import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startServerProcess } from '../e2e/testing/session/serverProcess';
import { type Device, makeGroup, register } from '../server/testing/testPerson';
import { report } from './page';

const PEOPLE = 200;
const MESSAGES_EACH = 10;
/** Clients report this often what they have shown. */
const RECEIPTS_EVERY_MS = 300;

const folder = mkdtempSync(join(tmpdir(), 'qel-crowd-'));
const server = await startServerProcess(folder);

/** Ids of the messages that each person received, and how long each was on its way. */
async function writeTogether(people: Device[], roomId: string, round: number) {
  const arrivals = people.map(() => [] as string[]);
  const delays: number[] = [];
  const sentAt = new Map<string, number>();
  const everythingIsThere = people.map(
    ({ socket }, index) =>
      new Promise<void>((resolve) => {
        socket.offAny().off('message:new');
        socket.on('message:new', ({ id, text }) => {
          arrivals[index]?.push(id);
          delays.push(performance.now() - (sentAt.get(text ?? '') ?? 0));
          if (arrivals[index]?.length === people.length * MESSAGES_EACH) resolve();
        });
      }),
  );
  const started = performance.now();
  await Promise.all(
    people.map(async (person, index) => {
      for (let count = 0; count < MESSAGES_EACH; count += 1) {
        const text = `e2ee:v1:${round}:${index}:${count}`.padEnd(170, 'x');
        sentAt.set(text, performance.now());
        await person.emit('message:send', { roomId, senderId: person.id, type: 'text', text });
      }
    }),
  );
  await Promise.all(everythingIsThere);
  return { arrivals, delays, seconds: (performance.now() - started) / 1000 };
}

try {
  const names = Array.from({ length: PEOPLE }, (_, index) => `person${index}`);
  const people = await Promise.all(names.map((name) => register(server, name)));
  const [owner, ...others] = people as [Device, ...Device[]];
  const roomId = await makeGroup(owner, ...others);
  const { arrivals, delays, seconds } = await writeTogether(people, roomId, 1);
  const read = () => {
    for (const { id, socket } of people) socket.emit('messages:read', { roomId, userId: id });
  };
  const reading = setInterval(read, RECEIPTS_EVERY_MS);
  const whileReading = await writeTogether(people, roomId, 2);
  clearInterval(reading);

  const messages = PEOPLE * MESSAGES_EACH;
  const order = arrivals[0]?.join();
  const isRight = (ids: string[]) => new Set(ids).size === messages && ids.join() === order;
  const slowest = delays.sort((a, b) => a - b)[Math.floor(0.99 * delays.length)] ?? 0;
  console.log(`  ${(messages / seconds).toFixed(0)} messages a second, each to ${PEOPLE} people`);
  console.log(`  99 of 100 arrive within ${slowest.toFixed(0)} ms`);
  report(`people who get all ${messages} messages once and in the same order`, arrivals.filter(isRight).length, {
    atLeast: PEOPLE,
  });
  report('how much longer it takes when all of them read along', whileReading.seconds / seconds, { atMost: 2 });
  for (const person of people) person.leave();
} finally {
  await server.kill();
  rmSync(folder, { recursive: true, force: true });
}
