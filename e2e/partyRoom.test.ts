/*
 * Takes a desktop host and a phone guest through the life of one party room: invitation, chat,
 * uploads, playback, voice and closing. The tests are one story and need their order, since the
 * first creates the room, later ones use what earlier ones left in it, and the last closes it.
 * What one person does is mostly checked on the other's page, by polling, because it has to travel
 * through the server first. `beforeEach` only brings both pages back to the room, and resets
 * nothing inside it.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { reopenParty } from './testing/apps';
import * as compact from './testing/compact';
import { countOpen, countVoices, watchDevices, writeVoice } from './testing/listening';
import { beginAt, button, sees } from './testing/page';
import { openTown, PASSWORD, signIn, type Town } from './testing/people';
import { befriend, register } from './testing/session/person';
import * as wide from './testing/wide';

// Two browsers encode sound in real time, on a machine that has other work too.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/**
 * Holds the one sound file that serves twice: as Boris's microphone and as the content of the
 * uploaded tracks. `afterAll` deletes the folder.
 */
const folder = mkdtempSync(join(tmpdir(), 'qel-party-'));
const voiceFile = join(folder, 'voice.wav');
let town: Town;
/** The host, at a desktop. */
let anna: Page;
/** The guest, on a phone, and never silent. */
let boris: Page;

/**
 * Finds elements by the presence of a whole attribute name, so `queue-item` doesn't match an
 * element that has only `queue-clear`.
 */
const mark = (page: Page, name: string) => page.locator(`[data-qel-wp-${name}]`);
const poll = <Value>(read: () => Value | Promise<Value>) => expect.poll(read, { timeout: 30_000 });
const openTab = (name: RegExp) => boris.getByRole('tab', { name }).tap();
const member = (page: Page, name: string) => mark(page, 'member').filter({ hasText: name });
/**
 * Reads the queue from top to bottom as it is at that moment, without waiting for anything. After
 * a change it therefore belongs inside `poll`.
 */
const titles = (page: Page) => mark(page, 'queue-item').locator('b').allTextContents();
/**
 * The file is read on each call, and not once at the top, because it is written only in
 * `beforeAll`. The name gets the ending `.wav`, which the queue leaves out: "Утро.wav" is listed
 * as "Утро".
 */
const track = (name: string) => ({ name: `${name}.wav`, mimeType: 'audio/wav', buffer: readFileSync(voiceFile) });
const picker = (page: Page) => page.locator('[data-qel-watch-party-room] input[type=file]');
const storedFiles = () => readdirSync(join(town.server.dataFolder, 'parties'));

beforeAll(async () => {
  // The sound has to be on the disk before the phone that speaks with it is started.
  writeVoice(voiceFile);
  town = await openTown();
  const [host, guest] = await Promise.all([
    register(town.server, 'anna', { displayName: 'Анна', password: PASSWORD }),
    register(town.server, 'boris', { displayName: 'Борис', password: PASSWORD }),
  ]);
  await befriend(host, guest);
  // These two sessions served only to make the accounts and the friendship. From here on Anna and
  // Boris are present through their pages alone.
  host.close();
  guest.close();
  [anna, boris] = await Promise.all([town.desktop(), town.speakingPhone(voiceFile)]);
  await Promise.all([signIn(anna, 'anna'), signIn(boris, 'boris')]);
  await Promise.all([anna, boris].map(watchDevices));
  await wide.section(anna, 'apps').click();
  await compact.openTab(boris, 'Приложения');
  await wide.sidebar(anna).locator('[data-qel-app-card=watch_party]').click();
  await boris.locator('[data-qel-app-card=watch_party]').tap();
});
beforeEach(async () => {
  // Before the first test has created the room there is nothing to return to. Later tests may have
  // left a page on another screen, so both are brought back.
  if (town.server.rows('SELECT id FROM parties').length === 0) return;
  for (const page of [anna, boris]) await beginAt(page.locator('[data-qel-watch-party-room]'), () => reopenParty(page));
});
afterAll(async () => {
  await town?.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a friend is found, invited, and comes in from wherever he is', async () => {
  // Boris leaves the apps tab, so that the invitation has to reach him on an unrelated screen.
  await compact.openTab(boris, 'Друзья');
  await mark(anna, 'create-btn').click();
  // The pressed button has gone: the keyboard goes on in the room.
  await anna.locator(':focus [data-qel-watch-party-room]').waitFor();
  await mark(anna, 'invite-toggle').click();
  // The spaces around the word must not count: the answer quotes it without them.
  await mark(anna, 'invite-search').fill(' никто ');
  await sees(anna, 'Друзей по запросу «никто» не найдено.');
  // Capitals and outer spaces are ignored too, so " БОР " finds "Борис".
  await mark(anna, 'invite-search').fill(' БОР ');
  await button(anna, 'Звать').click();
  await sees(anna, 'Приглашён');

  await boris.getByText('Анна позвал(а) в «Кинозал Анна»').waitFor();
  await button(boris, 'Войти в комнату').tap();
  await sees(anna, 'Внутри');
  await button(mark(anna, 'invite-panel'), 'Закрыть').click();
  await anna.getByText('Приглашение отправлено другу!').waitFor({ state: 'detached' });
});

