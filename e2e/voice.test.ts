/*
 * Tests recording, sending and playing of round video notes and voice notes between two browsers.
 * A small page is built with Vite into a temporary folder and served by the town; it exposes its
 * session as a global, through which the tests register, make friends and open the chat without
 * the full interface. Anna records and Boris plays. Both pages live through all the tests, and the
 * chat is opened again before each.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import type { Page } from 'playwright';
import { build } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { buildConstants } from '../scripts/buildConstants.mjs';
import type { Session } from '../src/core/session/session';
import { openTown, PASSWORD, type Town } from './testing/people';

/**
 * Exists only inside the browser page. Only callbacks given to evaluate or waitForFunction may use
 * it; in the test process the name is undefined.
 */
declare const session: Session;

/**
 * Serves both as the output of the build and as the page that the town hands out, so the build
 * must finish before the town opens.
 */
const page = mkdtempSync(join(tmpdir(), 'qel-voice-'));
let town: Town;
let anna: Page;
let boris: Page;

beforeAll(async () => {
  await build({
    root: fileURLToPath(new URL('./testing/voicePage', import.meta.url)),
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    define: buildConstants(),
    build: { outDir: page, emptyOutDir: true, target: 'es2022' },
  });
  town = await openTown({ page });
  [anna, boris] = await Promise.all([arrive('anna'), arrive('boris')]);
  await anna.evaluate(() => session.friendRequest({ targetUsername: 'boris' }));
  // The request reaches Boris over the network; answering earlier would find no friendshipId.
  await boris.waitForFunction(() => session.store.getState().incoming.length > 0);
  await boris.evaluate(() => session.friendRespond(session.store.getState().incoming[0]?.friendshipId ?? '', 'accept'));
});
beforeEach(() => Promise.all([anna, boris].map(openChat)));

afterAll(async () => {
  await town?.close();
  rmSync(page, { recursive: true, force: true });
});

async function arrive(username: string): Promise<Page> {
  const person = await town.arrive({ viewport: { width: 390, height: 844 } }, '/');
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  // The callback runs in the browser and can't see variables of this function, so the request is
  // passed as an argument.
  await person.evaluate((newcomer) => session.auth(newcomer), request);
  await person.waitForFunction(() => session.store.getState().connected);
  return person;
}

async function openChat(person: Page): Promise<void> {
  // The friendship arrives asynchronously, and friends[0] is read right after this.
  await person.waitForFunction(() => session.store.getState().friends.length > 0);
  await person.evaluate(async () => {
    const room = await session.openDM(session.store.getState().friends[0]?.user.id ?? '');
    session.setOpenRoom(room.id);
  });
}

const button = (person: Page, name: string) => person.getByRole('button', { name, exact: true });

test('a round note plays on the other side, although the camera changed in its middle', async () => {
  const recorder = anna.getByRole('dialog');
  await button(anna, 'Кружочек').click();
  await button(anna, 'Начать запись').click();
  // The lookahead rejects 0:00, so the camera is switched only after at least one second has been
  // recorded.
  await recorder.getByText(/0:(?!00)\d\d/).waitFor();
  await button(anna, 'Переключить на основную камеру').click();
  // A busy machine films its first picture late.
  await recorder.getByText(/0:(?!0[0-2])\d\d/).waitFor();
  await button(anna, 'Отправить').click();

  await boris.getByTitle('Не просмотрено').waitFor();
  await button(boris, 'Воспроизвести видеокружочек').click();
  await button(boris, 'Пауза видеокружочка').waitFor();
  await button(boris, 'Воспроизвести видеокружочек').waitFor(); // its end
  // The recorder had reached at least 0:03 before sending. A note that ended at the camera switch,
  // after about one second, would be too short.
  expect(await boris.locator('video').evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(2);
});

test('a voice note is recorded, listened to, sent, played on the other side and marked there', async () => {
  const recorder = anna.getByRole('dialog');
  await button(anna, 'Голос').click();
  await button(anna, 'Начать запись').click();
  // Passes from 0:02 on, and the same pattern then checks the length shown after the stop.
  await recorder.getByText(/0:(?!0[01])\d\d/).waitFor();
  await button(anna, 'Стоп').click();
  await recorder.getByText(/^Длительность: 0:(?!0[01])\d\d/).waitFor();
  await button(anna, 'Отправить').click();
  await anna.getByText('Не прослушано').waitFor();

  await boris.getByTitle('Не прослушано').waitFor();
  await button(boris, 'Воспроизвести').click();
  // Without exact the text would also match inside "Не прослушано", which is there already, and
  // the wait would prove nothing.
  await anna.getByText('Прослушано', { exact: true }).waitFor();

  // Out of the chat: the note goes on in the bar, to its end.
  const bar = boris.locator('[data-qel-voice-mini-player]');
  await boris.evaluate(() => session.setOpenRoom(null));
  await bar.getByText('anna').waitFor();
  // The bar offers to play again only when the note has stopped, here at its end.
  await bar.getByRole('button', { name: 'Воспроизвести' }).waitFor();
  await boris.evaluate(() => session.logout());
  await bar.waitFor({ state: 'detached' });
});
