import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { INSTANT } from '../e2e/testing/line/line';
import { befriend, register } from '../e2e/testing/session/person';
import { MAX_MESSAGE_TEXT } from '../protocol/limits';
import { launchOptions } from '../scripts/browser.mjs';
import { MAX_PAGE_BYTES } from '../server/messages/messageRecords';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';
import { openUnwatchedPage } from './unwatchedPage';

/** As many of the longest as the server gives at once. */
const MESSAGES = Math.floor(MAX_PAGE_BYTES / MAX_MESSAGE_TEXT);
const ROUNDS = 7;
const SHORT = 'Увидимся в семь у метро, карта и палатка у меня.';
/** What is left of the limit after sealing, in bytes of UTF-8. */
const LONGEST_BYTES = (MAX_MESSAGE_TEXT * 3) / 4 - 100;

const longest = (unit: string) => `а${unit.repeat(LONGEST_BYTES / Buffer.byteLength(unit))}я`;

const KINDS = {
  'Russian prose': longest(`${SHORT} `),
  'combining marks': longest('\u0301\u0316'),
  links: longest(' https://a.ru и'),
  'alternating scripts': longest('aя'),
  'alternating directions': longest('aא'),
  'line breaks': longest('\n'),
};
/** One for each font that messages are set in. */
const THEMES = ['ocean', 'terminal'];

/** As text, like the two below: they run in the page. */
const find = (selector: string) => `(await new Promise(function look(resolve) {
  const found = document.querySelector('${selector}');
  if (found) resolve(found);
  else setTimeout(look, 50, resolve);
}))`;

const SIGN_IN = `(async () => {
  ${find('[name=username]')}.focus();
  document.execCommand('insertText', false, 'reader');
  ${find('[name=password]')}.focus();
  document.execCommand('insertText', false, 'correct horse');
  ${find('form [type=submit]')}.click();
  ${find('[data-qel-room-row]')};
})()`;

/** From the tap to the end of the frame that shows every message; then back to the list, and a moment of rest. */
const timeOpening = (roomId: string) => `(async () => {
  const row = ${find(`[data-qel-room-row="${roomId}"]`)};
  const time = await new Promise((resolve) => {
    const started = performance.now();
    const look = () => {
      if (document.querySelectorAll('[role=log] [id^=msg-]').length < ${MESSAGES}) return requestAnimationFrame(look);
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve(performance.now() - started);
      port2.postMessage(null);
    };
    requestAnimationFrame(look);
    row.click();
  });
  ${find('[aria-label=Назад]')}.click();
  await new Promise((resolve) => setTimeout(resolve, 100));
  return time;
})()`;

/** The best time of each chat. They take turns, so that a busy moment of the machine hits them all. */
async function measure(open: (roomId: string) => Promise<number>, roomIds: string[]): Promise<number[]> {
  const best = roomIds.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [index, roomId] of roomIds.entries()) {
      const time = await open(roomId);
      best[index] = Math.min(time, best[index] ?? time);
    }
  }
  return best;
}

const [server, browser] = await Promise.all([
  startTestServer({ page: process.env.QEL_PAGE ?? fileURLToPath(new URL('../dist', import.meta.url)) }),
  chromium.launch(launchOptions()),
]);
try {
  const reader = await register(server, 'reader');
  const roomIds: string[] = [];
  for (const [name, text] of Object.entries({ short: SHORT, ...KINDS })) {
    // All of it would be more than one person may send in a row.
    const writer = await register(server, `writer${roomIds.length}`, { line: INSTANT });
    await befriend(writer, reader);
    const { room } = await writer.session.createRoom(name, 'text', [reader.id]);
    for (let count = 0; count < MESSAGES; count += 1) await writer.session.sendText(room.id, `${count} ${text}`);
    roomIds.push(room.id);
    writer.close();
  }
  reader.close();

  const page = await openUnwatchedPage(browser);
  const address = `${server.url}/?layout=mobile`;
  await page.goto(address);
  await page.evaluate(SIGN_IN);
  for (const theme of THEMES) {
    await page.evaluate(`localStorage.setItem('qel_app_theme', '${theme}')`);
    await page.goto(address);
    const [short = 0, ...long] = await measure((id) => page.evaluate(timeOpening(id)), roomIds);
    for (const [index, kind] of Object.keys(KINDS).entries()) {
      const what = `${theme}: opening ${MESSAGES} of the longest texts of ${kind}, against short ones (${short.toFixed(0)} ms)`;
      report(what, (long[index] ?? Number.NaN) / short, { atMost: 5 });
    }
  }
} finally {
  await browser.close();
  await server.close();
}
