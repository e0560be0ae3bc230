/*
 * Drives three phone pages against one server and checks voice calls from end to end: who hears
 * whom, camera and screen tiles, recordings, notices of a call, and what is left after hanging up.
 * The setup makes three accounts over the protocol, befriends the first with the other two,
 * creates one voice room, and only then signs the pages in. The tests share these pages and the
 * server, so a later test starts from whatever an earlier one left, sometimes with a call still
 * going on. Sound and pictures come late on a busy machine, so most checks poll until the wanted
 * state appears.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { OwnUser } from '../protocol/records';
import { createRoom, joinVoiceChannel, openChat, openSettings, room, send, tab } from './testing/compact';
import {
  countOpen,
  countVoices,
  measureGain,
  nameMicrophone,
  readLoudness,
  removeMicrophone,
  shrinkVideo,
  watchDevices,
  writeVoice,
} from './testing/listening';
import { beginAt, button, sees } from './testing/page';
import { openTown, PASSWORD, type PageOnLine, signIn, type Town } from './testing/people';
import { befriend, Person, register } from './testing/session/person';

// Three browsers encode sound and pictures in real time, on a machine that has other work too.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

/**
 * Given to the polls because Vitest's own limit for expect.poll is one second, too short for a
 * call that has to connect first.
 */
const PATIENCE = { timeout: 30_000 };
const folder = mkdtempSync(join(tmpdir(), 'qel-calls-'));
let town: Town;
let anna: PageOnLine;
let boris: Page;
let vera: Page;

beforeAll(async () => {
  const voice = join(folder, 'voice.wav');
  writeVoice(voice);
  town = await openTown();
  // The keys are login names, and their order counts: the page at index 0 below signs in as anna,
  // index 1 as boris, index 2 as vera. Reordering either list alone would put people on the wrong
  // pages.
  const names = { anna: 'Анна', boris: 'Борис', vera: 'Вера' };
  const people = await Promise.all(
    Object.entries(names).map(([name, displayName]) =>
      register(town.server, name, { displayName, password: PASSWORD }),
    ),
  );
  // Promise.all keeps the order of the entries, so the first is anna. She is the one befriended
  // with the other two, while boris and vera stay strangers.
  const [first, ...friends] = people;
  for (const friend of friends) {
    if (!first) break;
    await befriend(first, friend);
    await first.session.openDM(friend.id);
  }
  const invited = friends.map(({ id }) => id);
  await first?.session.createRoom('Мастерская', 'voice', invited);
  // These sessions only prepare the accounts. Left open, they would count as second devices of the
  // same people while the pages are in use.
  for (const person of people) person.close();

  [anna, boris, vera] = await Promise.all([town.speakingPhone(voice), town.speakingPhone(voice), town.phone()]);
  await Promise.all(
    [anna, boris, vera].map(async (page, index) => {
      await signIn(page, Object.keys(names)[index] ?? '');
      await watchDevices(page);
      await shrinkVideo(page);
    }),
  );
});
afterAll(async () => {
  await town?.close();
  rmSync(folder, { recursive: true, force: true });
});

const call = (page: Page) => page.getByRole('dialog', { name: 'Звонок' });
const card = (page: Page, name: string) => call(page).getByRole('article').filter({ hasText: name });
const film = (page: Page, kind: 'camera' | 'screen') => page.locator(`[data-qel-mobile-video-tile=${kind}]`);
/**
 * The number must match exactly, and the poll ends at the first reading that does. With two people
 * in a call it is 1, since nobody's own voice is counted.
 */
const hears = (page: Page, people: number) => expect.poll(() => countVoices(page), PATIENCE).toBe(people);

/** More than one picture has come. */
async function moves(tile: Locator): Promise<void> {
  // The total belongs to one video element and includes dropped frames, so a new element starts
  // again from zero.
  const countFrames = () =>
    tile.locator('video').evaluate((video: HTMLVideoElement) => video.getVideoPlaybackQuality().totalVideoFrames);
  await expect.poll(countFrames, PATIENCE).toBeGreaterThan(3);
}

