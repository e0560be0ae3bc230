/*
 * Takes screenshots of many screens of the app, in one or more themes and at a chosen width. The
 * top-level code runs once, in order: it starts a test server, fills it with accounts,
 * friendships, rooms and messages through sessions, and then launches Chromium. For each theme the
 * loop walks the table of shots, signs in each account when first needed, brings its page to the
 * wanted screen and saves a PNG. A shot that fails is logged, and the run goes on with the next
 * one.
 */
import { mkdirSync } from 'node:fs';
import { chromium, type Page } from 'playwright';
import { findBrowser } from '../scripts/browser.mjs';
import { startTestServer } from '../server/testing';
import { befriend, register } from './session/person';

/**
 * Names of shots, separated by commas. Without this argument no shot is filtered out; a first name
 * of "all" does the same while leaving room for others. So "all,many" takes every shot and also
 * creates the 300 extra rooms below.
 */
const only = process.argv[2]?.split(',');
const themes = (process.argv[3] ?? 'ocean').split(',');
/**
 * Above 500 the pages open without the mobile layout parameter and get a viewport 800 high. The
 * default of 390 gives a touch device of 390 by 844.
 */
const width = Number(process.argv[4] ?? 390);
const OUT = '/tmp/mob/shots';
mkdirSync(OUT, { recursive: true });
/**
 * The devCode here is the text that the "dev-tab" shot types into its code field, so the two must
 * stay equal.
 */
const server = await startTestServer({ page: '/tmp/mob/dist', devCode: 'секрет' } as never);
/**
 * Pairs of username and display name. Their order is a contract: the destructuring below hands out
 * the sessions by position.
 */
const names: [string, string][] = [
  ['marina', 'Марина Ветрова'], ['timur', 'Тимур Саидов'], ['sasha_v', 'Александра Вишневская-Долгорукова-Заболоцкая'],
  ['lev', 'Лев Аронов'], ['vanya', 'Ваня Громов'], ['olga_n', 'Ольга Николаевна'], ['a_very_long_username_never_ends', 'Ян'],
];
const gleb = await register(server, 'gleb', { displayName: 'Глеб Орлов' });
/**
 * Promise.all returns the results in the order of the names, whichever registration ends first.
 */
const people = await Promise.all(names.map(([u, n]) => register(server, u, { displayName: n })));
const [marina, timur, sasha, lev, vanya, olga, yan] = people as [typeof gleb, typeof gleb, typeof gleb, typeof gleb, typeof gleb, typeof gleb, typeof gleb];
// Vanya and Olga are left out here. They stay as one incoming and one outgoing friend request of
// gleb, made further down.
for (const p of [marina, timur, sasha, lev, yan]) await befriend(gleb, p);
await gleb.session.updateProfile({ statusText: 'До Ладоги осталось три дня' });
await marina.session.updateProfile({ statusText: 'Собираю рюкзак. Пишите, если забыла ответить: сеть появляется только на горе, куда я хожу по вечерам' });
const groups = ['Ладога, июль', 'Книжный клуб', 'Очень длинное название группы, которое не помещается ни в какую строку списка'];
const ids: string[] = [];
// Created one after another, so ids keeps the order of groups and ids[0] is the room of groups[0],
// which gets the twelve messages below.
for (const g of groups) ids.push((await gleb.session.createRoom(g, 'text', [marina.id, timur.id])).room.id);
// Yan is a friend too but writes nothing. Only Sasha sends the long text.
for (const p of [marina, timur, sasha, lev]) {
  const dm = await p.session.openDM(gleb.id);
  await p.session.sendText(dm.id, p === sasha ? 'Длинное сообщение о том, как мы поедем в субботу в шесть часов утра с вокзала, и пусть никто не опаздывает' : 'Палатка и горелка у меня');
}
const dmLev = await gleb.session.openDM(lev.id);
await gleb.session.sendText(dmLev.id, 'Тогда в субботу в шесть у вокзала');
await timur.findsRoom(groups[0]!);
for (let i = 0; i < 12; i++) await timur.session.sendText(ids[0]!, `Точка ${i}`);
const saved = await gleb.session.openSavedMessages();
await gleb.session.sendText(saved.id, 'Маршрут по шхерам');
// Happens only when "many" is named outright. Otherwise the shot of that name shows the ordinary
// list.
if (only?.includes('many')) for (let i = 0; i < 300; i++) await gleb.session.createRoom(`Группа ${i}`, 'text', []);
await vanya.session.friendRequest({ targetUsername: 'gleb' });
await gleb.session.friendRequest({ targetUsername: 'olga_n' });
void timur.session.startTyping(ids[0]!);
const nobody = await register(server, 'nobody', { displayName: 'Никто' });
// Only these sessions end here; the accounts stay on the server, and the browser signs in to both
// of them later. The sessions in people stay open until the run is over.
nobody.close(); gleb.close();

