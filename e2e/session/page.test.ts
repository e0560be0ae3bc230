/*
 * Runs the built client in real browser pages and checks its transfers, its sign-in across pages
 * and its way through a server crash. Anna is a page, boris a person driven from Node, and both
 * share one town and one direct chat in most tests; the crash has a server process of its own.
 * Functions given to `evaluate` and `waitForFunction` run inside the page, where `session` exists
 * and nothing from here does, so values go in as arguments and come back as plain data.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Session } from '../../src/core/session/session';
import { openTown, PASSWORD, type Town } from '../testing/people';
import { buildSessionPage } from '../testing/session/page/build';
import { isWhole, makeFile } from '../testing/session/page/contents';
import { type Person, register } from '../testing/session/person';
import { type ServerProcess, startServerProcess } from '../testing/session/serverProcess';

/** What the page offers: see page/page.ts. */
declare const session: Session;

const MIB = 1024 * 1024;
const scratch = mkdtempSync(join(tmpdir(), 'qel-page-'));
/**
 * Holds each process that was started, so that `afterAll` can end those of a failed test, too.
 */
const servers: ServerProcess[] = [];
let town: Town;
let anna: Page;
let boris: Person;
let roomId: string;

beforeAll(async () => {
  const page = join(scratch, 'page');
  // Has to be finished before the town opens, which is given the directory to serve.
  await buildSessionPage(page);
  town = await openTown({ page });
  [anna, boris] = await Promise.all([arrive('anna'), register(town.server, 'boris')]);
  roomId = await openChat(anna, boris);
});

afterAll(async () => {
  boris?.close();
  await town?.close();
  // The processes have their data below `scratch`, so they have to be gone before it is removed.
  await Promise.all(servers.map((server) => server.kill()));
  rmSync(scratch, { recursive: true, force: true });
});

/** Somebody new in a browser of their own. */
async function arrive(username: string, serverUrl = ''): Promise<Page> {
  const page = await town.arrive({}, '/');
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  await page.evaluate(
    async ({ request, serverUrl }) => {
      session.environment.server.setServerUrl(serverUrl);
      await session.auth(request);
    },
    { request, serverUrl },
  );
  // Being signed in is not yet being connected. Without this wait, a test could begin before the
  // page hears of anything live.
  await page.waitForFunction(() => session.store.getState().connected);
  return page;
}

async function openChat(page: Page, friend: Person): Promise<string> {
  const id = await page.evaluate(async (userId) => {
    const room = await session.openDM(userId);
    session.setOpenRoom(room.id);
    return room.id;
  }, friend.id);
  // The friend learns of the chat through the server, and can't open it before it is in their
  // list.
  await friend.until('the chat', ({ rooms }) => rooms.some((room) => room.id === id));
  await friend.opens(id);
  return id;
}

/**
 * The file is made inside the page, from its size. A `File` could not be passed in as an argument.
 */
const send = (page: Page, room: string, size: number, fileName: string) =>
  page.evaluate(
    ({ room, size, fileName }) =>
      session.sendMedia(room, { file: (window as unknown as PageTools).makeFile(size), fileName, type: 'file' }),
    { room, size, fileName },
  );

/**
 * What the page has on its `window`. The types are taken from the functions used here in Node, so
 * both ends make and check contents by the same rule.
 */
interface PageTools {
  makeFile: typeof makeFile;
  isWhole: typeof isWhole;
}

/** Waits for the file in the open room, and tells whether each of its bytes is right. */
async function receives(page: Page, fileName: string, size: number): Promise<boolean> {
  const wanted = { fileName, size };
  // The parameter is no needless repetition: in the page, the outer `fileName` doesn't exist.
  const find = ({ fileName }: typeof wanted) =>
    session.store.getState().open?.messages.some((message) => message.fileName === fileName);
  await page.waitForFunction(find, wanted);
  return page.evaluate(async ({ fileName, size }) => {
    const message = session.store.getState().open?.messages.find((one) => one.fileName === fileName);
    if (!message) return false;
    // The lease is kept until the bytes are compared, and given back afterwards; the blob may not
    // be used beyond that.
    const lease = await session.openFile(message);
    const isRight = await (window as unknown as PageTools).isWhole(lease.blob, size);
    lease.release();
    return isRight;
  }, wanted);
}

async function personReceives(person: Person, fileName: string, size: number): Promise<boolean> {
  // `until` hands back what its function has found, so waiting and looking up are one step here.
  const message = await person.until(fileName, ({ open }) => open?.messages.find((one) => one.fileName === fileName));
  const lease = await person.session.openFile(message);
  const isRight = await isWhole(lease.blob, size);
  lease.release();
  return isRight;
}