/** A busy page skips seconds, so a timer is waited for until it shows this many or more. */
async function counts(timer: Locator, seconds: number): Promise<void> {
  // Takes what follows the last colon, so a text ending in 0:04 gives 4. Minutes are ignored,
  // which is enough for the few seconds waited for here.
  const read = async () => Number((await timer.innerText()).split(':').at(-1));
  await expect.poll(read, PATIENCE).toBeGreaterThanOrEqual(seconds);
}

const enter = (page: Page) => joinVoiceChannel(page, 'Мастерская');
/** Where most tests begin: both look at the call that they are in. */
const meet = () => Promise.all([anna, boris].map((page) => beginAt(call(page), () => enter(page))));

it('two people meet in a voice channel, one of them from the notice of the call, and hear each other', async () => {
  await createRoom(anna, 'Веранда', { friends: ['Борис'], voice: true });
  await anna.getByText('В канале пока никого нет').waitFor();
  await anna.locator('[data-qel-voice-lobby-join]').tap();
  await card(anna, 'Анна').waitFor();
  await boris.getByText('Веранда: Анна в голосовом звонке').waitFor();
  await button(boris, 'Все').tap(); // The notice covers nothing.
  // Boris joins from the notice, without ever opening the room, and must still end up in the same
  // call as Anna.
  await button(boris, 'Ответить на звонок').tap();
  await Promise.all([hears(anna, 1), hears(boris, 1)]);
  for (const page of [anna, boris]) await button(page, 'Завершить звонок').tap();
});

it('camera and screen show beside each other, outlive a network gap, and the voice goes on', async () => {
  await meet();
  await button(anna, 'Включить камеру').tap();
  await film(boris, 'camera').filter({ hasText: 'Анна • Камера' }).waitFor();
  await moves(film(boris, 'camera'));
  await button(anna, 'Демонстрация экрана').tap();
  await film(boris, 'screen').filter({ hasText: 'Анна • Экран' }).waitFor();
  await moves(film(boris, 'screen'));
  await hears(boris, 2); // her, and her screen

  // The handle stays bound to this very DOM node, unlike a locator, which would find the new tile
  // after the reconnect.
  const tileBefore = await film(boris, 'screen').elementHandle();
  await town.server.stop();
  await sees(call(boris), 'Подключение...');
  // Read once, without waiting: while the call says that it is connecting, it must not show a
  // quality of the line as well.
  expect(
    await call(boris)
      .getByText(/связь$/)
      .count(),
  ).toBe(0);
  await town.server.start();
  await call(boris)
    .getByText(/связь$/)
    .waitFor();
  // The old tile has to be gone before frames are counted again. Its video has already passed the
  // limit of 3, so it would satisfy the next check without a single new picture. A missing handle
  // gives undefined, which is never false, and the poll fails.
  await expect.poll(() => tileBefore?.evaluate((tile) => tile.isConnected), PATIENCE).toBe(false);
  await Promise.all([moves(film(boris, 'screen')), moves(film(boris, 'camera'))]);
  await button(anna, 'Остановить экран').tap();
  await film(boris, 'screen').waitFor({ state: 'detached' });
  await button(anna, 'Выключить камеру').tap();
  await film(boris, 'camera').waitFor({ state: 'detached' });
  // Down from 2 to 1: the sound of the screen has ended with it, and her voice is still there.
  await hears(boris, 1);
});

it('muting and deafening give back what was before', async () => {
  await meet();
  await button(anna, 'Выключить микрофон').tap();
  await card(boris, 'Анна').getByTitle('Микрофон выкл').waitFor();
  await hears(boris, 0);
  await button(anna, 'Отключить звук').tap();
  await card(boris, 'Анна').getByTitle('Звук выкл').waitFor();
  await hears(anna, 0);
  await button(anna, 'Включить звук').tap();
  await hears(anna, 1);
  // This button exists only while the microphone is off, so the tap also shows that turning the
  // sound back on did not unmute her.
  await button(anna, 'Включить микрофон').tap();
  await hears(boris, 1);
});

