/*
 * Plays calls between a desktop page and a phone page against one server, in real time. Setup
 * makes two befriended accounts and two voice rooms, then signs both pages in; these pages live
 * through the whole run, so a test starts from the call state the one before left. Ahead of each
 * test Boris is brought into «Мастерская», and the test then moves Anna and checks what she hears,
 * what she holds open and what Boris sees of her.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { joinVoiceChannel } from './testing/compact';
import {
  countOpen,
  countVoices,
  nameMicrophone,
  readLoudness,
  removeMicrophone,
  shrinkVideo,
  watchDevices,
  writeVoice,
} from './testing/listening';
import { beginAt, button } from './testing/page';
import { openTown, PASSWORD, signIn, type Town } from './testing/people';
import { befriend, register } from './testing/session/person';
import { messageField, openChat, section, send, sidebar } from './testing/wide';

// Two browsers encode sound and pictures in real time, on a machine that has other work too.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

/**
 * Unless told otherwise, expect.poll gives up after one second, which is too short for sound that
 * must first cross a connection.
 */
const PATIENCE = { timeout: 30_000 };
const folder = mkdtempSync(join(tmpdir(), 'qel-calls-'));
let town: Town;
/** At a desktop. */
let anna: Page;
/** On a phone, and never silent. */
let boris: Page;