test('the search for a friend survives a visit to another screen', async () => {
  await mark(anna, 'invite-toggle').click();
  await mark(anna, 'invite-search').fill(' БОР ');
  await button(mark(anna, 'invite-panel'), 'Закрыть').click();
  await wide.sidebar(anna).locator('[data-qel-app-card=player]').click();
  // Once the room has left the page, its input field is gone as well. The text found below must
  // therefore have been kept somewhere else than in the field.
  await anna.locator('[data-qel-watch-party-room]').waitFor({ state: 'detached' });
  await anna.locator('[data-qel-global-wp-open]').click();
  await mark(anna, 'invite-toggle').click();
  expect(await mark(anna, 'invite-search').inputValue()).toBe(' БОР ');
  await button(mark(anna, 'invite-panel'), 'Закрыть').click();
});

test.each([
  { opener: 'header-more-btn', text: 'Выйти из комнаты' },
  { opener: 'invite-toggle', text: 'Пригласить друга в комнату' },
])('on the phone Escape closes $text and stays in the room', async ({ opener, text }) => {
  await mark(boris, opener).tap();
  await sees(boris, text);
  await boris.keyboard.press('Escape');
  await boris.getByText(text).waitFor({ state: 'detached' });
  // The back button of the room is still there, so Escape closed only the upper layer. `count`
  // doesn't wait, which is why the text has to be gone first.
  expect(await mark(boris, 'compact-back').count()).toBe(1);
});

test('a chat line marks the tab of the phone, whose draft survives the other tabs', async () => {
  await openTab(/^Чат/);
  // The draft is typed now and sent only near the end, after two changes of tab, a message from
  // Anna and a smaller window.
  await mark(boris, 'chat-input').fill('Уже иду');
  await openTab(/^Плеер/);
  await mark(anna, 'chat-input').fill('Начинаем?');
  await mark(anna, 'chat-input').press('Enter');
  await boris.getByLabel('Новые сообщения').waitFor();
  await openTab(/^Чат/);
  await sees(boris, 'Начинаем?');
  // Opening the chat counts as reading it, so the mark has to go from the tab.
  await boris.getByLabel('Новые сообщения').waitFor({ state: 'detached' });
  const size = boris.viewportSize();
  await boris.setViewportSize({ width: 320, height: 250 }); // above the keyboard of a small phone
  const field = await mark(boris, 'chat-input').boundingBox();
  // An invisible field has no box, and the `null` then fails the comparison instead of passing it.
  expect(field && field.y + field.height).toBeLessThanOrEqual(250);
  await mark(boris, 'chat-send').tap();
  await sees(anna, 'Уже иду');
  // The page is shared with the tests below, which need the phone's usual size again.
  if (size) await boris.setViewportSize(size);
  await openTab(/^Плеер/);
});

