/*
 * Drives the message list of the desktop client in a real browser, with a phone page beside it
 * that shows what the other side receives. The tests share one town, two signed-in pages and the
 * rooms made at the start, and they lean on what earlier ones left behind. Reaction, edit, pin and
 * deletion handle one message in turn, first by mouse and then by keyboard. The last group fills
 * one room with 120 messages and goes on from the loaded rows, so its order matters.
 */
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import * as phone from './testing/compact';
import { button, sees, seesToast } from './testing/page';
import { openTown, PASSWORD, type PageOnLine, signIn, type Town } from './testing/people';
import { befriend, type Person, register } from './testing/session/person';
import { chooseForMessage, message, messageField, messages, openChat, room, send } from './testing/wide';

let town: Town;
/** On a desktop. */
let anna: PageOnLine;
/** On a phone. */
let boris: Page;
/** Boris once more, without a screen: he prepares the rooms. */
let writer: Person;
let archiveId: string;

beforeAll(async () => {
  town = await openTown();
  const arrive = (username: string, displayName: string) =>
    register(town.server, username, { displayName, password: PASSWORD });
  let friend: Person;
  [anna, boris, friend, writer] = await Promise.all([
    town.desktop(),
    town.phone(),
    arrive('anna', 'Анна'),
    arrive('boris', 'Борис'),
  ]);
  await befriend(friend, writer);
  const create = async (name: string) => (await writer.session.createRoom(name, 'text', [friend.id])).room.id;
  for (const name of ['Поход', 'Кухня', 'Склад']) await create(name);
  archiveId = await create('Архив');
  friend.close();
  await Promise.all([signIn(anna, 'anna'), signIn(boris, 'boris')]);
});
afterAll(async () => {
  writer?.close();
  await town?.close();
});

/**
 * Gives a locator, not an answer: it matches the target only while that element has the focus.
 * Callers either count it at once or wait for it.
 */
const hasFocus = (target: Locator) => target.and(target.page().locator(':focus'));

/** Presses the key until the target has the focus. Many presses are a fault too. */
async function reach(target: Locator, key: string, atMost = 10): Promise<void> {
  // The focus is checked before each press, so a target that already has it costs none. With
  // atMost 2 there are at most two presses, and the check below then decides.
  for (let presses = 0; presses < atMost && (await hasFocus(target).count()) === 0; presses += 1) {
    await target.page().keyboard.press(key);
  }
  expect(await hasFocus(target).count(), `${target} within ${atMost} × ${key}`).toBe(1);
}

async function pressByKeys(target: Locator, key = 'Tab'): Promise<void> {
  await target.waitFor();
  await reach(target, key);
  await target.page().keyboard.press('Enter');
}

const withMouse = {
  way: 'the mouse',
  choose: (text: string, action: string) => chooseForMessage(anna, text, action),
  press: (target: Locator) => target.click(),
};
const withKeys = {
  way: 'the keyboard alone',
  choose: async (text: string, action: string) => {
    // Walks backwards from the present focus to the message, then along its actions with the right
    // arrow until the named one has the focus, and Enter triggers it.
    await reach(message(anna, text), 'Shift+Tab');
    await pressByKeys(button(message(anna, text), action), 'ArrowRight');
  },
  press: pressByKeys,
};

