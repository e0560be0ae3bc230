/*
 * Sends requests and chat messages over lines with delays, holds and failures, and checks what
 * arrives, when and in which order. One town serves all the tests: a page where nobody is signed
 * in, and two people who share a direct chat. The tests need their order, because line settings
 * and messages outlast the test that made them. The last one expects the three texts sent by the
 * one before it, followed by its own.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import built from '../../../public/version.json';
import { openTown, type PageOnLine, type Town } from '../people';
import { befriend, type Person, register } from '../session/person';
import type { Failure } from './answers';

let town: Town;
/** Nobody has signed in there. */
let page: PageOnLine;
let anna: Person;
let boris: Person;
let roomId: string;

// The order matters: both people must exist before they become friends, and the chat's id must be
// known before either of them opens it.
beforeAll(async () => {
  town = await openTown();
  const arrive = (username: string) => register(town.server, username);
  [page, anna, boris] = await Promise.all([town.phone(), arrive('anna'), arrive('boris')]);
  await befriend(anna, boris);
  ({ id: roomId } = await anna.session.openDM(boris.id));
  await boris.findsRoom('anna');
  await Promise.all([anna.opens(roomId), boris.opens(roomId)]);
});
afterAll(async () => {
  anna?.close();
  boris?.close();
  await town?.close();
});

/**
 * The clock runs inside the browser, so the time for steering it from here doesn't count. Reading
 * the whole body matters, as fetch already resolves when the head arrives.
 */
const timeRequest = (from: Page, path: string) =>
  from.evaluate(async (target) => {
    const started = performance.now();
    await (await fetch(target)).arrayBuffer();
    return performance.now() - started;
  }, path);

test('an answer takes the way there and back, and a file as long as the bandwidth wants', async () => {
  town.server.putUpdateFile(built.setupUrl.slice(1), new Uint8Array(500_000));
  // At 8 Mbit/s the line carries 8 * 125 = 1000 bytes per millisecond, so the 500,000 bytes need
  // 500 ms on top of the 2 * 150 ms of travel.
  Object.assign(page.line, { delayMs: 150, bandwidth: 8 });
  // Timers may fire a little early.
  expect(await timeRequest(page, '/api/health')).toBeGreaterThan(290);
  expect(await timeRequest(page, built.setupUrl)).toBeGreaterThan(290 + 500);
  // The following tests use the same line and would inherit the slow settings.
  Object.assign(page.line, { delayMs: 60, bandwidth: Number.POSITIVE_INFINITY });
});

test('a held answer waits for its release, and the next one passes it', async () => {
  const late = page.line.hold('GET /api/version?first=*');
  const arrivals: string[] = [];
  const request = (path: string) => timeRequest(page, path).then(() => arrivals.push(path));
  const first = request('/api/version?first=1');
  await late.given;
  await request('/api/health');
  late.release();
  await first;
  expect(arrivals).toEqual(['/api/health', '/api/version?first=1']);
});

test('an answer that is released after its asker has gone troubles nobody', async () => {
  const late = page.line.hold('GET /api/version');
  const asker = new AbortController();
  // Asked from Node instead of the page, so that the test itself can abort it.
  const asking = fetch(`${page.line.url}/api/version`, { signal: asker.signal });
  await late.given;
  asker.abort();
  await expect(asking).rejects.toThrow('aborted');
  // A whole round trip in between gives the line time to notice that the asker has gone. The one
  // after the release shows that it still answers.
  await timeRequest(page, '/api/health');
  late.release();
  await timeRequest(page, '/api/health');
});

// The number says how many rooms the server gains although the client sees a failure. The line
// gives the first two answers itself, without asking the server. With 'no answer' the request does
// get there, and only its answer is lost.
test.each<[Failure, string, number]>([
  [{ status: 503, error: 'Сервер занят' }, 'Сервер занят', 0],
  ['web page', 'Нет связи с сервером', 0],
  ['no answer', 'Нет связи с сервером', 1],
])('a request fails once: %j', async (failure, text, created) => {
  const countRooms = () => town.server.rows(`SELECT id FROM rooms WHERE name = 'Поход'`).length;
  // Each case ends by creating a room of this name, so only the difference counts.
  const before = countRooms();
  anna.line.fail('POST /api/rooms/create', failure);
  await expect(anna.session.createRoom('Поход', 'text', [])).rejects.toThrow(text);
  expect(countRooms()).toBe(before + created);
  await anna.session.createRoom('Поход', 'text', []);
});

test('a browser does not repeat by itself what got no answer', async () => {
  // Leaves a used connection behind, the kind on which browsers repeat a request by themselves. A
  // repeated one would succeed, as the rule fails only once.
  await timeRequest(page, '/api/health');
  page.line.fail('GET /api/health', 'no answer');
  await expect(timeRequest(page, '/api/health')).rejects.toThrow('Failed to fetch');
});

test('an acknowledgement is late alone, an event with all that follow', async () => {
  const acknowledgement = anna.line.hold('message:send');
  // This and the next step finish before the release, so neither may depend on the
  // acknowledgement.
  await anna.session.sendText(roomId, 'раз');
  await anna.sees('раз');
  await acknowledgement.given;
  acknowledgement.release();

  await boris.sees('раз');
  const event = boris.line.hold('message:new');
  await anna.session.sendText(roomId, 'два');
  await event.given;
  await anna.session.sendText(roomId, 'три');
  await anna.sees('раз', 'два', 'три');
  expect(boris.texts()).toEqual(['раз']);
  event.release();
  await boris.sees('раз', 'два', 'три');
});

test('a lost acknowledgement breaks the channel, as does a cut line', async () => {
  // The server has handled the message by then: the line breaks the connection when the
  // acknowledgement comes back.
  anna.line.fail('message:send', 'no answer');
  const sending = anna.session.sendText(roomId, 'четыре');
  await anna.until('the break', ({ connected }) => !connected);
  await sending;
  await anna.isReady();

  anna.line.cut();
  await anna.until('the break', ({ connected }) => !connected);
  await expect(anna.session.createRoom('Поход', 'text', [])).rejects.toThrow('Нет связи с сервером');
  // Until then the line destroys each new connection at once, so nobody could become ready again.
  anna.line.mend();
  await anna.isReady();
  await Promise.all([anna, boris].map((person) => person.sees('раз', 'два', 'три', 'четыре')));
});
