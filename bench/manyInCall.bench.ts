/*
 * Puts six people with cameras into one voice channel and prints what each one's browser costs:
 * processor cores, memory, and the share of video frames dropped. The accounts and the channel are
 * made first, without browsers; then six phones sign in, join and switch their cameras on. Usage
 * is read twice, SECONDS apart, and the difference is printed. Nothing is compared with a bound.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { joinVoiceChannel } from '../e2e/testing/compact';
import { INSTANT } from '../e2e/testing/line/line';
import { watchDevices, writeVoice } from '../e2e/testing/listening';
import { openTown, PASSWORD, signIn } from '../e2e/testing/people';
import { befriend, register } from '../e2e/testing/session/person';

/**
 * The order ties everything together: pages and both readings keep it, so an index finds the name
 * that belongs to a result.
 */
const NAMES = ['anna', 'boris', 'vera', 'gleb', 'dasha', 'egor'];
const SECONDS = 5;

/**
 * Running totals since the call began, so only the difference between two readings describes the
 * measured seconds.
 */
interface Frames {
  received: number;
  dropped: number;
}

/** In the page, as text: the pictures that came from the others since the beginning of the call. */
const COUNT_FRAMES = `(async () => {
  const frames = { received: 0, dropped: 0 };
  for (const connection of watch.connections) {
    for (const { type, kind, framesReceived = 0, framesDropped = 0 } of (await connection.getStats()).values()) {
      if (type !== 'inbound-rtp' || kind !== 'video') continue;
      frames.received += framesReceived;
      frames.dropped += framesDropped;
    }
  }
  return frames;
})()`;

/** In the page, as text: one machine can't draw and pack thirty large films at once, as six phones can. */
const SMALL_CAMERA = `{
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  const video = { width: 320, height: 180, frameRate: 15 };
  navigator.mediaDevices.getUserMedia = (wanted) => open(wanted.video ? { video } : wanted);
}`;

/** What a person's whole browser has used, and what the process of the page holds. */
async function readUsage(page: Page) {
  // Process information belongs to the whole browser, hence a session with the browser rather than
  // with the page. The sum below stands for one person only as long as nobody else shares that
  // browser.
  const inspector = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await inspector?.send('SystemInfo.getProcessInfo')) ?? {};
  await inspector?.detach();
  // The renderer that has used the most processor time is taken for the page's process; its id
  // goes to ps, which gives the resident memory in kilobytes.
  const [busiest] = processInfo.filter(({ type }) => type === 'renderer').sort((a, b) => b.cpuTime - a.cpuTime);
  const kilobytes = Number(execFileSync('ps', ['-o', 'rss=', '-p', String(busiest?.id)], { encoding: 'utf8' }));
  return {
    seconds: processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0),
    mebibytes: kilobytes / 1024,
    frames: await page.evaluate<Frames>(COUNT_FRAMES),
  };
}

const folder = mkdtempSync(join(tmpdir(), 'qel-voices-'));
const voice = join(folder, 'voice.wav');
writeVoice(voice);
const town = await openTown({ line: INSTANT });

async function prepareChannel(): Promise<void> {
  const [host, ...guests] = await Promise.all(
    NAMES.map((name) => register(town.server, name, { displayName: name, password: PASSWORD })),
  );
  if (!host) return;
  for (const guest of guests) await befriend(host, guest);
  const ids = guests.map(({ id }) => id);
  await host.session.createRoom('Шестеро', 'voice', ids);
  // These sessions served only to set things up. The phones sign in to the same accounts
  // afterwards.
  for (const person of [host, ...guests]) person.close();
}

async function enter(name: string): Promise<Page> {
  const page = await town.speakingPhone(voice);
  // Without a graphics card every moving sign costs more than a film.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await signIn(page, name);
  // Functions arrive in the page with a helper of this side's compiler.
  await page.evaluate('globalThis.__name = (named) => named');
  // Has to come before the camera is switched on: a stream that is already open would keep its
  // size.
  await page.evaluate(SMALL_CAMERA);
  await watchDevices(page);
  await joinVoiceChannel(page, 'Шестеро');
  await page.getByRole('button', { name: 'Запись звонка' }).waitFor();
  await page.getByRole('button', { name: 'Включить камеру' }).tap();
  return page;
}

try {
  await prepareChannel();
  const pages = await Promise.all(NAMES.map(enter));
  const films = (page: Page) => page.locator('[data-qel-mobile-video-tile]');
  // Positions count from zero, so nth(5) is the sixth tile. Measuring starts only when each page
  // shows as many tiles as there are people.
  await Promise.all(
    pages.map((page) =>
      films(page)
        .nth(NAMES.length - 1)
        .waitFor({ timeout: 90_000 }),
    ),
  );

  const before = await Promise.all(pages.map(readUsage));
  const start = performance.now();
  await new Promise((resolve) => setTimeout(resolve, SECONDS * 1000));
  const after = await Promise.all(pages.map(readUsage));
  // Taken after the second readings, so the time they need is included and the divisor is a little
  // over SECONDS.
  const seconds = (performance.now() - start) / 1000;

  console.log('Six people in one call, with small cameras:');
  for (const [index, now] of after.entries()) {
    const then = before[index] ?? now;
    // Processor seconds per second of the clock: 7.5 more of them within 5 seconds are 1.50 cores.
    const cores = (now.seconds - then.seconds) / seconds;
    const received = now.frames.received - then.frames.received;
    const dropped = now.frames.dropped - then.frames.dropped;
    // With no frames received the divisor is 1, which prints 0.0 instead of NaN.
    const share = ((100 * dropped) / Math.max(1, received)).toFixed(1);
    // Split among the five others: 375 frames in 5 seconds are 75 a second, or 15 from each, the
    // rate that SMALL_CAMERA asks for.
    const rate = (received / seconds / (NAMES.length - 1)).toFixed(0);
    console.log(
      `  ${NAMES[index]}: ${cores.toFixed(2)} processor cores, ${now.mebibytes.toFixed(0)} MiB, ` +
        `${share} % of frames dropped (${rate} a second from each)`,
    );
  }
} finally {
  await town.close();
  // Only after the town has closed, since its phones were given the voice file in this folder.
  rmSync(folder, { recursive: true, force: true });
}
