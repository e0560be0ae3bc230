/*
 * Plays the scene on a fresh town, then signs Anna, Vera and Boris in through browser pages and
 * writes three WebP pictures, compact, wide and party, into docs. One painter page serves
 * throughout: it draws the avatars and photos of the scene, the frames of the films and the sheet
 * on which the screenshots are laid out. Anna's desktop page stays open after the wide picture and
 * becomes the host of the film evening, so the order of the sections matters.
 */
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright';
import * as compact from '../testing/compact';
import { filmPicture } from '../testing/film';
import { INSTANT } from '../testing/line/line';
import { button, sees } from '../testing/page';
import { openTown, signIn } from '../testing/people';
import type { Person } from '../testing/session/person';
import * as wide from '../testing/wide';
import { createPainter } from './painter';
import { CAPTION, now, playScene, STATUS } from './scene';

// Takes the README's pictures of the real product, after a scene among friends.

const DESKTOP = { viewport: { width: 1280, height: 800 }, deviceScaleFactor: 1.5 };
/** Three of them leave whole pixels in between. */
const PHONE = { viewport: { width: 392, height: 800 }, deviceScaleFactor: 1.5, isMobile: true, hasTouch: true };
/**
 * The keys name the uploaded files and are the text awaited in the queue; the values are
 * landscapes for the painter.
 */
const FILMS = { 'Ночь на Ладоге': 'night', 'Рассвет в шхерах': 'lilac', 'Дорога домой': 'evening' } as const;
const FILM_SIZE = { width: 1280, height: 720 };

/**
 * `now` goes in as a function, because the scene moves its offset after the town is open.
 */
const town = await openTown({ line: INSTANT, now });
try {
  const painter = await createPainter(await town.arrive({}, 'about:blank'));
  const { anna, boris, vera } = await playScene(town.server, painter);

  async function arrive(person: Person, device: typeof DESKTOP): Promise<Page> {
    // The layout is chosen by identity: a copy of PHONE would get the desktop one.
    const page = await town.arrive(device, device === PHONE ? '/?layout=mobile' : '/?layout=desktop');
    // The page was opened on the real clock, so the scene's time is installed first and the reload
    // lets the app start under it.
    await page.clock.install({ time: now() });
    await page.reload();
    await signIn(page, person.username);
    return page;
  }

  /** Screens with round corners, side by side. */
  async function save(name: string, screens: Buffer[], height: number, background = 'none'): Promise<void> {
    const images = screens.map(
      (screen) => `<img style="border-radius: 32px" src="data:image/png;base64,${screen.toString('base64')}">`,
    );
    const style = `display: flex; justify-content: space-evenly; align-items: center; height: 100vh;
      border-radius: 32px; background: ${background}`;
    // The sheet is 1920 pixels wide. Three phone shots of 392 × 1.5 = 588 leave 156, which makes
    // four gaps of 39; one desktop shot of 1280 × 1.5 fills the width exactly.
    const picture = await painter.paint(`<div style="${style}">${images.join('')}</div>`, { width: 1920, height }, 86);
    const file = fileURLToPath(new URL(`../../docs/${name}.webp`, import.meta.url));
    writeFileSync(file, Buffer.from(await picture.arrayBuffer()));
  }

  const phone = await arrive(anna, PHONE);
  await compact.openTab(phone, 'Профиль');
  await sees(phone, STATUS);
  const profile = await photograph(phone);
  await compact.openTab(phone, 'Чаты');
  await compact.room(phone, 'Поход').waitFor();
  const chats = await photograph(phone);
  await compact.openChat(phone, 'Поход');
  await seesPhoto(phone);
  const chat = await photograph(phone);
  await save('compact', [chats, chat, profile], 1280, 'linear-gradient(135deg, #1d5593, #4b3a80)');

  const desktop = await arrive(anna, DESKTOP);
  await wide.openChat(desktop, 'Поход');
  await seesPhoto(desktop);
  await save('wide', [await photograph(desktop)], 1200);

  await openCinema(desktop);
  await desktop.getByLabel('Название комнаты').fill('Вечер кино');
  await mark(desktop, 'create-btn').click();
  await mark(desktop, 'invite-toggle').click();
  for (const { id } of [vera, boris]) await mark(desktop, `invite-user="${id}"`).click();
  await button(mark(desktop, 'invite-panel'), 'Закрыть').click();
  const [verasDesktop, borisDesktop] = [await arrive(vera, DESKTOP), await arrive(boris, DESKTOP)];
  for (const guest of [verasDesktop, borisDesktop]) {
    await openCinema(guest);
    await button(guest, 'Войти').click();
  }
  for (const [title, landscape] of Object.entries(FILMS)) {
    const buffer = await filmPicture(await painter.landscape(landscape, FILM_SIZE), FILM_SIZE, 570);
    const file = { name: `${title}.webm`, mimeType: 'video/webm', buffer };
    await desktop.locator('[data-qel-watch-party-room] input[type=file]').setInputFiles(file);
    // Waiting for the entry before the next upload keeps the queue in the order of FILMS.
    await mark(desktop, 'queue-item').filter({ hasText: title }).waitFor();
  }
  await mark(desktop, 'seekbar').click(); // to its middle
  for (const [page, text] of [
    [desktop, 'Все здесь? Начинаем'],
    [borisDesktop, 'Это же наша стоянка!'],
    [verasDesktop, 'Какие звёзды 😍'],
    [desktop, 'Дальше будет рассвет'],
  ] as const) {
    await mark(page, 'chat-input').fill(text);
    await mark(page, 'chat-input').press('Enter');
    // Whoever writes, the text is awaited on Anna's page: it is the one photographed, and the
    // lines keep their order.
    await sees(desktop, text);
  }
  await save('party', [await photograph(desktop)], 1200);
} finally {
  await town.close();
}
process.exit(); // The friends are still online.

function mark(page: Page, name: string) {
  return page.locator(`[data-qel-wp-${name}]`);
}

async function openCinema(page: Page): Promise<void> {
  await wide.section(page, 'apps').click();
  await wide.sidebar(page).locator('[data-qel-app-card=watch_party]').click();
}

/** Decrypted, in the chat that is open in either layout. */
function seesPhoto(page: Page): Promise<void> {
  return wide.message(page, CAPTION).locator('img[src^="blob:"]').waitFor();
}

/** Nothing is pointed at or has the focus. */
async function photograph(page: Page): Promise<Buffer> {
  await page.mouse.move(0, 0);
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur());
  // A video must have ended its seek and hold a frame, which `readyState` above 1 means; pages
  // without images or videos pass at once.
  await page.waitForFunction(
    () =>
      [...document.images].every(({ complete }) => complete) &&
      [...document.querySelectorAll('video')].every(({ seeking, readyState }) => !seeking && readyState > 1),
  );
  return page.screenshot({ animations: 'disabled' });
}
