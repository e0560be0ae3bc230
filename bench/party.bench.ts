/*
 * Measures how closely three members of a watch party stay together: two nearby and one on a slow
 * line. It builds a small page that exposes a `member` object, opens it once for each person,
 * makes them friends, and has anna host a party with a generated film. First come pauses between
 * two members, in turns with a bare socket round trip. Then a late join, a seek, a pause and a
 * change of speed are each followed by a fixed timetable, at whose marks positions and jumps are
 * read.
 */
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
/**
 * Long enough for all steps. The seek goes to 150 s, and some 40 s of playing bring it to 190;
 * pause and play add another 40, and the last step runs 40 s at speed 1.5, which is 60 more. That
 * ends near 290 of 400.
 */
const FILM = { seconds: 400, bitRate: 0.8 };
/** The third member's line: slow, and to another country. */
const FAR = { delayMs: 100, bandwidth: 1.5 };
/** What a player nearby may take to follow an action. */
const FOLLOW_MS = 2000;
/** By then, all members should be together. */
const GATHER_MS = 15_000;
const STRETCH_MS = 40_000;

const folder = mkdtempSync(join(tmpdir(), 'qel-party-'));
await build({
  root: fileURLToPath(new URL('./partyPage', import.meta.url)),
  configFile: false,
  logLevel: 'error',
  define: buildConstants(),
  build: { outDir: folder, emptyOutDir: true, target: 'es2022' },
});
const town = await openTown({ page: folder });

/**
 * Does nothing but send each action back as its own acknowledgement, so its round trip is the
 * least that a message over a socket costs here.
 */
const bareHttp = createServer().listen(0);
const bareServer = new Server(bareHttp, { cors: { origin: '*' } });
bareServer.on('connection', (socket) => socket.on('wp:playback:action', (payload, answer) => answer(payload)));

async function arrive(username: string, context: { baseURL?: string }) {
  const page = await town.arrive(context, '/');
  // Functions given to evaluate travel as source text and may call a helper `__name` that the page
  // lacks. Returning the first argument is enough for them. This one goes as a string, so it
  // cannot need the helper itself.
  await page.evaluate(`globalThis.__name = (named) => named`);
  const request = { mode: 'register', username, password: PASSWORD, displayName: username } as const;
  await page.evaluate((newcomer) => member.session.auth(newcomer), request);
  await page.waitForFunction(() => member.session.store.getState().connected);
  return { page, id: await page.evaluate(() => member.session.store.getState().user?.id ?? '') };
}

/**
 * Runs inside a page: apart from its argument it may use only what the page has globally, such as
 * `member`.
 */
const befriend = (targetUserId: string) =>
  member.session.environment.server.apiFetch('/api/friends/request', { targetUserId }, 'POST');
/**
 * The 21 pauses have a true middle, index 10 after sorting. An empty list gives 0.
 */
const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