// Both rows run the same chain: the first test sends first, the edit turns it into second, and the
// later tests look for second. The deletion leaves the room empty again for the next row.
describe.each([
  { ...withMouse, first: 'Выезд в шесть', second: 'Выезд в семь' },
  { ...withKeys, first: 'Сбор у кассы', second: 'Сбор у входа' },
])('with $way, the other side sees at once', ({ choose, press, first, second }) => {
  beforeEach(() => Promise.all([openChat(anna, 'Поход'), phone.openChat(boris, 'Поход')]));

  test('a reaction', async () => {
    await send(anna, first);
    await choose(first, 'Поставить реакцию');
    await press(anna.locator('[data-qel-reaction-option="👍"]'));
    await phone.message(boris, first).locator('[data-qel-reaction-pill="👍"]').waitFor();
  });

  test('an edit', async () => {
    await choose(first, 'Редактировать сообщение');
    await hasFocus(messageField(anna)).waitFor();
    await anna.keyboard.press('Control+A');
    await anna.keyboard.insertText(second);
    await anna.keyboard.press('Enter');
    await phone.message(boris, second).getByText('изм.').waitFor();
    await message(anna, second).getByText('изм.').waitFor();
  });

  test('a pin', async () => {
    await choose(second, 'Закрепить сообщение');
    await boris.locator('[data-qel-m-pinned-banner]').getByText(second).waitFor();
    await button(message(anna, second), 'Открепить сообщение').waitFor();
  });

  test('a deletion, and copies in two other chats', async () => {
    await choose(second, 'Переслать');
    for (const name of ['Кухня', 'Склад']) await press(anna.getByRole('checkbox', { name }));
    await press(button(anna, 'Переслать (2)'));
    await seesToast(anna, 'Сообщение переслано в чаты: 2');
    await anna.getByRole('dialog').waitFor({ state: 'detached' });

    await choose(second, 'Удалить сообщение');
    await sees(anna, 'Сообщение будет безвозвратно удалено для всех участников чата.');
    await press(button(anna, 'Удалить'));
    await phone.message(boris, second).waitFor({ state: 'detached' });
    // The empty-chat text appears only if nothing else is in the room, so no earlier test may
    // leave a message in it.
    await sees(anna, 'Сообщений пока нет. Напишите первым!');

    await button(boris, 'Назад').tap();
    for (const name of ['Кухня', 'Склад']) await phone.room(boris, name).getByText(second).waitFor();
  });
});

test('the actions cover no text, and a screen reader hears who wrote', async () => {
  const { id } = await writer.findsRoom('Поход');
  const plan = 'Выходим с первой электричкой, встречаемся у касс. Тёплые вещи и термос берёт каждый';
  const texts = [`${plan}, Анна.`, 'Так и быть', `${plan}, Борис.`, 'Договорились'];
  await openChat(anna, 'Поход');
  for (const text of texts.slice(0, 2)) await writer.session.sendText(id, text);
  for (const text of texts.slice(2)) await send(anna, text);

  const paragraphs = messages(anna).getByRole('paragraph');
  for (const text of texts) {
    await message(anna, text).hover();
    const bar = await message(anna, text).getByRole('toolbar').boundingBox();
    const covered = await paragraphs.evaluateAll(
      (all, { x, y, width, height }) => {
        const boxes = all.map((paragraph) => [paragraph.textContent, paragraph.getBoundingClientRect()] as const);
        // Two boxes overlap when each begins before the other ends, on both axes. Touching edges
        // don't count: a bar from 100 to 130 leaves a paragraph that starts at 130 uncovered.
        const isUnderBar = (box: DOMRect) =>
          box.left < x + width && box.right > x && box.top < y + height && box.bottom > y;
        return boxes.filter(([, box]) => isUnderBar(box)).map(([words]) => words);
      },
      bar as NonNullable<typeof bar>,
    );
    expect(covered, `under the actions of "${text}"`).toEqual([]);
  }

  expect(await message(anna, 'Так и быть').ariaSnapshot()).toContain('Борис:');
  const own = await message(anna, 'Договорились').ariaSnapshot();
  expect(own).toContain('Вы:');
  expect(own).toMatch(/Прочитано|Отправлено/);
});

test('a chat that opens under the resting mouse shows the actions there', async () => {
  const text = 'Мышь лежит здесь';
  await openChat(anna, 'Поход');
  await send(anna, text);
  await message(anna, text).hover();
  for (const name of ['Кухня', 'Поход']) {
    // Enter on the row changes the chat without moving the mouse, so the list is drawn anew under
    // a pointer that lies still.
    await room(anna, name).press('Enter');
    await anna.getByRole('region', { name }).waitFor();
  }
  await message(anna, text).hover({ position: { x: 9, y: 9 } });
  await message(anna, text).getByRole('toolbar').waitFor({ timeout: 3000 });
});

