import { fileURLToPath } from 'node:url';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { FAKE_DEVICES, launchOptions } from '../../scripts/browser.mjs';
import { startTestServer, type TestServerOptions } from '../../server/testing/testServer';
import type { LineSettings } from './line/direction';
import { type Line, openLine } from './line/line';

/** QEL_PAGE names another build, so that several can be tried side by side. */
export const BUILT_PAGE = process.env.QEL_PAGE ?? fileURLToPath(new URL('../../dist', import.meta.url));

/** How many times slower the pages compute. With QEL_SLOWDOWN=6, races show that a quick machine hides. */
const SLOWDOWN = Number(process.env.QEL_SLOWDOWN ?? 1);

export const PASSWORD = 'тихая гавань 42';

const DEVICES = {
  phone: {
    context: { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true, deviceScaleFactor: 2 },
    address: '/?layout=mobile',
  },
  desktop: { context: { viewport: { width: 1280, height: 800 } }, address: '/?layout=desktop' },
} satisfies Record<string, { context: BrowserContextOptions; address: string }>;

/** What a person sees, and the line that it comes over. */
export type PageOnLine = Page & { line: Line };

interface TownOptions extends TestServerOptions {
  /** For everybody's line. */
  line?: Partial<LineSettings>;
}

interface Arrival {
  browser?: Browser;
  /** Another name of this machine, for the page's address. */
  host?: string;
}

/** One for each town: all its pages load anew, with no call, no dialog, no open chat, and nothing in their way. */
export const bringHome: (() => Promise<void>)[] = [];

const launch = (...flags: string[]) => chromium.launch(launchOptions(...FAKE_DEVICES, ...flags));

/**
 * A server of its own and one browser, for the people of a test file:
 *
 *   const town = await openTown();
 *   const anna = await town.phone();
 *   await register(anna, 'anna');
 *   …
 *   await town.close(); // fails if any page had an uncaught error
 */
export async function openTown({ line: lineSettings, ...options }: TownOptions = {}) {
  const settings = { page: BUILT_PAGE, ...options };
  const [server, browser] = await Promise.all([startTestServer(settings), launch()]);
  const browsers = [browser];
  const lines: Line[] = [];
  const returns: (() => Promise<void>)[] = [];
  const uncaught: Error[] = [];

  /** A person with a separate device and line: nothing is shared with the others. */
  async function arrive(context: BrowserContextOptions, path: string, arrival: Arrival = {}): Promise<PageOnLine> {
    const line = await openLine(server, lineSettings);
    lines.push(line);
    const baseURL = line.url.replace('localhost', arrival.host ?? 'localhost');
    const device = await (arrival.browser ?? browser).newContext({ baseURL, locale: 'ru-RU', ...context });
    device.setDefaultTimeout(20_000);
    device.on('weberror', (problem) => uncaught.push(problem.error()));
    const page = await device.newPage();
    if (SLOWDOWN > 1) {
      const devTools = await device.newCDPSession(page);
      await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
    }
    await page.goto(path);
    const size = page.viewportSize();
    const person = Object.assign(page, { line });
    returns.push(async () => {
      if (page.isClosed()) return;
      line.mend();
      line.forget();
      await page.unrouteAll({ behavior: 'ignoreErrors' });
      for (const other of device.pages()) if (other !== page) await other.close();
      if (size) await page.setViewportSize(size);
      await page.goto(path);
    });
    return person;
  }

  bringHome.push(async () => {
    if (!browser.isConnected()) return; // closed
    const isServerUp = await fetch(server.url).then(
      () => true,
      () => false,
    );
    if (!isServerUp) await server.start();
    await Promise.all(returns.map((comeHome) => comeHome()));
  });

  return {
    server,
    arrive,
    phone: () => arrive(DEVICES.phone.context, DEVICES.phone.address),
    /** Its microphone hears this sound, over and over. That goes for a whole browser, so it has one of its own. */
    async speakingPhone(soundFile: string): Promise<PageOnLine> {
      const own = await launch(`--use-file-for-fake-audio-capture=${soundFile}`);
      browsers.push(own);
      return arrive(DEVICES.phone.context, DEVICES.phone.address, { browser: own });
    },
    desktop: () => arrive(DEVICES.desktop.context, DEVICES.desktop.address),
    async close(): Promise<void> {
      await Promise.all(browsers.map((one) => one.close()));
      for (const line of lines) line.close();
      await server.close();
      if (uncaught.length > 0) throw new AggregateError(uncaught, 'Uncaught errors in a page');
    },
  };
}

export type Town = Awaited<ReturnType<typeof openTown>>;

interface Person {
  displayName?: string;
  password?: string;
}

/** Fills in the form for newcomers, in either layout, and waits until the person is in. */
export async function register(page: Page, username: string, { displayName, password }: Person = {}): Promise<void> {
  const form = page.locator('form');
  await page
    .getByRole('tab', { name: 'Регистрация' })
    .or(page.getByRole('button', { name: 'Нет аккаунта? Зарегистрироваться' }))
    .click();
  await form.getByLabel(/имя/i).fill(displayName ?? username);
  await signIn(page, username, password);
}

export async function signIn(page: Page, username: string, password = PASSWORD): Promise<void> {
  await submit(page, username, password);
  await page.locator('[name=password]').waitFor({ state: 'detached' });
}

/** Only fills in and sends: for what goes wrong. */
export async function submit(page: Page, username: string, password: string): Promise<void> {
  const form = page.locator('form');
  await form.getByLabel(/@username/).fill(username);
  await form.getByRole('textbox', { name: 'Пароль' }).fill(password);
  await form.locator('[type=submit]').click();
}