test('whoever may not add anything to the empty queue is not asked to', async () => {
  // `exact` matters: a guest who may add something reads a longer sentence that begins with the
  // same words, and that one must not be counted. Hence 2 under the host's mode, and 0 without it.
  const bareTexts = () => boris.getByText('Очередь пуста', { exact: true }).count();
  await mark(anna, 'host-mode-toggle').click();
  await poll(bareTexts).toBe(2);
  // By its new name: a press before the mode has come back to her would only repeat it.
  await button(anna, 'Режим: Только хост').click();
  await poll(bareTexts).toBe(0);
});

test('of three uploads the second is refused, and "Отмена" cancels the next ones', async () => {
  // The name and the type claim a sound, and only the bytes are plain text. The refusal can
  // therefore come only from a look at the content.
  const fake = { ...track('Письмо'), buffer: Buffer.from('Это не музыка') };
  await picker(boris).setInputFiles([track('Утро'), fake, track('Вечер')]);
  // The refused file stands in the middle, so the arrival of "Вечер" shows that an error doesn't
  // stop the rest of the batch.
  for (const page of [anna, boris]) await poll(() => titles(page)).toEqual(['Утро', 'Вечер']);
  await sees(boris, 'Файл «Письмо.wav» — не аудио и не видео');

  // The last track is "Вечер". It has nothing below it, so only the way up is open, and one step
  // turns ["Утро", "Вечер"] into ["Вечер", "Утро"].
  await button(boris, 'Действия с треком').last().tap();
  expect(await button(boris, 'Вниз').isDisabled()).toBe(true);
  await button(boris, 'Вверх').tap();
  await poll(() => titles(anna)).toEqual(['Вечер', 'Утро']);

  await anna.route('**/upload', () => undefined, { times: 1 }); // the first file never gets through
  await picker(anna).setInputFiles([track('Полдень'), track('Полночь')]);
  await button(mark(anna, 'upload-progress').filter({ hasText: 'Полдень.wav' }), 'Отмена').click();
  await sees(anna, 'Загрузка файла отменена');
  // The route held back only one request. Had the button cancelled just "Полдень", the upload of
  // "Полночь" would have been free to go through and lengthen the list.
  expect(await titles(anna)).toEqual(['Вечер', 'Утро']);
  await anna.unrouteAll();

  await mark(anna, 'queue-clear').click();
  await anna.locator('[data-qel-confirm-accept]').click();
  // Leaves an empty queue, on which the next test's exact list of titles depends.
  await sees(boris, 'Очередь (0)');
});

test('three short tracks play through in order', async () => {
  // The tracks are so short that polling from outside could miss one, so an observer inside the
  // page writes down each new title. It is set up before the upload, or the first title might be
  // lost. The handle points at the live array, and each `jsonValue` copies what it holds by then.
  const shown = await boris.evaluateHandle(() => {
    const shown: string[] = [];
    new MutationObserver(() => {
      const title = document.querySelector('[data-qel-wp-queue-item][aria-current] b')?.textContent;
      // The observer fires on many unrelated changes while the same track plays. Comparing with
      // the last entry keeps one entry for one track.
      if (title && title !== shown.at(-1)) shown.push(title);
    }).observe(document.body, { subtree: true, childList: true, attributes: true });
    return shown;
  });
  await picker(anna).setInputFiles(['Раз', 'Два', 'Три'].map(track));
  await poll(() => shown.jsonValue()).toEqual(['Раз', 'Два', 'Три']);
});