const browser = await chromium.launch({ executablePath: findBrowser() });
const device = { viewport: { width, height: width > 500 ? 800 : 844 }, hasTouch: width < 500, isMobile: width < 500, baseURL: server.url, locale: 'ru-RU' };
/**
 * Gives each account its own browser context, so that sign-ins and local storage don't mix. The
 * five-second limit makes a step whose element is absent fail sooner than Playwright's default
 * would.
 */
async function enter(username: string, theme: string): Promise<Page> {
  const context = await browser.newContext(device);
  context.setDefaultTimeout(5000);
  // An init script runs before the page's own scripts on each navigation, so the theme is already
  // stored at the first load and again after each page.goto in the loop.
  await context.addInitScript((t) => localStorage.setItem('qel_app_theme', t), theme);
  const page = await context.newPage();
  page.on('pageerror', (e) => console.log('PAGE ERROR', e.message));
  page.on('console', (m) => ['error', 'warning'].includes(m.type()) && console.log('CONSOLE', m.text()));
  await page.goto(width > 500 ? '/' : '/?layout=mobile');
  await page.locator('form').getByLabel(/@username/).fill(username);
  await page.locator('form').getByRole('textbox', { name: 'Пароль' }).fill('correct horse');
  await page.locator('form [type=submit]').click();
  await page.getByRole('navigation').waitFor();
  await page.waitForTimeout(700);
  return page;
}
const tab = (page: Page, name: string) => page.getByRole('navigation').getByRole('button', { name }).click();
/**
 * A string must match the whole accessible name, a pattern any part of it. The first match is
 * taken, since Playwright refuses to click a locator that matches several elements.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: typeof name === 'string' }).first().click();
/**
 * The third member only brings the page to the wanted state. The loop below takes the picture and
 * resets the page.
 */
type Shot = [name: string, who: string, go: (page: Page) => Promise<unknown>];
const back = (page: Page) => page.evaluate(() => history.back());
/**
 * Shots of one account share a page within a theme, so their order counts: "dev-tab" enters the
 * code and opens the DEV tab, and the two shots after it start from that tab.
 */