describe('a chat of 120 messages', () => {
  // The full stop keeps the numbers apart: without it, entry 1 would also match 10 to 19 and 100
  // to 120.
  const line = (number: number) => message(anna, `Запись ${number}.`);
  // A row that isn't drawn gives NaN, which fails every comparison, so a poll goes on instead of
  // taking it for the top of the page.
  const topOf = async (row: Locator) => (await row.boundingBox())?.y ?? Number.NaN;
  const topAtRest = async (row: Locator) => {
    await (await row.elementHandle())?.waitForElementState('stable');
    return topOf(row);
  };
  const rowCount = () => messages(anna).locator('[id^=msg-]').count();

  beforeAll(async () => {
    writer.line.delayMs = 0; // one after the other
    for (let number = 1; number <= 120; number += 1) {
      // The remainder is 10 for 10, 60 and 110, which gives the search below exactly three hits.
      await writer.session.sendText(archiveId, `Запись ${number}.${number % 50 === 10 ? ' Маяк' : ''}`);
    }
  });

  test('is not called empty when its first page fails', async () => {
    await anna.route(/\/messages\?/, (route) => route.abort());
    await room(anna, 'Запись 120.').click();
    await sees(anna, 'Не удалось загрузить сообщения');
    expect(await anna.getByText('Сообщений пока нет').count()).toBe(0);
    // The list also tries again by itself, which would take the button away.
    const page = anna.line.hold('GET /api/rooms/*/messages');
    // The hold is set before the abort is lifted, so a retry in between waits too and the button
    // can still be clicked.
    await anna.unrouteAll();
    await button(anna, 'Повторить').click();
    page.release();
    await line(120).waitFor();
  });

  test('loads older ones without a jump', async () => {
    const older = anna.line.hold('GET /api/rooms/*/messages?*before=*');
    await messages(anna).evaluate((list) => list.scrollTo(0, 0));
    await sees(anna, 'Загрузка ранних сообщений...');
    const before = await topAtRest(line(75));
    older.release();
    await line(21).waitFor();
    // Precision 0 allows less than half a pixel of difference: from 300 a row may come to rest at
    // 300.4, not at 301.
    await expect.poll(() => topOf(line(75))).toBeCloseTo(before, 0);
    // Rows 21 to 120, so the older messages haven't been loaded right down to the first.
    expect(await rowCount()).toBe(100);
  });

  test('is entered, walked and left with a few keys', async () => {
    await button(anna, 'Прокрутить вниз').focus();
    await anna.keyboard.press('Shift+Tab');
    await anna.keyboard.press('End');
    // Two presses are just the way from 120 to 118, so End must have gone to the newest rows.
    await reach(line(118), 'ArrowUp', 2);
    await anna.keyboard.press('Home');
    await line(1).waitFor();
    // Home goes to the oldest row loaded so far, which is 21. Rows 1 to 20 then arrive above it,
    // and the focus must stay.
    await hasFocus(line(21)).waitFor();
    await reach(messageField(anna), 'Tab', 12);
  });

  test('is searched from the newest hit to the oldest', async () => {
    // The counter, the ring with its mark and the place on screen are checked in turn, since a hit
    // may be current before the list has scrolled to it.
    const isCurrent = async (number: number, position: string) => {
      await sees(anna, position);
      await line(number).and(anna.locator('[data-ring="current hit"]')).locator('mark').waitFor();
      const isInSight = async () => (await topOf(line(number))) > 100 && (await topOf(line(number))) < 700;
      await expect.poll(isInSight, { timeout: 20_000 }).toBe(true);
    };
    const before = await topAtRest(line(21));
    await anna.keyboard.press('Control+F');
    await hasFocus(anna.getByRole('search').getByRole('textbox')).waitFor();
    // The search bar takes its room from the top of the list and pushes nothing down.
    await expect.poll(() => topOf(line(21)), { timeout: 20_000 }).toBeCloseTo(before, 0);
    await anna.keyboard.insertText('маяк');
    await isCurrent(110, '3/3');
    await anna.keyboard.press('Shift+Enter');
    await isCurrent(60, '2/3');
    await anna.keyboard.press('Shift+Enter');
    await isCurrent(10, '1/3');
    await reach(line(10), 'Tab');

    const react = button(line(10), 'Поставить реакцию');
    await pressByKeys(react, 'ArrowRight');
    await hasFocus(anna.getByRole('dialog', { name: 'Реакции' })).waitFor();
    await anna.keyboard.press('Escape');
    await hasFocus(react).waitFor();
    // The first Escape closed just the reactions and gave the focus back; the search still stands
    // at its hit until the second one ends it.
    await sees(anna, '1/3');
    await anna.keyboard.press('Escape');
    await messages(anna).locator('mark').first().waitFor({ state: 'detached' });
  });

  test('keeps the focus in the list when its message is deleted', async () => {
    await send(anna, 'Лишнее');
    await button(anna, 'Прокрутить вниз').waitFor({ state: 'detached' });
    await expect.poll(() => topOf(message(anna, 'Лишнее')), { timeout: 20_000 }).toBeLessThan(700);
    await withKeys.choose('Лишнее', 'Удалить сообщение');
    await pressByKeys(button(anna, 'Удалить'));
    await hasFocus(line(120)).waitFor();
  });
});
