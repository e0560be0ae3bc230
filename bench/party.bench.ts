import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright';
import { Server } from 'socket.io';
import { build } from 'vite';
import { makeFilm } from '../e2e/testing/film';
import { openTown, PASSWORD } from '../e2e/testing/people';
import type { PlaybackAction } from '../protocol/media/partyEvents';
import { buildConstants } from '../scripts/buildConstants.mjs';
import { report } from './page';
import type { Member } from './partyPage/page';

declare const member: Member;

const PAUSES = 21;
const STRETCH_MS = 100_000;
/** What a player may take to follow an action. */
const FOLLOW_MS = 2000;

const folder = mkdtempSync(join(tmpdir(), 'qel-party-'));
await build({
  root: fileURLToPath(new URL('./partyPage', import.meta.url)),
  configFile: false,
  logLevel: 'error',
  define: buildConstants(),
  build: { outDir: folder, emptyOutDir: true, target: 'es2022' },
});
const town = await openTown({ page: folder });

const bareHttp = createServer().listen(0);
const bareServer = new Server(bareHttp, { cors: { origin: '*' } });
bareServer.on('connection', (socket) => socket.on('wp:playback:action', (payload, answer) => answer(payload)));

async function arrive(username: string): Promise<{ page: Page; id: string }> {
  // Without a line: it would be measured too.
  const page = await town.arrive({ baseURL: town.server.url }, '/');
  await page.evaluate(`globalThis.__name = (named) => named`);
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  await page.evaluate((newcomer) => member.session.auth(newcomer), request);
  await page.waitForFunction(() => member.session.store.getState().connected);
  return { page, id: await page.evaluate(() => member.session.store.getState().user?.id ?? '') };
}

const befriend = (targetUserId: string) =>
  member.session.environment.server.apiFetch('/api/friends/request', { targetUserId }, 'POST');
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

try {
  const [{ page: anna, id: annaId }, { page: boris, id: borisId }] = await Promise.all([
    arrive('anna'),
    arrive('boris'),
  ]);
  const inBoth = <Value>(read: () => Value) => Promise.all([anna, boris].map((page) => page.evaluate(read)));
  const act = (action: PlaybackAction) => anna.evaluate((one) => member.watchParty.sendPlaybackAction(one), action);
  const play = async () => {
    await act({ action: 'play', currentTime: await anna.evaluate(() => member.video.currentTime) });
    for (const page of [anna, boris])
      await page.waitForFunction(() => !member.video.paused && member.video.readyState > 2);
    await sleep(250);
  };

  await anna.evaluate(befriend, borisId);
  await boris.evaluate(befriend, annaId);
  const partyId = await anna.evaluate(async (guestId) => {
    await member.watchParty.createParty();
    await member.watchParty.inviteFriendToParty(guestId);
    return member.watchParty.store.getState().party?.id ?? '';
  }, borisId);
  await boris.evaluate((id) => member.watchParty.joinParty(id), partyId);
  await anna.evaluate(
    (bytes) =>
      member.watchParty.uploadFilesToParty([new File([Uint8Array.from(bytes)], 'film.webm', { type: 'video/webm' })]),
    [...(await makeFilm(anna, 900))],
  );
  await boris.waitForFunction(() => member.video.readyState > 0);

  const pauses: number[] = [];
  for (let round = 0; round < PAUSES; round += 1) {
    await play();
    await boris.evaluate(() => member.expectPause());
    const pressedAt = await anna.evaluate(() => member.toggle());
    pauses.push((await boris.evaluate(() => member.pausedAt)) - pressedAt);
  }
  const url = `http://localhost:${(bareHttp.address() as AddressInfo).port}`;
  const bare = median(await boris.evaluate((to) => member.measureBare(to.url, to.rounds), { url, rounds: PAUSES }));
  console.log(`  a pause arrives in ${median(pauses).toFixed(1)} ms, a bare one in ${bare.toFixed(1)} ms`);
  report("from one member's pause to the other's, against a bare round trip and pause", median(pauses) / bare, {
    atMost: 2,
  });

  let jumps = 0;
  for (const step of [
    play,
    () => act({ action: 'seek', currentTime: 300 }),
    () => act({ action: 'rate', playbackRate: 1.5 }),
  ]) {
    await step();
    await sleep(FOLLOW_MS);
    await inBoth(() => void Object.assign(member, { jumps: 0 }));
    await sleep(STRETCH_MS - FOLLOW_MS);
    for (const count of await inBoth(() => member.jumps)) jumps += count;
  }
  const moment = Date.now();
  const [own = 0, other = 0] = await Promise.all(
    [anna, boris].map((page) => page.evaluate((at) => member.positionAt(at), moment)),
  );
  console.log(`  the players stand at ${own.toFixed(2)} s and ${other.toFixed(2)} s`);
  report('seconds between two members after five minutes', Math.abs(own - other), { atMost: 0.25 });
  report('jumps while nobody acted', jumps, { atMost: 0 });
} finally {
  await bareServer.close();
  await town.close();
  rmSync(folder, { recursive: true, force: true });
}
