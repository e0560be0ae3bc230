/*
 * Compares the time of a message between two pages with a bare socket round trip whose server also
 * writes to disk before it answers. Two people sign in and open a direct chat; Boris's page
 * answers each text, and Anna's page times both sides in alternating rounds. Everything is timed
 * by one clock, in Anna's page, and comes back as two lists. The first rounds are cut off, and the
 * medians of the rest give the ratio, with 3 as the bound.
 */
import { closeSync, fdatasyncSync, mkdtempSync, openSync, rmSync, writeSync } from 'node:fs';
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

/** The page's clock moves in steps of 0.1 ms, a third of a bare round trip, so whole batches are timed. */
const BATCH = 20;
const ROUNDS = 30;
/** Both sides run this many rounds before any counts. */
const WARM_UP_ROUNDS = 10;
const TEXT = 'Увидимся в семь у метро, карта и палатка у меня.';

const folder = mkdtempSync(join(tmpdir(), 'qel-message-'));
await buildSessionPage(folder);
const town = await openTown({ page: folder });

/** Stores what comes, as safe from a power cut as our server's, and answers with the same content. */
const stored = openSync(join(folder, 'messages'), 'a');
/**
 * Port 0 lets the system choose a free one, which is read back when the trial is put together. The
 * pages come from another origin, so the server has to allow that.
 */
const bareHttp = createServer().listen(0);
const bareServer = new Server(bareHttp, { cors: { origin: '*' } });
bareServer.on('connection', (socket) => {
  socket.on('message:send', (payload, answer) => {
    writeSync(stored, JSON.stringify(payload));
    // The answer must stay behind this line: sent earlier, it would leave the disk out of the
    // round trip.
    fdatasyncSync(stored);
    answer(payload);
  });
});

async function arrive(username: string): Promise<Page> {
  // Without a line: it would be measured too.
  const page = await town.arrive({ baseURL: town.server.url }, '/');
  // Functions sent to the page as text may call __name, so the page gets one that hands back its
  // argument.
  await page.evaluate(`globalThis.__name = (named) => named`);
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  await page.evaluate((newcomer) => session.auth(newcomer), request);
  await page.waitForFunction(() => session.store.getState().connected);
  return page;
}

/** Boris answers each text at once, so that Anna's clock alone measures both ways. */
const answerEach = (roomId: string) => {
  session.onMessageChange((change) => {
    // His own answers can be reported as new messages too; without the check of the sender he
    // would answer himself without end.
    const isQuestion = change.kind === 'message:new' && change.message.senderId !== session.store.getState().user?.id;
    if (isQuestion) void session.sendText(roomId, change.message.text);
  });
};

/**
 * A function handed to evaluate travels as text and cannot see this module's constants, so
 * whatever takeTurns needs from here goes through this object.
 */
interface Trial {
  roomId: string;
  text: string;
  bareUrl: string;
  bareMessage: OutgoingMessage;
  batch: number;
  rounds: number;
}

/** Milliseconds for one message, round by round. The sides take turns, so that a busy moment slows both. */
const takeTurns = async ({ roomId, text, bareUrl, bareMessage, batch, rounds }: Trial) => {
  // Holds the resolve of the one exchange under way. Exchanges therefore must not overlap, which
  // timeEach ensures by awaiting each trip.
  let hear = () => {};
  session.onMessageChange((change) => {
    if (change.kind === 'message:new' && change.message.senderId !== session.store.getState().user?.id) hear();
  });
  const exchange = () =>
    new Promise<void>((resolve) => {
      // Set before sending, so that even the quickest answer finds it.
      hear = resolve;
      void session.sendText(roomId, text);
    });
  const timeEach = async (trip: () => Promise<unknown>) => {
    const started = performance.now();
    for (let index = 0; index < batch; index += 1) await trip();
    return (performance.now() - started) / batch;
  };

  const channel = session.environment.connect(bareUrl);
  await new Promise<void>((resolve) => channel.on('connect', resolve));
  const times = { own: [] as number[], bare: [] as number[] };
  for (let round = 0; round < rounds; round += 1) {
    times.bare.push(await timeEach(() => channel.emitWithAck('message:send', bareMessage)));
    // An exchange is two messages, there and back, hence the half: a batch of 20 exchanges in 120
    // ms is 6 ms for each, or 3 ms a message.
    times.own.push((await timeEach(exchange)) / 2);
  }
  channel.disconnect();
  return times;
};

/**
 * For 30 times this is index 15 after sorting, the upper of the two middle ones; an empty list
 * gives 0.
 */
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

try {
  const [anna, boris] = await Promise.all([arrive('anna'), arrive('boris')]);
  const borisId = await boris.evaluate(() => session.store.getState().user?.id ?? '');
  const roomId = await anna.evaluate(async (userId) => (await session.openDM(userId)).id, borisId);
  // The room is made in Anna's page and reaches Boris's a little later. He must have it before it
  // is opened and answered in.
  await boris.waitForFunction((id) => session.store.getState().rooms.some((room) => room.id === id), roomId);
  for (const page of [anna, boris]) await page.evaluate((id) => session.setOpenRoom(id), roomId);
  // Has to be in place before Anna starts, or her first exchange would wait for an answer that
  // does not come.
  await boris.evaluate(answerEach, roomId);

  const times = await anna.evaluate(takeTurns, {
    roomId,
    text: TEXT,
    bareUrl: `http://localhost:${(bareHttp.address() as AddressInfo).port}`,
    bareMessage: { roomId, senderId: borisId, type: 'text', text: 'e2ee:v1:'.padEnd(170, 'x') } as OutgoingMessage,
    batch: BATCH,
    rounds: WARM_UP_ROUNDS + ROUNDS,
  });
  // Of the 40 rounds the first 10 are cut off, which leaves 30 for each median.
  const [own, bare] = [median(times.own.slice(WARM_UP_ROUNDS)), median(times.bare.slice(WARM_UP_ROUNDS))];
  console.log(`  a message takes ${own.toFixed(2)} ms, a bare round trip ${bare.toFixed(2)} ms`);
  report('a message from page to page, against a bare round trip that stores it too', own / bare, { atMost: 3 });
} finally {
  // The server goes first: a message handled after the file is closed could no longer be written.
  await bareServer.close();
  closeSync(stored);
  await town.close();
  rmSync(folder, { recursive: true, force: true });
}