beforeAll(async () => {
  // The voice has to be on disk before the phone starts, because speakingPhone below is handed its
  // path.
  const voice = join(folder, 'voice.wav');
  writeVoice(voice);
  town = await openTown();
  const [host, guest] = await Promise.all([
    register(town.server, 'anna', { displayName: 'Анна', password: PASSWORD }),
    register(town.server, 'boris', { displayName: 'Борис', password: PASSWORD }),
  ]);
  // These two sessions only prepare data: a friendship, a direct chat, one room for both and one
  // with Anna alone. They are closed before the pages sign in to the same accounts.
  await befriend(host, guest);
  await host.session.openDM(guest.id);
  await host.session.createRoom('Мастерская', 'voice', [guest.id]);
  await host.session.createRoom('Веранда', 'voice', []);
  host.close();
  guest.close();

  [anna, boris] = await Promise.all([town.desktop(), town.speakingPhone(voice)]);
  await Promise.all([signIn(anna, 'anna'), signIn(boris, 'boris')]);
  await Promise.all([anna, boris].map(watchDevices));
  await shrinkVideo(anna);
});
beforeEach(() => beginAt(boris.getByRole('dialog', { name: 'Звонок' }), () => joinVoiceChannel(boris, 'Мастерская')));
afterAll(async () => {
  // If openTown failed, `town` is still unset; the `?.` lets the folder be removed even then.
  await town?.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Without `exact`, a region whose name merely contains this word would match too.
 */
const view = () => anna.getByRole('region', { name: 'Звонок', exact: true });
const timer = () => anna.locator('[data-qel-call-timer]');
/** In the view of the call: the list of calls under it has articles too. */
const card = (page: Page, name: string) =>
  (page === anna ? view() : page.getByRole('dialog', { name: 'Звонок' }))
    .getByRole('article')
    .filter({ hasText: name });
const hears = (people: number) => expect.poll(() => countVoices(anna), PATIENCE).toBe(people);
const opens = (things: number) => expect.poll(() => countOpen(anna), PATIENCE).toBe(things);
/**
 * Turns a clock inside a text into seconds: "REC 1:05" gives 60 * 1 + 5 = 65. A text without a
 * clock gives NaN, which is not at least anything, so `counts` goes on polling until one appears.
 */
const readSeconds = async (shown: Locator) => {
  const [, minutes, seconds] = /(\d+):(\d+)/.exec(await shown.innerText()) ?? [];
  return 60 * Number(minutes) + Number(seconds);
};
const counts = (shown: Locator, seconds: number) =>
  expect.poll(() => readSeconds(shown), PATIENCE).toBeGreaterThanOrEqual(seconds);

/**
 * Needs a chat open whose view offers the join button. It returns once the timer shows, so callers
 * may go straight on to sound and devices.
 */
async function joinCall(): Promise<void> {
  await button(view(), 'Подключиться к голосу').click();
  await timer().waitFor();
}

const meet = () =>
  beginAt(timer(), async () => {
    await openChat(anna, 'Мастерская');
    await joinCall();
  });

it('one tests the chosen microphone, joins by keyboard, and the test ends', async () => {
  await openChat(anna, 'Мастерская');
  await card(anna, 'Борис').waitFor();
  await button(view(), 'Устройства звука').click();
  // The second fake input is picked so that the name read after joining can tell a kept choice
  // from the first device.
  await view().getByLabel('Устройство записи (Микрофон):').selectOption({ label: 'Fake Audio Input 2' });
  await button(view(), 'Прослушать себя').click();
  await view().getByText('Чувствительность микрофона:').waitFor();
  await anna.keyboard.press('Escape');

  await button(view(), 'Подключиться к голосу').press('Enter');
  await view().getByText('Участников в голосе: 2').waitFor();
  await hears(1);
  expect(await nameMicrophone(anna)).toBe('Fake Audio Input 2');
  // Nothing switched the listening test off by hand. A microphone it still held would raise this
  // number above three.
  await opens(3); // one microphone, one connection, one player
  // Joining was done by keyboard, so the focus has to land on a control of the running call.
  await button(view(), 'Микрофон').and(anna.locator(':focus')).waitFor();
});

it('camera and screen go on while another chat is read, and the timer runs on', async () => {
  await meet();
  await button(view(), 'Включить камеру').click();
  await button(view(), 'Демонстрация экрана').click();
  await view().getByText('Анна (Вы) • Ваш экран').waitFor();
  // Two seconds must pass before the view is left, so that the reading after the return can tell a
  // timer that ran on from one that started again.
  await counts(timer(), 2);

  await openChat(anna, 'Борис');
  await anna.getByText('Голос: Мастерская').waitFor();
  await send(anna, 'Слышно хорошо');
  await hears(1);
  // Both tiles on the phone show that Anna's camera and screen still reach Boris while she reads
  // another chat.
  for (const kind of ['camera', 'screen']) await boris.locator(`[data-qel-mobile-video-tile=${kind}]`).waitFor();

  // In a narrow window a mini-app takes the sidebar's place, and the call must stay in sight.
  await section(anna, 'apps').click();
  await button(sidebar(anna), /^Плеер/).click();
  await anna.setViewportSize({ width: 900, height: 800 });
  await anna.getByRole('main').getByText('Звонок: Мастерская').waitFor();
  await anna.setViewportSize({ width: 1280, height: 800 });

  await openChat(anna, 'Веранда');
  await anna.getByText('Вы сейчас подключены к каналу «Мастерская». Участников в «Веранда»: 0.').waitFor();
  await sidebar(anna).getByTitle('Вернуться в звонок').first().click();
  // Read once, without polling: a timer that began anew on return would still be below two.
  expect(await readSeconds(timer())).toBeGreaterThanOrEqual(2);
  await button(view(), 'Остановить демонстрацию экрана').click();
  await button(view(), 'Выключить камеру').click();
  await anna.locator('[data-qel-voice-video-stage]').waitFor({ state: 'detached' });
});

it('a person’s volume applies at once, and a recording is saved when the call ends', async () => {
  await meet();
  const volume = card(anna, 'Борис').getByRole('slider');
  await volume.fill('0');
  await hears(0);
  await volume.fill('100');
  await hears(1);

  await button(view(), 'Запись звонка').click();
  // Lets two seconds be recorded, so that the saved file has sound to measure.
  await counts(view().getByText(/^REC /), 2);
  // The wait for the download starts before the click, since the event could otherwise pass before
  // anyone listens.
  const [file] = await Promise.all([
    anna.waitForEvent('download'),
    button(view(), 'Выйти из голосового канала').click(),
  ]);
  expect(file.suggestedFilename()).toMatch(/^qel-call-Мастерская-\d+\.webm$/);
  await anna.getByText(`Запись звонка сохранена: ${file.suggestedFilename()}`).waitFor();
  expect((await readLoudness(anna, readFileSync(await file.path()), 1))[0]).toBeGreaterThan(0.003);
  // Leaving has to give back the microphone, the connection and the player alike.
  await opens(0);
});

it('deafening mutes, outlives leaving and joining, and gives the microphone back', async () => {
  // Counts on no call running, as the test before ended by leaving: joinCall needs the join
  // button.
  await openChat(anna, 'Мастерская');
  await joinCall();
  await button(view(), 'Звук').click();
  await button(sidebar(anna), 'Отключиться от звонка').click();
  // Boris must lose the old card first. Otherwise the muted mark looked for after the second join
  // could belong to the first one.
  await card(boris, 'Анна').waitFor({ state: 'detached' });
  await joinCall();
  await card(boris, 'Анна').getByTitle('Микрофон выкл').waitFor();
  // Waits for the player before expecting silence: zero voices would also be read while Boris's
  // sound had not arrived yet.
  await anna.locator('audio').waitFor({ state: 'attached' });
  await hears(0);

  await button(view(), 'Звук выкл').click();
  await card(boris, 'Анна').getByTitle('Микрофон выкл').waitFor({ state: 'detached' });
  await hears(1);
  await button(view(), 'Выйти из голосового канала').click();
});

it('without a microphone one listens, and reads why', async () => {
  await openChat(anna, 'Мастерская');
  await removeMicrophone(anna);
  await joinCall();
  const problem = view().getByRole('alert');
  await problem.getByText('вы подключены в режиме прослушивания (слышите всех участников).').waitFor();
  await hears(1);
  // Pressing the muted microphone button tries again and has to replace the first explanation with
  // this shorter one.
  await button(view(), 'Микр. выкл').click();
  await problem.getByText('Нет доступа к микрофону — вы в режиме прослушивания.').waitFor();
  // The page is shared, and the next test expects a call with a microphone and no alert.
  await removeMicrophone(anna, false);
});

it('a chat’s call replaces the other one, covers the chat and gives it back as it was', async () => {
  // The listening call of the test before is still on, and it is the one that the direct call has
  // to end.
  await openChat(anna, 'Борис');
  await messageField(anna).fill('Недописанное');
  await button(anna, 'Голосовой звонок').click();
  await card(boris, 'Анна').waitFor({ state: 'detached' });
  await button(view(), 'Микрофон').waitFor();
  // count does not wait, so it is taken after the microphone button has shown that the new call is
  // up.
  expect(await view().getByRole('alert').count()).toBe(0);

  await button(anna, 'Вернуться к текстовому чату').click();
  await button(anna, 'Активный голосовой звонок — развернуть').click();
  await button(view(), 'Выйти из голосового канала').click();
  await messageField(anna).waitFor();
  expect(await messageField(anna).inputValue()).toBe('Недописанное');
});

it('a join that fails says why in the call view', async () => {
  await openChat(anna, 'Борис');
  // The chat is opened while the server still runs, so that the join alone meets the lost
  // connection.
  await town.server.stop();
  await button(anna, 'Голосовой звонок').click();
  await sidebar(anna).getByText('Подключение...').waitFor();
  await view().getByRole('alert').getByText('Нет подключения к серверу').waitFor();
  await town.server.start();
  // The failed attempt must leave the join button usable: the same view joins once the server is
  // back.
  await joinCall();
});
