import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { Server } from 'socket.io';
import { openTown, PASSWORD } from '../e2e/testing/people';
import { buildSessionPage } from '../e2e/testing/session/page/build';
import type { OutgoingMessage } from '../protocol/records';
import type { Session } from '../src/core/session/session';
import { report } from './page';

/** What the page offers: see e2e/testing/session/page/page.ts. */
declare const session: Session;

const MESSAGES = 200;
const TEXT = 'Увидимся в семь у метро, карта и палатка у меня.';

const folder = mkdtempSync(join(tmpdir(), 'qel-message-'));
await buildSessionPage(folder);
const town = await openTown({ page: folder });

/** Nothing but an answer with the same content. */
const bareHttp = createServer().listen(0);
const bareServer = new Server(bareHttp, { cors: { origin: '*' } });
bareServer.on('connection', (socket) => {
  socket.on('message:send', (payload, answer) => answer(payload));
});

async function arrive(username: string): Promise<Page> {
  const page = await town.arrive({}, '/');
  await page.evaluate(`globalThis.__name = (named) => named`);
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  await page.evaluate((newcomer) => session.auth(newcomer), request);
  await page.waitForFunction(() => session.store.getState().connected);
  return page;
}

/** Boris answers each text at once, so that Anna's clock alone measures both ways. */
const answerEach = (roomId: string) => {
  session.onMessageChange((change) => {
    const isQuestion = change.kind === 'new' && change.message.senderId !== session.store.getState().user?.id;
    if (isQuestion) void session.sendText(roomId, change.message.text);
  });
};

const exchange = async ({ roomId, text, count }: { roomId: string; text: string; count: number }) => {
  const times: number[] = [];
  let hear = () => {};
  session.onMessageChange((change) => {
    if (change.kind === 'new' && change.message.senderId !== session.store.getState().user?.id) hear();
  });
  for (let index = 0; index < count; index += 1) {
    const started = performance.now();
    const answered = new Promise<void>((resolve) => {
      hear = resolve;
    });
    void session.sendText(roomId, `${text} ${index}`);
    await answered;
    times.push((performance.now() - started) / 2);
  }
  return times;
};

const travelBare = async ({ url, message, count }: { url: string; message: OutgoingMessage; count: number }) => {
  const channel = session.surroundings.connect(url, '');
  await new Promise<void>((resolve) => channel.on('connect', resolve));
  const times: number[] = [];
  for (let index = 0; index < count; index += 1) {
    const started = performance.now();
    await channel.emitWithAck('message:send', message);
    times.push(performance.now() - started);
  }
  channel.disconnect();
  return times;
};

const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

try {
  const [anna, boris] = await Promise.all([arrive('anna'), arrive('boris')]);
  const borisId = await boris.evaluate(() => session.store.getState().user?.id ?? '');
  const roomId = await anna.evaluate(async (userId) => (await session.openDM(userId)).id, borisId);
  await boris.waitForFunction((id) => session.store.getState().rooms.some((room) => room.id === id), roomId);
  for (const page of [anna, boris]) await page.evaluate((id) => session.setOpenRoom(id), roomId);
  await boris.evaluate(answerEach, roomId);

  const url = `http://localhost:${(bareHttp.address() as AddressInfo).port}`;
  const message = { roomId, senderId: borisId, type: 'text', text: 'e2ee:v1:'.padEnd(170, 'x') } as OutgoingMessage;
  await anna.evaluate(exchange, { roomId, text: TEXT, count: 20 });
  const bare = median(await anna.evaluate(travelBare, { url, message, count: MESSAGES }));
  const own = median(await anna.evaluate(exchange, { roomId, text: TEXT, count: MESSAGES }));
  console.log(`  a message takes ${own.toFixed(1)} ms, a bare round trip ${bare.toFixed(1)} ms`);
  report('a message from page to page, against a bare Socket.IO round trip', own / bare, { atMost: 2.5 });
} finally {
  await bareServer.close();
  await town.close();
  rmSync(folder, { recursive: true, force: true });
}
