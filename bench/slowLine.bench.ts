/*
 * Checks that a photo on a very slow line is sent about once, and not over and over. The module
 * starts itself again inside a separate network, where a newcomer registers in a browser page at
 * full speed. The line to the server is slowed down after that, and the bytes that went through it
 * are compared with the photo's size.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openTown, PASSWORD } from '../e2e/testing/people';
import { buildSessionPage } from '../e2e/testing/session/page/build';
import type { makeFile as makeFileInPage } from '../e2e/testing/session/page/contents';
import type { Session } from '../src/core/session/session';
import { report } from './page';
import { measureInOwnNetwork, openOwnNetwork, slowDown } from './slowLine';

/** What the page offers: see e2e/testing/session/page/page.ts. */
declare const session: Session;
declare const makeFile: typeof makeFileInPage;

/** Takes 80 s. Whoever begins anew each time that the line looks dead never gets it through. */
const PHOTO_BYTES = 600_000;
const PATIENCE_MS = 4 * 60_000;

/**
 * Runs in the page: just its source text goes there, so it can use its argument and the page's
 * globals but nothing from this module.
 */
const sendPhoto = async (size: number) => {
  const { id } = await session.openSavedMessages();
  await session.sendMedia(id, { file: makeFile(size), fileName: 'photo.jpg', type: 'file' });
};

await measureInOwnNetwork(import.meta.url, async () => {
  openOwnNetwork();
  const folder = mkdtempSync(join(tmpdir(), 'qel-slow-line-'));
  await buildSessionPage(folder);
  const town = await openTown({ page: folder });
  try {
    const page = await town.arrive({ baseURL: `http://127.0.0.1:${town.server.port}` }, '/');
    await page.evaluate(`globalThis.__name = (named) => named`);
    const request = { mode: 'register', username: 'anna', password: PASSWORD, displayName: 'Анна' } as const;
    await page.evaluate((newcomer) => session.auth(newcomer), request);
    // Registering and connecting have to be over before the line slows, so that the photo has it
    // nearly to itself.
    await page.waitForFunction(() => session.store.getState().connected);

    const sentBytes = slowDown(town.server.port);
    const sending = page.evaluate(sendPhoto, PHOTO_BYTES).then(() => true);
    // The page may end before it.
    sending.catch(() => undefined);
    // Resolves to false where the sending resolves to true, which tells the race's two ends apart.
    // Without `unref` the timer would keep the process alive for four minutes.
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS, false).unref());
    if (!(await Promise.race([sending, patience]))) console.log('  the photo has not arrived yet');
    // Allows 720,000 bytes for the 600,000 of the photo, and packet headers count too.
    report('bytes sent for a photo on a slow line, against its size', sentBytes() / PHOTO_BYTES, { atMost: 1.2 });
  } finally {
    await town.close();
    rmSync(folder, { recursive: true, force: true });
  }
});
