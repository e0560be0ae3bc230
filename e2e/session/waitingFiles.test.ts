/*
 * Checks that what Boris sends reaches Anna in order when he leaves the chat at once, when the
 * server is disturbed during an upload, and when the network is gone. Both are sessions without a
 * browser on one test server, and names() reads the result from the chat Anna has open. The tests
 * share that chat: the first expects it to be empty at the start, the later ones note its length
 * and compare what comes after.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startTestServer, type TestServer } from '../../server/testing/testServer';
import { createChat } from '../../src/chat/chat';
import { systemClock } from '../../src/core/native/clock';
import type { Clock } from '../../src/core/platform';
import type { SendMediaRequest } from '../../src/core/session/session';
import { befriend, type Person, register } from '../testing/session/person';

// Vitest lifts this call above the imports, so the helper has to be loaded inside the factory.
vi.mock('../../protocol/crypto/derive', async (load) =>
  (await import('../testing/session/quickKeys')).quicken(await load()),
);

const PATIENCE = { timeout: 20_000 };
const MIB = 1024 * 1024;
/** The pauses between two tries take a twentieth of their time, so a second without a network is as long as twenty. */
const hasty: Clock = { ...systemClock, after: (ms, run) => systemClock.after(ms > 5000 ? ms : ms / 20, run) };

let server: TestServer;
let anna: Person;
let boris: Person;
let chatId: string;

beforeAll(async () => {
  server = await startTestServer();
  [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris', { clock: hasty })]);
  await befriend(anna, boris);
  ({ id: chatId } = await anna.session.openDM(boris.id));
  await boris.findsRoom('anna');
  await anna.opens(chatId);
});
afterAll(async () => {
  for (const person of [anna, boris]) person?.close();
  await server?.close();
});

const fileOf = (fileName: string, size: number, type: SendMediaRequest['type'] = 'file') => ({
  file: new Blob([new Uint8Array(size)]),
  fileName,
  type,
});
const names = () => anna.state.open?.messages.map(({ fileName, text }) => fileName || text) ?? [];
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('the photos of one press and the text after them arrive in their order', async () => {
  const chat = createChat(boris.session, {
    saveFile: async () => '',
    copyText: async () => true,
    showNotice: () => {},
  });
  const leave = chat.enter(chatId);
  const { transfers, composer } = chat.conversation(chatId);
  const photos = ['1.jpg', '2.jpg', '3.jpg', '4.jpg'];
  transfers.stageAttachments(photos.map((name) => new File([new Uint8Array(3 * MIB)], name)));
  transfers.sendStagedAttachments();
  composer.setText('Наш поход');
  composer.submitComposer();
  // Called with no await in between: the sending must go on although the chat has been left. The
  // four photos make 12 MiB, and the short text must not overtake them.
  leave();
  await expect.poll(names, PATIENCE).toEqual([...photos, 'Наш поход']);
});

// Functions, because the table is built before beforeAll assigns server.
test.each([
  ['goes on when the server starts again', () => server.restart()],
  ['begins anew when the server has forgotten it', async () => server.rows('DELETE FROM uploads RETURNING id')],
])('a film %s', async (_, disturb) => {
  const before = names().length;
  // Set up before the sending starts, so that chunk 0 can't slip past and the disturbance falls
  // within the upload.
  const firstChunk = boris.line.hold('PUT /api/upload/chunk/*/0');
  const sending = boris.session.sendMedia(chatId, fileOf('фильм.mp4', 9 * MIB));
  await firstChunk.given;
  await disturb();
  firstChunk.release();
  await sending;
  await expect.poll(() => names().slice(before), PATIENCE).toEqual(['фильм.mp4']);
});

test('without a network everything waits, and goes out in its order', async () => {
  const before = names().length;
  boris.line.cut();
  await boris.until('the break', ({ connected }) => !connected);
  const failures: string[] = [];
  // These promises are not awaited, as they stay open while the line is cut. A rejection lands in
  // failures, which has to be empty after the pause.
  const send = (sending: Promise<void>) => sending.catch(({ message }) => failures.push(message));
  send(boris.session.sendMedia(chatId, fileOf('озеро.jpg', 1000)));
  send(boris.session.sendMedia(chatId, fileOf('запись.ogg', 1000, 'voice')));
  send(boris.session.sendMedia(chatId, fileOf('фильм.mp4', 9 * MIB)));
  send(boris.session.sendText(chatId, 'Смотри'));
  await boris.until('all that waits', ({ unsentCount }) => unsentCount === 4);
  // With the hasty clock a pause of 5000 ms takes 250, so these two seconds stand for forty of
  // retrying. Pauses above 5000 ms keep their length.
  await pause(2000);
  expect(failures).toEqual([]);
  boris.line.mend();
  await expect.poll(() => names().slice(before), PATIENCE).toEqual(['озеро.jpg', 'запись.ogg', 'фильм.mp4', 'Смотри']);
  expect(boris.state.unsentCount).toBe(0);
});
