import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright';
import { befriend, register } from '../e2e/testing/session/person';
import { findBrowser } from '../scripts/browser.mjs';
import { startTestServer } from '../server/testing/testServer';
import { report } from './page';

const ROUNDS = 25;
const TEXT = 'Увидимся в семь у метро, карта и палатка у меня.';
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true };

const best = (times: number[]) => Math.min(...times);

const [server, browser] = await Promise.all([
  startTestServer({ page: fileURLToPath(new URL('../dist', import.meta.url)) }),
  chromium.launch({ executablePath: findBrowser() }),
]);

/** Two friends with fifty texts between them. */
async function prepareChat(): Promise<string> {
  const [anna, boris] = await Promise.all([register(server, 'anna'), register(server, 'boris')]);
  await befriend(anna, boris);
  const { id } = await anna.session.openDM(boris.id);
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

try {
  const roomId = await prepareChat();
  const context = await browser.newContext({ ...PHONE, baseURL: server.url });
  const own = await context.newPage();
  await own.goto('/?layout=mobile');
  await own.locator('[name=username]').fill('anna');
  await own.locator('[name=password]').fill('correct horse');
  await own.locator('form [type=submit]').click();
  await own.locator('[data-qel-room-row]').waitFor();

  const bare = await context.newPage();
  await bare.route('**/bare', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html><body>' }));
  await bare.goto('/bare');

  const times = { own: [] as number[], bare: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    await own.bringToFront();
    times.own.push(
      await own.evaluate<number>(`(${measureInFrame})(
        () => document.querySelector('[data-qel-room-row]').click(),
        () => document.querySelectorAll('[role=log] [id^=msg-]').length === 50,
      )`),
    );
    await own.getByRole('button', { name: 'Назад', exact: true }).click();
    await own.locator('[data-qel-room-row]').waitFor();

    await bare.bringToFront();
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
  report(
    'opening a chat, against a bare page that fetches, decrypts and shows its texts',
    best(times.own) / best(times.bare),
    {
      atMost: 3,
    },
  );
} finally {
  await browser.close();
  await server.close();
}