test.each([
  [1, 'QELE'],
  [100 * 1024, 'QELE'],
  [2 * MIB - 1, 'QELE'],
  [2 * MIB, 'QEL2'],
  [2 * MIB + 1, 'QEL2'],
  [9 * MIB, 'QEL2'],
])('a file of %i bytes arrives whole both ways, and lies there as %s', async (size, container) => {
  // Uploads of earlier sizes are still on the server, so the new ones are told apart by name.
  const before = new Set(town.server.uploads().map(({ name }) => name));
  await send(anna, roomId, size, `Чертёж ${size}.dwg`);
  expect(await personReceives(boris, `Чертёж ${size}.dwg`, size)).toBe(true);
  await boris.session.sendMedia(roomId, { file: makeFile(size), fileName: `Ответ ${size}.dwg`, type: 'file' });
  expect(await receives(anna, `Ответ ${size}.dwg`, size)).toBe(true);

  const stored = town.server.uploads().filter(({ name }) => !before.has(name));
  // One file from each side. The format changes exactly at 2 MiB: 2,097,151 bytes still lie there
  // as QELE, 2,097,152 as QEL2.
  expect(stored.map(({ bytes }) => bytes.toString('latin1', 0, 4))).toEqual([container, container]);
  // Nothing shorter: four letters may stand in megabytes of ciphertext by chance.
  for (const secret of ['Чертёж', 'Ответ', `${size}.dwg`, 'x-blueprint'])
    expect(town.server.findTraces(secret)).toEqual([]);
});

test('an empty file is refused with a sentence', async () => {
  await expect(send(anna, roomId, 0, 'Пусто.txt')).rejects.toThrow('Нельзя отправить пустой файл (0 байт)');
});

test('a cancelled upload leaves no message, and nothing unfinished on the server', async () => {
  const before = town.server.uploads().length;
  const outcome = await anna.evaluate(async (room) => {
    const cancelling = new AbortController();
    // Large enough that the upload is still going on when it is cancelled.
    const file = (window as unknown as PageTools).makeFile(40 * 1024 * 1024);
    // Cancels from inside the page, at the first sign of the uploading phase. A call from Node
    // might come too late.
    const stop = session.uploads.subscribe(([upload]) => upload?.progress.phase === 'uploading' && cancelling.abort());
    return session
      .sendMedia(room, { file, fileName: 'Ошибка.zip', type: 'file' }, { signal: cancelling.signal })
      .catch((error: Error) => error.message)
      .finally(stop);
  }, roomId);
  expect(outcome).toBe('Загрузка отменена');
  // The server clears up after the client has given up, so both its table and its files are
  // polled.
  await expect.poll(() => town.server.rows('SELECT * FROM uploads WHERE NOT isComplete')).toEqual([]);
  await expect.poll(() => town.server.uploads().length).toBe(before);
  expect(boris.state.open?.messages.every(({ fileName }) => fileName !== 'Ошибка.zip')).toBe(true);
});

test('a new password in one page keeps the other pages of the browser signed in', async () => {
  // A page of the same browser context shares its storage, and so is signed in without a password.
  const other = await anna.context().newPage();
  await other.goto('/');
  await other.waitForFunction(() => session.store.getState().connected);
  const notes = await anna.evaluate(async (password) => {
    const room = await session.openSavedMessages();
    await session.sendText(room.id, 'Ключ под ковриком');
    await session.changePassword(password, 'новая гавань 43');
    return room.id;
  }, PASSWORD);

  // Written after the change of password: this page still has a session and can use the room's
  // key.
  await other.evaluate((room) => session.sendText(room, 'И ещё один'), notes);
  // After reloading, a page has just what the browser has stored. Both must come back signed in
  // and read both notes, in their order.
  for (const page of [anna, other]) {
    await page.reload();
    await page.evaluate((room) => session.setOpenRoom(room), notes);
    await page.waitForFunction(
      () =>
        session.store
          .getState()
          .open?.messages.map(({ text }) => text)
          .join() === 'Ключ под ковриком,И ещё один',
    );
  }
  await other.close();
});

test('a server that is killed in the middle of an upload and a conversation loses neither', async () => {
  const start = async (port?: number) => {
    // The data directory is the same at each start, so the second process takes up what the first
    // one has left.
    const server = await startServerProcess(join(scratch, 'data'), port);
    servers.push(server);
    return server;
  };
  const first = await start();
  const [vera, gleb] = await Promise.all([arrive('vera', first.url), register(first, 'gleb')]);
  const room = await openChat(vera, gleb);
  await gleb.session.sendText(room, 'до');

  const phases: string[] = [];
  let restarted: Promise<unknown> | undefined;
  await vera.exposeFunction('report', (phase: string) => {
    phases.push(phase);
    // The phase is reported again and again while the upload runs, but the server is killed just
    // once, at the first report.
    if (phase !== 'uploading' || restarted) return;
    // The same port is needed, because vera's page and gleb keep the address they began with.
    restarted = first.kill().then(() => start(first.port));
  });
  const size = 40 * MIB;
  // Not awaited yet: the kill, the restart and gleb's text all happen while it runs.
  const uploading = vera.evaluate(
    ({ room, size }) => {
      const { makeFile, report } = window as unknown as PageTools & { report(phase: string): void };
      session.uploads.subscribe(([upload]) => upload && report(upload.progress.phase));
      return session.sendMedia(room, { file: makeFile(size), fileName: 'Фильм.mkv', type: 'file' });
    },
    { room, size },
  );
  // The break comes first. Otherwise `isReady` could still be true of the connection to the
  // process that is about to die.
  await gleb.until('the break', ({ connected }) => !connected);
  await gleb.isReady();
  await gleb.session.sendText(room, 'после');
  await uploading;
  // Shows that the upload really went through the outage and wasn't over before it.
  expect(phases).toContain('waiting');
  expect(await personReceives(gleb, 'Фильм.mkv', size)).toBe(true);
  // The film may come before the text.
  await vera.waitForFunction(
    () =>
      session.store
        .getState()
        .open?.messages.map(({ text }) => text)
        .sort()
        .join() === ',до,после',
  );
  gleb.close();
});
