/*
 * Two people, one in the desktop layout and one in the phone layout, each make a sticker pack,
 * send a sticker to the other and add the other's pack. The town, both pages and the chat are
 * shared by the tests, so their order matters: the first test makes the packs, a later one sends
 * from them, and the next clicks the sticker just sent. Before each test both pages return to the
 * chat between the two.
 */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import * as phone from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import { createPack } from './testing/stickers';
import * as wide from './testing/wide';

/**
 * Serves both as the uploaded file and as the expected bytes, so re-encoding it on the way would
 * fail the comparison.
 */
const GIF = Buffer.from('R0lGODlhAQABAIAAAP8AAAAAACwAAAAAAQABAAACAkQBADs=', 'base64');

let town: Town;
/**
 * Filled in by beforeAll. The table of describe.each is read before that, so it holds the keys and
 * not the pages.
 */
const people = {} as Record<'anna' | 'boris', Page>;

beforeAll(async () => {
  town = await openTown();
  [people.anna, people.boris] = await Promise.all([town.desktop(), town.phone()]);
  const { anna, boris } = people;
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
  // Writing starts once both are registered, because boris is found by his username.
  await wide.writeTo(anna, 'boris');
  // makePack later waits for this text to know that the chat is back.
  await wide.send(anna, 'Привет');
});
beforeEach(() => Promise.all([wide.openChat(people.anna, 'Борис'), phone.openChat(people.boris, 'Анна')]));
afterAll(() => town?.close());

const stickers = (page: Page) => page.getByRole('log').locator('[data-qel-sticker-kind]');
const packTab = (page: Page, name: string) => page.locator('[data-qel-sticker-pack-tab]').filter({ hasText: name });
/**
 * The same button opens and closes the picker, so callers must know which state it is in.
 */
const togglePicker = (page: Page) => button(page, 'Смайлики и стикеры').click();

async function openPicker(page: Page): Promise<void> {
  await togglePicker(page);
  await page.getByRole('tab', { name: 'Стикеры' }).click();
}

/** From the picker into the studio, and back to the chat. */
async function makePack(page: Page, name: string): Promise<void> {
  await openPicker(page);
  await sees(page, 'Стикеров пока нет');
  await button(page, 'Открыть Студию стикеров').click();
  await createPack(page, name);
  const cutsBackground = page.getByRole('switch', { name: /^Убрать фон автоматически/ });
  // Switched off before the files are chosen, since the bytes are later compared with the file as
  // it was picked.
  await cutsBackground.setChecked(false);
  const png = await page.screenshot({ clip: { x: 0, y: 0, width: 64, height: 64 } });
  // The order matters: the GIF comes second, and the sending test picks the second sticker.
  await page.locator('input[accept*=".tgs"]').setInputFiles([
    { name: 'кот.png', mimeType: 'image/png', buffer: png },
    { name: 'кот.gif', mimeType: 'image/gif', buffer: GIF },
  ]);
  await page.getByRole('img', { name: 'Sticker' }).nth(1).waitFor();
  await page.locator('[data-qel-back-to-chat]').click();
  await page.getByRole('log').getByText('Привет').waitFor();
}

/**
 * Fetches inside the page, where the picture's address is valid, and hands the bytes over as plain
 * numbers.
 */
const bytesOf = (picture: Locator) =>
  picture.evaluate(async ({ src }: HTMLImageElement) => [...new Uint8Array(await (await fetch(src)).arrayBuffer())]);

const standsInBubble = (sticker: Locator) =>
  sticker.evaluate((element) => {
    const row = element.closest('[id^=msg-]');
    // Climbs from the sticker's parent up to the message row, which is not tested itself. The
    // first box with a background colour or image counts as a bubble.
    for (let box = element.parentElement; box && box !== row; box = box.parentElement) {
      if (!getComputedStyle(box).background.startsWith('rgba(0, 0, 0, 0) none')) return true;
    }
    return false;
  });

test('an empty picker leads to the studio, and the way back to the same chat', async () => {
  await Promise.all([makePack(people.anna, 'Нерпы'), makePack(people.boris, 'Киты')]);
});

// Both stickers land in one log: Anna's is sent first and has place 0, Boris's has place 1. reopen
// belongs to the receiver, whose page gets reloaded.
describe.each([
  { from: 'anna', to: 'boris', pack: 'Нерпы', place: 0, reopen: (page: Page) => phone.openChat(page, 'Анна') },
  { from: 'boris', to: 'anna', pack: 'Киты', place: 1, reopen: (page: Page) => wide.openChat(page, 'Борис') },
] as const)('from $from to $to', ({ from, to, pack, place, reopen }) => {
  test('a sticker arrives without a bubble, byte for byte', async () => {
    await openPicker(people[from]);
    await packTab(people[from], pack).click();
    await people[from].locator('[data-qel-sticker-item]').nth(1).click();
    // The picker closes by itself after sending.
    await packTab(people[from], pack).waitFor({ state: 'detached' });

    const sticker = stickers(people[to]).nth(place);
    expect(Buffer.from(await bytesOf(sticker))).toEqual(GIF);
    expect(await standsInBubble(sticker)).toBe(false);
  });

  test('a click adds its whole pack, which is a tab also after a reload', async () => {
    const page = people[to];
    await stickers(page).nth(place).click();
    await sees(page, `Автор: @${from}`);
    await button(page, 'Добавить весь стикерпак').click();
    await seesToast(page, `Стикер добавлен в «${pack}»`);
    await openPicker(page);
    await packTab(page, pack).waitFor();

    // After a reload the tab can't come from the page's memory.
    await page.reload();
    await reopen(page);
    await openPicker(page);
    await packTab(page, pack).waitFor();
    await togglePicker(page);
  });
});