test('under "Только хост" the guest asks for a pause, and the host grants it', async () => {
  // The button is named after what it would do, so "Пауза" means that music is playing.
  const isPlaying = async () => (await mark(boris, 'play-btn').getAttribute('aria-label')) === 'Пауза';
  // With repeat, only a pause can stop the music.
  await button(anna, 'Повтор: off').click();
  await anna.getByRole('button', { name: /^Повтор/, pressed: true }).waitFor();
  await mark(anna, 'host-mode-toggle').click();
  await boris.getByLabel('Режим: Только хост').waitFor();
  // The three tracks of the previous test are still in the queue, and a click on one starts it.
  await mark(anna, 'queue-item').getByText('Раз').click();
  await poll(isPlaying).toBe(true);
  // Both counts are taken at once, without waiting. They are reliable only because the host's mode
  // has already reached Boris above.
  expect(await mark(boris, 'url-input').or(mark(boris, 'queue-clear')).count()).toBe(0);
  expect(await mark(boris, 'queue-item').getByRole('button', { disabled: false }).count()).toBe(0);

  await mark(boris, 'request-pause-btn').tap();
  await sees(anna, 'Запросов паузы: 1');
  await anna.getByTitle('Поставить паузу по запросу Борис').click();
  await poll(isPlaying).toBe(false);
  await mark(anna, 'pause-req-btn').waitFor({ state: 'detached' });
});

test('both hear each other, also after a cut connection', async () => {
  await openTab(/^Голос/);
  for (const page of [anna, boris]) await mark(page, 'voice-join').click();
  // Anna's microphone only beeps, which the suppression would remove.
  await button(anna, 'Шумодав').click();
  // One voice each is exactly the other person: 0 would mean silence, and 2 an old connection that
  // stayed beside the new one.
  const hearEachOther = () => Promise.all([anna, boris].map((page) => poll(() => countVoices(page)).toBe(1)));
  await hearEachOther();
  await member(anna, 'Борис').getByText('говорит').waitFor();

  // The gap may be shorter than the pause between two looks.
  const gap = await mark(anna, 'lobby').evaluateHandle((panel) => {
    // An object and not a bare boolean, because the handle must show later changes. The observer
    // has to be in place before the connections are cut.
    const gap = { isShown: false };
    new MutationObserver(() => {
      gap.isShown ||= panel.textContent.includes('Подключение...');
    }).observe(panel, { subtree: true, childList: true });
    return gap;
  });
  town.server.dropConnections();
  await poll(() => gap.jsonValue()).toEqual({ isShown: true });
  // The button for joining is gone again on both pages without a press, so they came back into the
  // voice by themselves.
  await Promise.all([anna, boris].map((page) => mark(page, 'voice-join').waitFor({ state: 'detached' })));
  await hearEachOther();

  // Anna turns down Boris for herself, so it is her own count that falls to 0.
  await member(anna, 'Борис').getByRole('slider').fill('0');
  await poll(() => countVoices(anna)).toBe(0);
  // Boris stays like this, and the next test relies on it: his banner must show no microphone.
  await mark(boris, 'voice-deafen').tap();
  await member(anna, 'Борис').getByText('без звука').waitFor();
});

test('away from the party, its banner shows a microphone that is on, and no muted one', async () => {
  await beginAt(mark(anna, 'voice-leave'), () => mark(anna, 'voice-join').click());
  const microphone = (page: Page) => page.getByRole('img', { name: /^Микрофон включён/ });
  await wide.section(anna, 'chats').click();
  await microphone(anna).waitFor();
  await anna.locator('[data-qel-global-wp-open]').click();

  await mark(boris, 'compact-back').tap();
  // The banner must be there before the count below, which doesn't wait and would also find 0 on a
  // page that has not drawn it yet.
  await mark(boris, 'mini-banner').waitFor();
  expect(await microphone(boris).count()).toBe(0);
  await mark(boris, 'banner-open').tap();
});

test('closing tells the guest, ends the voice and removes the files', async () => {
  // Makes sure that files of the earlier uploads exist. Otherwise the empty folder at the end
  // would say nothing about closing.
  expect(storedFiles().length).toBeGreaterThanOrEqual(3);
  await mark(anna, 'close-room').click();
  await sees(anna, 'Закрыть комнату?');
  await button(anna, 'Закрыть комнату').click();
  await sees(boris, 'Комната была закрыта хостом');
  await poll(storedFiles).toEqual([]);
  await poll(() => Promise.all([anna, boris].map(countOpen))).toEqual([0, 0]);
});
