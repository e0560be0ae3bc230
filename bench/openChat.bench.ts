/*
 * Measures how long a chat of fifty texts takes to show in the app, as a ratio to a bare page that
 * fetches, decrypts and shows as many. One test server and one browser serve the whole run. The
 * chats are filled through sessions that need no page, then the phone and the desktop layout each
 * get a browser context of their own. Rounds alternate between the app and the bare page, and the
 * fastest of each side counts. The phone run also reports how far the count of DOM nodes has
 * grown.
 */
import { fileURLToPath } from 'node:url';
import { type BrowserContextOptions, chromium, type Page } from 'playwright';
import { INSTANT } from '../e2e/testing/line/line';
import { befriend, register } from '../e2e/testing/session/person';
import { launchOptions } from '../scripts/browser.mjs';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';

const ROUNDS = 25;
const TEXT = 'Увидимся в семь у метро, карта и палатка у меня.';
const GROUP_TEXT = 'Выезд в субботу, котелок и горелка у меня.';
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };
const DESKTOP = { viewport: { width: 1280, height: 800 } };

/**
 * Other work on the machine can only slow a round down, so the minimum is the steadiest figure:
 * one slow round out of 25 changes nothing.
 */
const best = (times: number[]) => Math.min(...times);

const [server, browser] = await Promise.all([
  startTestServer({ page: process.env.QEL_PAGE ?? fileURLToPath(new URL('../dist', import.meta.url)) }),
  chromium.launch(launchOptions()),
]);

/** A direct chat and a group with fifty texts each. Returns the direct chat's id. */
async function prepareChats(): Promise<string> {
  const [anna, boris] = await Promise.all([register(server, 'anna', { line: INSTANT }), register(server, 'boris')]);
  await befriend(anna, boris);
  const { room: group } = await anna.session.createRoom('Поход', 'text', []);
  const { id } = await anna.session.openDM(boris.id);
  // The counts run from 0 to 49, and openRoom waits for exactly 50 rows, as the bare page does for
  // 50 paragraphs. These numbers have to change together.
  for (let count = 0; count < 50; count += 1) await anna.session.sendText(group.id, `${GROUP_TEXT} ${count}`);
  for (let count = 0; count < 50; count += 1) await anna.session.sendText(id, `${TEXT} ${count}`);
  anna.close();
  boris.close();
  return id;
}

/** In the page, as text: from the start to the end of the frame that shows the last text. */
const measureInFrame = `(start, isShown) => new Promise((resolve) => {
  const started = performance.now();
  const look = () => {
    if (!isShown()) return requestAnimationFrame(look);
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now() - started);
    port2.postMessage(null);
  };
  requestAnimationFrame(look);
  start();
})`;

/** Clicks the room whose row shows the name, and measures until its fifty texts show. */
function openRoom(page: Page, name: string, text: string): Promise<number> {
  // Name and text are pasted between single quotes, so neither may hold a quote or a backslash.
  // The last row's text is checked besides the count, because on a desktop the chat shown before
  // has fifty rows too and would otherwise end the measurement at once.
  return page.evaluate<number>(`(${measureInFrame})(
    () => {
      const row = [...document.querySelectorAll('[data-qel-room-row]')].find((one) => one.textContent.includes('${name}'));
      (row.querySelector('button') ?? row).click();
    },
    () => {
      const rows = document.querySelectorAll('[role=log] [id^=msg-]');
      return rows.length === 50 && rows[49].textContent.includes('${text}');
    },
  )`);
}

/** What the page holds, shown or not. */
async function countNodes(page: Page): Promise<number> {
  // Nodes that are detached but not yet collected would count as well, so the page gets a second
  // to settle and then a forced collection.
  const inspector = await page.context().newCDPSession(page);
  await page.waitForTimeout(1000);
  await inspector.send('HeapProfiler.collectGarbage');
  return (await inspector.send('Memory.getDOMCounters')).nodes;
}

/** How many times longer the direct chat takes to open than on a bare page. `leave` ends each round. */
async function compare(
  roomId: string,
  device: BrowserContextOptions,
  layout: string,
  leave: (own: Page) => Promise<unknown>,
) {
  // Both pages live in one context and on one origin, so the bare page finds the token of the
  // signed-in one in their common localStorage.
  const context = await browser.newContext({ ...device, baseURL: server.url });
  const own = await context.newPage();
  await own.goto(`/?layout=${layout}`);
  await own.locator('[name=username]').fill('anna');
  await own.locator('[name=password]').fill('correct horse');
  await own.locator('form [type=submit]').click();

  const bare = await context.newPage();
  await bare.route('**/bare', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html><body>' }));
  await bare.goto('/bare');

  const times = { own: [] as number[], bare: [] as number[] };
  await own.locator('[data-qel-room-row]').first().waitFor();
  const nodesBefore = await countNodes(own);
  for (let round = 0; round < ROUNDS; round += 1) {
    // A page in the background may get no animation frames, and measureInFrame waits for them.
    await own.bringToFront();
    await own.locator('[data-qel-room-row]').first().waitFor();
    times.own.push(await openRoom(own, 'boris', TEXT));
    // Outside the measured time. It has to take the page away from the direct chat, or the next
    // round would find the texts already there.
    await leave(own);

    await bare.bringToFront();
    // The body is emptied first, or the paragraphs of the last round would count as shown. Making
    // the key and sealing the sample happen before the clock starts; the fetch, fifty decryptions
    // of that one sample and a single append are timed.
    times.bare.push(
      await bare.evaluate<number>(`(async () => {
        document.body.replaceChildren();
        const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
        const iv = crypto.getRandomValues(new Uint8Array(12));
        const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode('${TEXT}'));
        const headers = { Authorization: 'Bearer ' + localStorage.getItem('qel_auth_token') };
        const open = async () => {
          const answer = await fetch('/api/rooms/${roomId}/messages?limit=50', { headers });
          const { messages } = await answer.json();
          const texts = await Promise.all(messages.map(() => crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, sealed)));
          document.body.append(...texts.map((text) => {
            const line = document.createElement('p');
            line.textContent = new TextDecoder().decode(text);
            return line;
          }));
        };
        return (${measureInFrame})(open, () => document.querySelectorAll('p').length === 50);
      })()`),
    );
  }
  // With 5000 nodes before and 6000 after, this gives 1.2. It tells of leftovers only where the
  // last round ends at the room list, as on the phone; the desktop run ends in the group, and its
  // figure is not reported.
  const nodes = (await countNodes(own)) / nodesBefore;
  await context.close();
  return { time: best(times.own) / best(times.bare), nodes };
}

try {
  const roomId = await prepareChats();
  const back = (own: Page) => own.getByRole('button', { name: 'Назад', exact: true }).click();
  const phone = await compare(roomId, PHONE, 'mobile', back);
  report('opening a chat, against a bare page that fetches, decrypts and shows its texts', phone.time, { atMost: 2 });
  report('the nodes in memory after a chat was left, against those before', phone.nodes, { atMost: 1.2 });
  const desktop = await compare(roomId, DESKTOP, 'desktop', (own) => openRoom(own, 'Поход', GROUP_TEXT));
  report('switching to another chat on a desktop, against the same bare page', desktop.time, { atMost: 2 });
} finally {
  await browser.close();
  await server.close();
}
