import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { BUILT_PAGE } from '../e2e/testing/people';
import { deriveAuthPassword, deriveMasterKeyV4 } from '../protocol/crypto/derive';
import { generateUserEcdhKeyPair } from '../protocol/crypto/keyPair';
import { launchOptions } from '../scripts/browser.mjs';
import { hashVerifier } from '../server/base/passwords';
import { startTestServer } from '../server/testing/testServer';
import { measureInPage, report } from './page';

const ROUNDS = 9;
const PASSWORD = 'ladoga-2031';
const KDF_SALT = 'a'.repeat(32);

const best = (times: number[]) => Math.min(...times);

/** Opens a page as a newcomer does, with nothing cached, and tells when its first field took a frame on the screen. */
async function openForm(browser: Browser, address: string) {
  const context = await browser.newContext();
  const page = await context.newPage();
  // Functions arrive in the page with a helper of this side's compiler.
  await page.addInitScript('globalThis.__name = (named) => named');
  await page.addInitScript(() => {
    const look = () => {
      if (document.querySelector('input')) performance.mark('usable');
      else requestAnimationFrame(look);
    };
    look();
  });
  await page.goto(address);
  await page.locator('input').first().waitFor();
  const usableAt = await page.evaluate(async () => {
    const readMark = () => performance.getEntriesByName('usable')[0]?.startTime;
    while (readMark() === undefined) await new Promise(requestAnimationFrame);
    return readMark() ?? 0;
  });
  return { page, usableAt, close: () => context.close() };
}

/** The compressed size of the scripts that the page asked for before this moment. */
function countScriptBytes(page: Page, before: number): Promise<number> {
  return page.evaluate((moment) => {
    const resources = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    const scripts = resources.filter(({ name, startTime }) => name.endsWith('.js') && startTime < moment);
    return scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0);
  }, before);
}

async function signIn(page: Page): Promise<number> {
  await page.locator('[name=username]').fill('anna');
  await page.locator('[name=password]').fill(PASSWORD);
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const started = performance.now();
        new MutationObserver(() => {
          if (!document.querySelector('form')) resolve(performance.now() - started);
        }).observe(document.body, { childList: true, subtree: true });
        document.querySelector('form')?.requestSubmit();
      }),
  );
}

async function timeScrypt(): Promise<number> {
  const started = performance.now();
  await hashVerifier('verifier');
  return performance.now() - started;
}

const barePage = mkdtempSync(join(tmpdir(), 'qel-bare-'));
writeFileSync(join(barePage, 'index.html'), '<!doctype html><title>One field</title><input>');

const [own, bare, browser] = await Promise.all([
  startTestServer({ page: BUILT_PAGE, passwordCost: undefined }),
  startTestServer({ page: barePage }),
  chromium.launch(launchOptions()),
]);
await register();

/** Over the network, so that the server keeps the verifier as it does for everybody. */
async function register(): Promise<void> {
  const keyPair = await generateUserEcdhKeyPair(await deriveMasterKeyV4(PASSWORD, KDF_SALT));
  const account = { username: 'anna', displayName: 'Анна', authHash: await deriveAuthPassword(PASSWORD) };
  const answer = await fetch(`${own.url}/api/auth/register`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...account, ...keyPair, kdfSalt: KDF_SALT, kdfVersion: 4 }),
  });
  if (!answer.ok) throw new Error(`No account: ${await answer.text()}`);
}

try {
  const times = { own: [] as number[], bare: [] as number[], signIn: [] as number[], scrypt: [] as number[] };
  let scriptBytes = 0;
  let wideBytes = 0;
  for (let round = 0; round < ROUNDS; round += 1) {
    const field = await openForm(browser, bare.url);
    times.bare.push(field.usableAt);
    await field.close();

    const form = await openForm(browser, own.url);
    times.own.push(form.usableAt);
    scriptBytes = await countScriptBytes(form.page, form.usableAt);
    times.signIn.push(await signIn(form.page));
    wideBytes = await countScriptBytes(form.page, await form.page.evaluate(() => performance.now()));
    await form.close();
    times.scrypt.push(await timeScrypt());
  }
  report('JavaScript before the sign-in form works, in KB compressed', scriptBytes / 1024, { atMost: 115 });
  report('JavaScript before the wide layout works, in KB compressed', wideBytes / 1024, { atMost: 260 });
  report('opening the sign-in form, against a page with one field', best(times.own) / best(times.bare), { atMost: 5 });

  await measureInPage(new URL('./start.page.ts', import.meta.url), async (page) => {
    const derivation = await page.run<number>('deriving', PASSWORD, KDF_SALT, ROUNDS);
    const needed = derivation + best(times.scrypt);
    report('signing in, against its key derivation and the server’s scrypt', best(times.signIn) / needed, {
      atMost: 1.3,
    });
  });
} finally {
  await browser.close();
  await Promise.all([own.close(), bare.close()]);
  rmSync(barePage, { recursive: true });
}