it('without a microphone a third person listens and reads so, gets one and is heard, and goes at once', async () => {
  await meet();
  await tab(vera, 'Звонки 1 идущий звонок').waitFor();
  await room(vera, 'Идёт звонок • 2 чел.').waitFor();
  await removeMicrophone(vera);
  await enter(vera);
  await call(vera).getByText('Микрофон недоступен — вы в режиме прослушивания.').waitFor();
  await hears(vera, 2);
  await button(vera, 'Включить микрофон').tap();
  await vera.getByRole('status').getByText('Нет доступа к микрофону — вы в режиме прослушивания').waitFor();

  // The device comes back in the middle of the call. Choosing it in the sheet must be enough to
  // start sending, without leaving and entering again.
  await removeMicrophone(vera, false);
  await button(vera, /^Шумоподавление/).tap(); // her browser only beeps
  await button(vera, 'Выбрать устройство звука').tap();
  await vera.getByRole('radio', { name: 'Микрофон по умолчанию' }).tap();
  await vera.goBack();
  await button(vera, 'Выключить микрофон').waitFor();
  await Promise.all([hears(anna, 2), hears(boris, 2)]);

  await button(vera, 'Завершить звонок').tap();
  await Promise.all([anna, boris].map((page) => card(page, 'Вера').waitFor({ state: 'detached' })));
  await expect.poll(() => countOpen(vera), PATIENCE).toBe(0);
});

it('a recording holds both voices, also when the call ends before it', async () => {
  await meet();
  // Records about two seconds with Anna's microphone on and two more with it off, then ends the
  // recording with the given button. In the second half only Boris speaks, so silence there would
  // mean that the other side is missing from the file.
  const record = async (end: Locator) => {
    await button(anna, 'Запись звонка').tap();
    await counts(anna.getByText(/^REC /), 2);
    await button(anna, 'Выключить микрофон').tap();
    await counts(anna.getByText(/^REC /), 4);
    // The wait for the download starts together with the tap, as the event could otherwise pass
    // before anyone listens.
    const [file] = await Promise.all([anna.waitForEvent('download'), end.tap()]);
    return file;
  };
  const stopped = await record(button(anna, 'Остановить запись'));
  expect(stopped.suggestedFilename()).toMatch(/^qel-call-Мастерская-\d+\.webm$/);
  // The first recording left her muted, and the second one begins by looking for the button that
  // mutes.
  await button(anna, 'Включить микрофон').tap();
  const ended = await record(button(anna, 'Завершить звонок'));
  // When the call itself ends the recording, the file name carries no room name, only the number.
  expect(ended.suggestedFilename()).toMatch(/^qel-call-\d+\.webm$/);
  for (const file of [stopped, ended]) {
    const loudness = await readLoudness(anna, readFileSync(await file.path()), 4);
    for (const part of loudness) expect(part).toBeGreaterThan(0.003);
  }
});

it('chats go on beside a call, and a voice note is not heard in it', async () => {
  await meet();
  await button(anna, 'Свернуть звонок').tap();
  const bar = anna.getByRole('region', { name: 'Звонок' });
  await bar.getByText('В эфире').waitFor();

  await openChat(anna, 'Борис');
  await button(boris, 'Свернуть звонок').tap();
  await openChat(boris, 'Анна');
  await send(boris, 'Слышно хорошо');
  await anna.getByRole('log').getByText('Слышно хорошо').waitFor();

  // Back closes the call screen, not the search that is open under it.
  await button(anna, 'Поиск по сообщениям').tap();
  await bar.getByText('В эфире').tap();
  await call(anna).waitFor();
  await anna.goBack();
  // The search can be closed here only if Back has left it open.
  await button(anna, 'Закрыть поиск').tap();

  await button(anna, 'Записать голосовое сообщение').tap();
  // Opening the recorder mutes her in the call even before the recording begins, and sending the
  // note brings her back on air.
  await bar.getByText('Микрофон выключен').waitFor();
  await button(anna, 'Начать запись').tap();
  await anna
    .getByRole('dialog')
    .getByText(/0:(?!00)\d\d/)
    .waitFor();
  await button(anna, 'Отправить').tap();
  await bar.getByText('В эфире').waitFor();
  await Promise.all([hears(anna, 1), hears(boris, 1)]);
  for (const page of [anna, boris]) await button(page, 'Завершить звонок').tap();
});

