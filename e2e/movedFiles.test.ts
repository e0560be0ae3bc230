/*
 * Checks in real browser pages, against a fake cloud disk, that the disk's sign-in reports back
 * and that a file moved to the disk can be fetched again. `beforeAll` goes in a fixed order: the
 * disk starts first because its settings go into the town, and the pages must be there before
 * anybody registers. Both tests share the developer's session, which drives the disk's settings
 * over the API, while Anna and Boris see the effects in their pages.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DISK_CLIENT, DISK_TOKEN, type FakeCloudDisk, startFakeCloudDisk } from '../server/testing/fakeCloudDisk';
import { type Device, signIn, verifiers } from '../server/testing/testPerson';
import * as phone from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, type PageOnLine, register, type Town } from './testing/people';
import { messages, send, writeTo } from './testing/wide';

const API = '/api/dev/yadisk';
const PATIENT = { timeout: 30_000 };

let disk: FakeCloudDisk;
let town: Town;
let developer: Device;
/** On a desktop. */
let anna: PageOnLine;
/** On a phone. */
let boris: Page;

beforeAll(async () => {
  disk = await startFakeCloudDisk();
  const accounts = [{ username: 'keeper', isDev: true, authHash: verifiers('пароль').authHash }];
  town = await openTown({ ...disk.settings, accounts });
  [anna, boris] = await Promise.all([town.desktop(), town.phone()]);
  // The window and the one that opens it must have the same address.
  developer = await signIn(anna.line, 'keeper');
  await Promise.all([register(anna, 'anna', { displayName: 'Анна' }), register(boris, 'boris')]);
});
afterAll(async () => {
  // If `beforeAll` fails half way, some of these are still undefined. Without the `?.` a TypeError
  // here would add to the real failure and keep the rest from being closed.
  developer?.leave();
  await town?.close();
  await disk?.close();
});

test("the sign-in's last page tells the window that opened it", async () => {
  await developer.post(`${API}/config`, DISK_CLIENT);
  const { authUrl } = await developer.post(`${API}/oauth/start`);
  const [popup, result] = await Promise.all([
    anna.waitForEvent('popup'),
    anna.evaluate((url) => {
      // Opening first loses no message: the listener is added in the same turn of the event loop,
      // and messages are delivered only in a later one.
      window.open(url);
      return new Promise((resolve) => window.addEventListener('message', ({ data }) => resolve(data)));
    }, authUrl),
  ]);
  expect(result).toEqual({ type: 'qel-yadisk-oauth', ok: true });
  await sees(popup, 'Вернитесь в QEL и нажмите «Проверить».');
  await popup.close();
});

test("a moved file says that it can't be had while the disk is disconnected, and then arrives whole", async () => {
  const connect = () => developer.post(`${API}/config`, { oauthToken: DISK_TOKEN, enabled: true });
  await connect();
  await writeTo(anna, 'boris');
  await send(anna, 'Привет');
  await phone.openChat(boris, 'Анна');
  // That is 9 * 1,048,576 = 9,437,184 bytes. As they are random, a missing, repeated or swapped
  // piece can't go unnoticed in the comparison at the end.
  const buffer = randomBytes(9 * 2 ** 20);
  await phone.attach(boris, /^Файл или документ/, { name: 'карта.pdf', mimeType: 'application/pdf', buffer });
  await button(boris, /^Отправить/).tap();
  // The move to the disk goes on after the message is sent. Disconnecting before the count is 1
  // could find the file still outside the disk, and then its refusal would prove nothing.
  await expect.poll(async () => (await developer.get(`${API}/status`)).stats.cloudCount, PATIENT).toBe(1);

  await developer.post(`${API}/disconnect`);
  const card = button(messages(anna), /карта\.pdf/);
  await card.click();
  await seesToast(anna, 'Файл сейчас недоступен');

  await connect();
  // The wait for the download begins before the click, or a quick download could start unheard.
  const [saved] = await Promise.all([anna.waitForEvent('download'), card.click()]);
  expect(readFileSync(await saved.path()).equals(buffer)).toBe(true);
  expect(town.server.uploads()).toEqual([]);
});
