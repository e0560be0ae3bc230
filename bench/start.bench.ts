/*
 * Measures how long people wait for the messenger: for the sign-in form, the sign-in itself, the
 * chats in both layouts and the mini-apps, along with the size of the scripts. Two servers run
 * side by side, one with the built page and one with a page of a single field that serves as the
 * yardstick. A round carries one page from the empty form to the signed-in chats, so its steps
 * depend on their order. The sign-in is finally compared with the key derivation and the hashing
 * that it cannot avoid.
 */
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

/** Stands above the list of chats in both layouts, and comes with it. */
const MESSENGER = '[data-qel-open-saved], [data-qel-mobile-open-saved]';
/** The windows in which people open QEL. */
const WINDOWS = {
  wide: { width: 1280, height: 800 },
  compact: { width: 390, height: 844 },
};

/**
 * Other work on the machine can lengthen a time but not shorten it, so the smallest is nearest to
 * the real cost.
 */
const best = (times: number[]) => Math.min(...times);

/** Opens a page as a newcomer does, with nothing cached, and tells when its first field took a frame on the screen. */
async function openForm(browser: Browser, address: string) {
  const context = await browser.newContext();
  const page = await context.newPage();
  // Functions arrive in the page with a helper of this side's compiler.
  await page.addInitScript('globalThis.__name = (named) => named');
  // Runs before the page's own scripts and looks once a frame, so the mark is set in the first
  // frame that finds a field. Marks count from the start of the navigation.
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
    // The field may be found from outside before the frame that sets the mark, so the mark can
    // still be missing here.
    while (readMark() === undefined) await new Promise(requestAnimationFrame);
    return readMark() ?? 0;
  });
  return { page, usableAt, close: () => context.close() };
}

/** The compressed size of the scripts that the page asked for before this moment. */
function countScriptBytes(page: Page, before: number): Promise<number> {
  return page.evaluate((moment) => {
    const resources = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // Start times and the given moment use the same clock of the page, so they compare directly.
    // Scripts fetched later are left out.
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
        // Watches before the form is submitted, so its disappearance cannot be missed. The clock
        // runs inside the page and leaves out the filling of the fields.
        new MutationObserver(() => {
          if (!document.querySelector('form')) resolve(performance.now() - started);
        }).observe(document.body, { childList: true, subtree: true });
        document.querySelector('form')?.requestSubmit();
      }),
  );
}

/** Opens the page once more, with everything cached, and tells when the first such element took a frame. */
async function reopen(page: Page, selector: string): Promise<number> {
  // Goes on as soon as the new document begins, so that the watching below starts early. The
  // page's clock begins anew with the reload, which makes its reading the whole waiting time.
  await page.reload({ waitUntil: 'commit' });
  return page.evaluate(async (awaited) => {
    while (!document.querySelector(awaited)) await new Promise(requestAnimationFrame);
    return performance.now();
  }, selector);
}

/** How long each mini-app takes from the press to its screen, when nothing of it has been loaded yet. */
async function openMiniApps(page: Page): Promise<number[]> {
  const times: number[] = [];
  // The round ends in the compact layout, so the size has to be set back.
  await page.setViewportSize(WINDOWS.wide);
  for (const app of ['stickers', 'watch_party', 'player']) {
    // A fresh document for each app, so that modules which the previous one brought into memory do
    // not help the next.
    await page.reload();
    await page.locator('[data-qel-nav-tab=apps]').click();
    await page.locator(`main [data-qel-app-card=${app}]`).waitFor();
    const opened = page.evaluate(async (name) => {
      const started = performance.now();
      document.querySelector<HTMLElement>(`main [data-qel-app-card=${name}]`)?.click();
      // The app counts as open once neither the hub nor a loading sign is left on the page.
      while (document.querySelector('[data-qel-apps-hub], [aria-label="Загрузка"]')) {
        await new Promise(requestAnimationFrame);
      }
      return performance.now() - started;
    }, app);
    times.push(await opened);
  }
  return times;
}