it('a person’s volume is kept, and the chosen microphone is the one that is sent', async () => {
  await openSettings(anna);
  await button(anna, /^Звук и тест микрофона/).tap();
  await anna.getByLabel('Микрофон', { exact: true }).selectOption({ label: 'Fake Audio Input 2' });
  await anna.goBack();
  await Promise.all([enter(anna), enter(boris)]);
  expect(await nameMicrophone(anna)).toBe('Fake Audio Input 2');

  const volume = () => card(anna, 'Борис').getByRole('slider');
  // A new poll for each use, because one poll carries one assertion. The first, toBeCloseTo(1, 1),
  // accepts a gain less than 0.05 away from 1.
  const gain = () => expect.poll(() => measureGain(anna), PATIENCE);
  await gain().toBeCloseTo(1, 1);
  await volume().fill('200');
  await gain().toBeGreaterThan(1.7);
  await volume().fill('0');
  await hears(anna, 0);
  await anna.reload();
  await enter(anna);
  expect(await volume().inputValue()).toBe('0');
  // Comes before the check for silence on purpose: once Boris hears her the call is connected, so
  // the 0 that follows comes from the kept volume and not from a line that isn't up yet.
  await hears(boris, 1);
  await hears(anna, 0);
});

it('coming and going leaves nothing behind', async () => {
  await meet();
  await button(anna, 'Завершить звонок').tap();
  // Boris stays in the room, so Anna enters and leaves a call that goes on. The count has to fall
  // to 0 in each round, before the next could hide a leftover.
  for (let round = 0; round < 5; round += 1) {
    await enter(anna);
    await button(anna, 'Завершить звонок').tap();
    await expect.poll(() => countOpen(anna), PATIENCE).toBe(0);
  }
  await card(boris, 'Анна').waitFor({ state: 'detached' });
  await button(boris, 'Завершить звонок').tap();
  await anna.getByText('Сейчас никто не говорит в голосовых комнатах').waitFor();
});

it('a friend who calls again rings: after a declined call, a broken line, and once a dead device has gone', async () => {
  const ringing = button(anna, 'Ответить на звонок');
  const callAnna = async () => {
    await openChat(boris, 'Анна');
    await button(boris, 'Голосовой звонок').tap();
  };
  const hangUp = (page: Page) => button(page, 'Завершить звонок').tap();

  await callAnna();
  await ringing.waitFor();
  await button(anna, 'Закрыть уведомление').tap();
  // The reload takes Boris out of his first call, so what follows is a new call and has to ring
  // although the last one was declined.
  await boris.reload();
  await callAnna();
  await ringing.tap();
  await card(anna, 'Борис').waitFor();

  anna.line.cut();
  await Promise.all([anna, boris].map(hangUp));
  await callAnna();
  // He must be in the call before her line is mended. She then learns of it on her return and not
  // from a live event.
  await call(boris).waitFor();
  anna.line.mend();
  await ringing.waitFor();
  await hangUp(boris);
  await ringing.waitFor({ state: 'detached' });

  const laptop = await Person.arrive(town.server, 'login', 'anna', { password: PASSWORD });
  const { id: roomId } = await laptop.findsRoom('Борис');
  // Like one whose line has broken unnoticed, it is in the call and answers nothing.
  laptop.channel.emit('voice:join', { roomId, user: laptop.state.user as OwnUser });
  await button(boris, 'Ответить на звонок').tap();
  await laptop.until('him', ({ rooms }) => rooms.some(({ voiceParticipants }) => voiceParticipants.length === 2));
  // Her account is already in this call on the laptop, so the phone stays quiet. It rings as soon
  // as the laptop has gone and Boris is left there alone.
  expect(await ringing.isVisible()).toBe(false);
  laptop.close();
  await ringing.waitFor();
  await hangUp(boris);
  await ringing.waitFor({ state: 'detached' });
});

it('a call that is answered during a recording doesn’t get into the note, which waits in its chat', async () => {
  await openChat(anna, 'Борис');
  await button(anna, 'Записать голосовое сообщение').tap();
  await button(anna, 'Начать запись').tap();
  await enter(boris);
  await button(anna, 'Ответить на звонок').tap();
  await button(anna, 'Выключить микрофон').waitFor();
  // Answering ends the recording by itself. The note is neither sent nor lost: it waits in its
  // chat until the call is over.
  await anna.getByText('Идёт запись голоса').waitFor({ state: 'detached' });
  await button(anna, 'Завершить звонок').tap();
  await anna.getByRole('dialog', { name: 'Прослушать перед отправкой' }).waitFor();
});
