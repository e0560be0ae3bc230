/*
 * Tests the AI bot of a voice call with two real browsers and a fake provider of answers and
 * speech. The hooks prepare accounts, a voice room and the bot's configuration through sessions,
 * then bring both pages into the call, muted. The tests run in order and share the call: the bot
 * is called, answers a typed phrase, then a spoken one, survives a failing provider and is
 * removed. The clips counted in each page and the settings of the provider carry over from test to
 * test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { type FakeAiProvider, startFakeAiProvider } from '../server/testing/fakeAiProvider';
import { administrationOf } from '../src/settings/developer/administration';
import { joinVoiceChannel } from './testing/compact';
import { watchDevices, writePhraseWithPause } from './testing/listening';
import { button, sees } from './testing/page';
import { openTown, PASSWORD, signIn, type Town } from './testing/people';
import { befriend, type Person, register } from './testing/session/person';
import { openChat, send } from './testing/wide';

// Two browsers handle sound in real time, on a machine that has other work too.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const PATIENCE = { timeout: 30_000 };
const folder = mkdtempSync(join(tmpdir(), 'qel-voice-bot-'));
let town: Town;
let provider: FakeAiProvider;
let developer: Person;
/** At a desktop, muted. */
let anna: Page;
/** On a phone. Unless muted, he says a phrase every few seconds. */
let boris: Page;

/** The sound files that a page has begun to play. */
declare const clips: HTMLMediaElement[];

/**
 * Must run after the page has loaded and before the bot speaks: the patch and the list live in the
 * window and would be lost with a reload.
 */
function watchClips(page: Page): Promise<void> {
  return page.evaluate(() => {
    Object.assign(window, { clips: [] });
    const { play } = HTMLMediaElement.prototype;
    // A plain function, because this has to be the media element on which play was called.
    HTMLMediaElement.prototype.play = async function () {
      // Waits for the original first, so a play that the browser rejects is never counted.
      await play.call(this);
      if (this.src.startsWith('blob:') && !this.muted && this.volume > 0) clips.push(this);
    };
  });
}

const panel = (page: Page) => page.locator('[data-qel-voice-bot-panel]');
const tile = (page: Page) => page.locator('[data-qel-voice-participant-bot]');
const transcript = (page: Page) => page.locator('[data-qel-voice-bot-transcript]');
/**
 * The count runs from the joining of the call, over all the tests: 1 is the greeting, 2 the answer
 * to the typed phrase, 3 the answer to the spoken one. A clip too many fails as well.
 */
const hasHeard = (page: Page, count: number) =>
  expect.poll(() => page.evaluate(() => clips.length), PATIENCE).toBe(count);
const isSounding = (page: Page) => page.evaluate(() => clips.some(({ paused }) => !paused));
/**
 * The optional letter lets the pattern match both "Включить" and "Выключить", so this flips
 * whatever state there is. Callers have to keep track of it themselves.
 */
const toggleMicrophone = (page: Page) =>
  page
    .getByTitle(/^Вы?ключить микрофон$/)
    .last()
    .click();

async function type(page: Page, phrase: string): Promise<void> {
  await page.locator('[data-qel-voice-bot-prompt-input]').fill(phrase);
  await button(page, 'Отправить фразу боту').click();
  // Returns only when the phrase stands in the transcript.
  await sees(transcript(page), phrase);
}

beforeAll(async () => {
  const phrase = join(folder, 'phrase.wav');
  writePhraseWithPause(phrase, 2);
  [town, provider] = await Promise.all([openTown({ devCode: 'code' }), startFakeAiProvider({ clipSeconds: 0.3 })]);
  const [host, guest] = await Promise.all([
    register(town.server, 'anna', { displayName: 'Анна', password: PASSWORD }),
    register(town.server, 'boris', { displayName: 'Борис', password: PASSWORD }),
  ]);
  // This session stays open to the end, since the last test reads the provider's errors through
  // it. The guest's is closed below.
  developer = host;
  await befriend(host, guest);
  await host.session.openDM(guest.id);
  await host.session.createRoom('Мастерская', 'voice', [guest.id]);
  // The same code with which the town was opened.
  await administrationOf(host.session).activateDev('code');
  await host.device.environment.server.apiFetch('/api/dev/ai-bot/config', provider.settings);
  guest.close();

  [anna, boris] = await Promise.all([town.desktop(), town.speakingPhone(phrase)]);
  await Promise.all([signIn(anna, 'anna'), signIn(boris, 'boris')]);
  // The watchers are in place before anybody joins the call, so no clip is missed.
  await Promise.all([anna, boris].flatMap((page) => [watchDevices(page), watchClips(page)]));
  await openChat(anna, 'Мастерская');
  await Promise.all([button(anna, 'Подключиться к голосу').click(), joinVoiceChannel(boris, 'Мастерская')]);
  await anna.locator('[data-qel-call-timer]').waitFor();
  // Both microphones are muted here. From now on Boris speaks only between two toggles.
  await Promise.all([anna, boris].map(toggleMicrophone));
});
afterAll(async () => {
  developer?.close();
  await Promise.all([town?.close(), provider?.close()]);
  rmSync(folder, { recursive: true, force: true });
});