const shots: Shot[] = [
  ['chats', 'gleb', async () => {}],
  ['many', 'gleb', async () => {}],
  ['search', 'gleb', async (p) => { await button(p, 'Поиск чатов'); await p.getByPlaceholder(/Поиск по @/).fill('а'); await p.waitForTimeout(600); }],
  ['search-none', 'gleb', async (p) => { await button(p, 'Поиск чатов'); await p.getByPlaceholder(/Поиск по @/).fill('zzz'); await p.waitForTimeout(600); }],
  ['create', 'gleb', async (p) => { await button(p, 'Создать канал'); await p.getByRole('checkbox').nth(2).click(); }],
  ['actions', 'gleb', async (p) => { await p.getByLabel('Меню чата').nth(0).click(); }],
  ['leave', 'gleb', async (p) => { await p.locator('[data-qel-chat-menu-btn]').nth(1).click(); await button(p, /Удалить/); }],
  ['friends', 'gleb', (p) => tab(p, 'Друзья')],
  ['invite', 'gleb', async (p) => { await tab(p, 'Друзья'); await button(p, 'В беседу'); }],
  ['unfriend', 'gleb', async (p) => { await tab(p, 'Друзья'); await button(p, /^Удалить Ал/); }],
  ['card', 'gleb', async (p) => { await tab(p, 'Друзья'); await button(p, /^Марина Ветрова/); }],
  ['card-long', 'gleb', async (p) => { await tab(p, 'Друзья'); await button(p, /^Александра/); }],
  ['profile', 'gleb', (p) => tab(p, 'Профиль')],
  ['customize', 'gleb', async (p) => { await tab(p, 'Профиль'); await button(p, 'Кастомизация профиля'); }],
  ['settings', 'gleb', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); }],
  ['password', 'gleb', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); await button(p, /Сменить пароль/); await p.locator('form[data-qel-change-password-form]').waitFor(); await p.locator('[role=dialog] [type=submit]').click(); }],
  ['themes', 'gleb', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); await button(p, /Темы и фон/); }],
  ['logout', 'gleb', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); await button(p, /Выйти из/); }],
  ['empty-chats', 'nobody', async () => {}],
  ['empty-friends', 'nobody', (p) => tab(p, 'Друзья')],
  ['dev-code', 'nobody', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); for (let i = 0; i < 5; i++) await p.locator('[data-qel-version-badge]').click(); }],
  ['dev-tab', 'lev', async (p) => { await tab(p, 'Профиль'); await p.getByRole('tab', { name: 'Настройки' }).click(); for (let i = 0; i < 5; i++) await p.locator('[data-qel-version-badge]').click(); await p.getByPlaceholder('Секретный код').fill('секрет'); await button(p, 'Активировать'); await p.waitForTimeout(400); await p.screenshot({ path: `${OUT}/dev-settings-${themes[0]}-${width}.png` }); await tab(p, 'DEV'); await p.waitForTimeout(400); }],
  ['dev-password', 'lev', async (p) => { await tab(p, 'DEV'); await p.waitForTimeout(400); await p.locator('[data-qel-dev-password]').first().click(); }],
  ['dev-delete', 'lev', async (p) => { await tab(p, 'DEV'); await p.waitForTimeout(400); await button(p, /^Удалить аккаунт/); }],
];
for (const theme of themes) {
  // Kept for one theme only, because the theme is fixed when the context is made.
  const pages = new Map<string, Page>();
  for (const [name, who, go] of shots) {
    if (only && only[0] !== 'all' && !only.includes(name)) continue;
    try {
      // Signs in at the first shot of an account and reuses the page afterwards. The page is
      // stored only once enter has succeeded, so after a failed sign-in the next shot of that
      // account tries again.
      const page = pages.get(who) ?? (await enter(who, theme));
      pages.set(who, page);
      await go(page);
      await page.waitForTimeout(350);
      await page.screenshot({ path: `${OUT}/${name}-${theme}-${width}.png` });
      // A fresh load closes whatever dialog or tab the shot has opened, so the next one starts
      // from the first screen.
      await page.goto(width > 500 ? '/' : '/?layout=mobile');
      await page.getByRole('navigation').waitFor();
      await page.waitForTimeout(400);
    } catch (error) {
      // Playwright's messages carry a long call log; the first six lines, joined into one, are
      // enough to see which step failed.
      console.log('FAILED', name, (error as Error).message.split('\n').slice(0, 6).join(' | '));
      // Saves the state at the failure under the name the shot would have had. Without a page,
      // when the sign-in itself failed, nothing is saved.
      await pages.get(who)?.screenshot({ path: `${OUT}/${name}-${theme}-${width}.png` });
      await pages.get(who)?.goto('/?layout=mobile');
    }
  }
  // Closing the context closes its page as well and drops its storage, so the next theme signs in
  // anew.
  for (const p of pages.values()) await p.context().close();
}
await browser.close();
for (const p of people) p.close();
await server.close();
// Ends the process even if something still keeps the event loop alive.
process.exit(0);