async function timeScrypt(): Promise<number> {
  const started = performance.now();
  // The same hashing that the server does for a sign-in, timed alone in this process.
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
  // The server gets a value derived from the password, and not the password itself.
  const account = { username: 'anna', displayName: 'Анна', authHash: await deriveAuthPassword(PASSWORD) };
  const answer = await fetch(`${own.url}/api/auth/register`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ ...account, ...keyPair, kdfSalt: KDF_SALT, kdfVersion: 4 }),
  });
  // Without an account the form would never go away, and the sign-in below would wait for it in
  // vain.
  if (!answer.ok) throw new Error(`No account: ${await answer.text()}`);
}

try {
  const times = {
    own: [] as number[],
    bare: [] as number[],
    signIn: [] as number[],
    scrypt: [] as number[],
    formAgain: [] as number[],
    wide: [] as number[],
    compact: [] as number[],
  };
  let miniApps: number[] = [];
  let scriptBytes = 0;
  let wideBytes = 0;
  for (let round = 0; round < ROUNDS; round += 1) {
    // Both pages are opened in every round, so that a slow spell of the machine touches the
    // yardstick too.
    const field = await openForm(browser, bare.url);
    times.bare.push(field.usableAt);
    await field.close();

    const form = await openForm(browser, own.url);
    times.own.push(form.usableAt);
    // Each round overwrites the sizes, so the last one is reported.
    scriptBytes = await countScriptBytes(form.page, form.usableAt);
    // Has to come before the sign-in, while the form is still what a reload shows. It is the
    // yardstick for the chats, which are reopened from the cache as well.
    times.formAgain.push(await reopen(form.page, 'input'));
    times.signIn.push(await signIn(form.page));
    // The list of resources began anew with the reload above, so it holds the form's scripts and
    // those that the sign-in added.
    wideBytes = await countScriptBytes(form.page, await form.page.evaluate(() => performance.now()));
    for (const layout of ['wide', 'compact'] as const) {
      await form.page.setViewportSize(WINDOWS[layout]);
      // The first opening in a layout may still fetch code for it, so its time is dropped and the
      // second one counts.
      await reopen(form.page, MESSENGER);
      times[layout].push(await reopen(form.page, MESSENGER));
    }
    // Once is enough for these, but it needs the signed-in page and so comes before it is closed.
    if (round === 0) miniApps = await openMiniApps(form.page);
    await form.close();
    times.scrypt.push(await timeScrypt());
  }
  report('JavaScript before the sign-in form works, in KB compressed', scriptBytes / 1024, { atMost: 115 });
  report('JavaScript before the wide layout works, in KB compressed', wideBytes / 1024, { atMost: 260 });
  // With 60 ms for the page of one field, the form may take 300 ms.
  report('opening the sign-in form, against a page with one field', best(times.own) / best(times.bare), { atMost: 5 });

  for (const layout of ['wide', 'compact'] as const) {
    report(
      `chats of somebody signed in, ${layout} layout, against the sign-in form`,
      best(times[layout]) / best(times.formAgain),
      {
        atMost: 1.5,
      },
    );
  }
  // The slowest of the three apps has to keep within the limit.
  report('opening a mini-app for the first time, in ms', Math.max(...miniApps), { atMost: 100 });

  await measureInPage(new URL('./start.page.ts', import.meta.url), async (page) => {
    const derivation = await page.run<number>('deriving', PASSWORD, KDF_SALT, ROUNDS);
    // The two parts add up because the server can hash nothing before the page has derived it.
    // With 200 ms and 50 ms, signing in may take 325 ms.
    const needed = derivation + best(times.scrypt);
    report('signing in, against its key derivation and the server’s scrypt', best(times.signIn) / needed, {
      atMost: 1.3,
    });
  });
} finally {
  await browser.close();
  // The servers close first, as one of them serves the folder that is removed next.
  await Promise.all([own.close(), bare.close()]);
  rmSync(barePage, { recursive: true });
}