it('everybody sees the called bot and hears its greeting, without opening anything', async () => {
  await button(anna, 'AI-бот').click();
  await anna.getByLabel('Имя бота').fill('Штурман');
  await button(anna, 'Позвать AI-бота в звонок').click();

  for (const page of [anna, boris]) {
    await hasHeard(page, 1);
    await sees(tile(page), 'Штурман');
    await sees(tile(page), 'Слушает');
  }
});

it('a typed phrase is thought over and answered aloud, also for somebody who reads a chat', async () => {
  // Anna leaves the view of the room but not the call, and must still hear the answer.
  await button(anna, 'Закрыть панель бота').click();
  await openChat(anna, 'Борис');
  await button(boris, 'Настройки AI-бота Штурман').tap({ position: { x: 24, y: 24 } });
  // A clip of 60 seconds can't end by itself in time, so the silence expected below must come from
  // the stop button.
  Object.assign(provider, { answer: 'Сорок два километра. '.repeat(12), clipSeconds: 60 });
  // Holds the provider before the phrase is sent; otherwise "Думает..." could be gone before it is
  // seen.
  const release = provider.hold();

  await type(boris, 'Сколько идти?');
  await sees(panel(boris), 'Думает...');
  release();
  await sees(panel(boris), 'Говорит');
  for (const page of [anna, boris]) await hasHeard(page, 2);

  await button(boris, 'Стоп').tap();
  await sees(panel(boris), 'Слушает');
  // Boris pressed the button, yet the bot has to fall silent at Anna's too.
  await expect.poll(() => isSounding(anna), PATIENCE).toBe(false);
});

it('a spoken phrase is written down and answered, and talking over the bot stops it', async () => {
  await openChat(anna, 'Мастерская');
  await button(anna, 'Настройки AI-бота Штурман').click();
  await button(boris, 'Закрыть').tap();
  provider.only = 'chat';
  const release = provider.hold();
  await toggleMicrophone(boris);
  // The line must begin with the speaker's name and end with the phrase. His recording repeats, so
  // there may be several, and the first is enough.
  await transcript(anna)
    .locator('div', { hasText: /^Борис.*Как дела\?$/ })
    .first()
    .waitFor();

  // Silent until the answer is under way. What he says then is no new question: only his voice can stop the bot.
  await toggleMicrophone(boris);
  provider.heard = '';
  release();
  for (const page of [anna, boris]) await hasHeard(page, 3);
  // Shows that the bot is speaking at this moment; without it the silence checked below could have
  // another cause. The clip length of 60 seconds still holds from the test before.
  expect(await isSounding(anna)).toBe(true);

  await toggleMicrophone(boris);
  await sees(panel(anna), 'Слушает');
  await expect.poll(() => isSounding(anna), PATIENCE).toBe(false);
  // Mutes him again, so that he doesn't talk into the next test.
  await toggleMicrophone(boris);
});

it('a failing provider leaves the bot listening, its reason for developers, and the chat usable', async () => {
  const readReason = async () =>
    (await developer.device.environment.server.apiFetch('/api/dev/ai-bot/status')).lastError;

  for (const failure of ['down', 'nonsense'] as const) {
    // The earlier reason is remembered, so the second failure can't pass with the text the first
    // one left behind. The new reason must be neither absent, nor empty, nor the same.
    const before = await readReason();
    Object.assign(provider, { failure });
    const release = provider.hold();
    await type(anna, `Проверка: ${failure}`);
    await sees(panel(anna), 'Думает...');
    release();
    await sees(panel(anna), 'Слушает');
    expect([undefined, '', before]).not.toContain(await readReason());
  }

  await button(anna, 'Убрать').click();
  // Anna removes the bot, and it has to vanish from Boris's call too.
  await tile(boris).waitFor({ state: 'detached' });
  await openChat(anna, 'Борис');
  await send(anna, 'Бот устал');
});