try {
  // Without a line: it would be measured too.
  const near = { baseURL: town.server.url };
  const [{ page: anna, id: annaId }, { page: boris, id: borisId }, { page: vera, id: veraId }] = await Promise.all([
    arrive('anna', near),
    arrive('boris', near),
    arrive('vera', {}),
  ]);
  // Only after vera has registered, so that signing in is not slowed down.
  Object.assign(vera.line, FAR);
  const act = (action: PlaybackAction) => anna.evaluate((one) => member.watchParty.sendPlaybackAction(one), action);
  // Resumes from where anna stands, and waits for the two nearby players only: the far one may
  // need much longer to have data.
  const play = async () => {
    await act({ action: 'play', currentTime: await anna.evaluate(() => member.video.currentTime) });
    for (const page of [anna, boris])
      await page.waitForFunction(() => !member.video.paused && member.video.readyState > 2);
    await sleep(250);
  };

  const partyId = await anna.evaluate(async () => {
    await member.watchParty.createParty();
    return member.watchParty.store.getState().party?.id ?? '';
  });
  for (const { page, id } of [
    { page: boris, id: borisId },
    { page: vera, id: veraId },
  ]) {
    await anna.evaluate(befriend, id);
    await page.evaluate(befriend, annaId);
    await anna.evaluate((guestId) => member.watchParty.inviteFriendToParty(guestId), id);
  }
  const join = (page: Page) => page.evaluate((id) => member.watchParty.joinParty(id), partyId);
  await join(boris);
  const film = await makeFilm(anna, FILM.seconds, FILM.bitRate);
  // Evaluate takes only arguments that can be serialized, so the film reaches the page as the
  // answer to a request and becomes a File there.
  await anna.route('**/film.webm', (route) => route.fulfill({ body: film, contentType: 'video/webm' }));
  await anna.evaluate(async () => {
    const file = new File([await (await fetch('/film.webm')).blob()], 'film.webm');
    await member.watchParty.uploadFilesToParty([file]);
  });
  await boris.waitForFunction(() => member.video.readyState > 0);

  const url = `http://localhost:${(bareHttp.address() as AddressInfo).port}`;
  const pauses: number[] = [];
  const barePauses: number[] = [];
  for (let round = 0; round < PAUSES; round += 1) {
    await play();
    // Has to come before the toggle: a pause that arrived before anybody listened would be missed,
    // and the wait would not end.
    await boris.evaluate(() => member.expectPause());
    const pressedAt = await anna.evaluate(() => member.toggle());
    pauses.push((await boris.evaluate(() => member.pausedAt)) - pressedAt);
    // In turns: how quickly a machine wakes up changes from minute to minute.
    barePauses.push(await boris.evaluate((to) => member.measureBare(to), url));
  }
  const bare = median(barePauses);
  console.log(`  a pause arrives in ${median(pauses).toFixed(1)} ms, a bare one in ${bare.toFixed(1)} ms`);
  report("from one member's pause to the other's, against a bare round trip and pause", median(pauses) / bare, {
    atMost: 2,
  });

  const members = [anna, boris, vera];
  const inAll = <Value>(read: () => Value) => Promise.all(members.map((page) => page.evaluate(read)));
  // With `void` the page returns nothing; otherwise evaluate would try to send the whole member
  // back.
  const forgetJumps = () => inAll(() => void Object.assign(member, { jumps: 0, largestJump: 0 }));
  const measureDistance = async () => {
    // The answers come from three pages at slightly different times. Each position is therefore
    // reckoned for one common moment: at normal speed, reading two pages 100 ms apart would
    // otherwise look like a distance of 0.1 s.
    const moment = Date.now();
    const positions = await Promise.all(members.map((page) => page.evaluate((at) => member.positionAt(at), moment)));
    console.log(`  the players stand at ${positions.map((position) => position.toFixed(2)).join(', ')} s`);
    return Math.max(...positions) - Math.min(...positions);
  };

  let jumps = 0;
  let largestJump = 0;
  let largestDistance = 0;
  await play();
  const steps: [string, () => Promise<unknown>][] = [
    ['a late join', () => join(vera)],
    ['a seek', () => act({ action: 'seek', currentTime: 150 })],
    [
      'pause and play',
      async () => {
        await anna.evaluate(() => member.toggle());
        await sleep(FOLLOW_MS);
        await play();
      },
    ],
    ['another speed', () => act({ action: 'rate', playbackRate: 1.5 })],
  ];
  // Each step is followed by marks at 2, 15 and 40 s. Jumps in the first 2 s belong to the action
  // itself and are forgotten.
  for (const [name, step] of steps) {
    await step();
    await sleep(FOLLOW_MS);
    await forgetJumps();
    await sleep(GATHER_MS - FOLLOW_MS);
    report(`seconds between three members, ${GATHER_MS / 1000} s after ${name}`, await measureDistance(), {
      atMost: 0.25,
    });
    // Between 2 and 15 s only anna and boris must play without a jump; the third may still be
    // catching up. After that, the count below takes in all three.
    for (const count of (await inAll(() => member.jumps)).slice(0, 2)) jumps += count;
    // Clears the largest jump as well, so the one read at the end of the stretch comes from after
    // the gathering.
    await forgetJumps();
    await sleep(STRETCH_MS - GATHER_MS);
    largestDistance = Math.max(largestDistance, await measureDistance());
    largestJump = Math.max(largestJump, ...(await inAll(() => member.largestJump)));
    for (const count of await inAll(() => member.jumps)) jumps += count;
  }
  report('seconds between them later on', largestDistance, { atMost: 0.25 });
  report('seconds in the largest jump after that', largestJump, { atMost: 0.25 });
  report('jumps while nobody acted', jumps, { atMost: 0 });
} finally {
  // This closes the HTTP server underneath too.
  await bareServer.close();
  await town.close();
  rmSync(folder, { recursive: true, force: true });
}
