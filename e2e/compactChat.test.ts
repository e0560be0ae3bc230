/*
 * Leads two phone pages and a third person without a screen through the life of a chat:
 * friendship, messages and what can be done with them, files, recorded notes, groups, polls,
 * search, long histories and texts written offline. Most steps act on one side and wait for the
 * result on the other, so the way through the server is tested too. The tests build on each other:
 * the friendship from the first one opens the chats that meet() goes to, and the group created
 * midway carries the searches and the long history. They must run in order, and each has to leave
 * the pages usable for the next.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  acceptFriendship,
  attach,
  chooseForMessage,
  createRoom,
  message,
  messageField,
  messageMenu,
  messages,
  openChat,
  openTab,
  requestFriendship,
  room,
  send,
  tab,
} from './testing/compact';
import { button, seesToast } from './testing/page';
import { openTown, register, type Town } from './testing/people';
import { type Person, register as registerSession } from './testing/session/person';
import { hold, swipe } from './testing/touch';

const MIB = 1024 ** 2;
/**
 * Made when the module loads and removed after the last test. It holds the files that the pages
 * attach, as these are given by path.
 */
const files = mkdtempSync(join(tmpdir(), 'qel-files-'));
let town: Town;
let anna: Page;
let boris: Page;
/** She has no screen: only her messages matter. */
let vera: Person;

beforeAll(async () => {
  town = await openTown();
  [anna, boris, vera] = await Promise.all([town.phone(), town.phone(), registerSession(town.server, 'vera')]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
});
afterAll(async () => {
  // The setup may fail before either of these exists, and the cleanup must still reach the folder.
  vera?.close();
  await town?.close();
  rmSync(files, { recursive: true, force: true });
});

const meet = () => Promise.all([openChat(anna, 'Борис'), openChat(boris, 'Анна')]);

function keep(name: string, bytes: Buffer): string {
  const path = join(files, name);
  writeFileSync(path, bytes);
  return path;
}

test('two strangers become friends and write to each other', async () => {
  await requestFriendship(anna, 'boris');
  await acceptFriendship(boris, 'anna');
  await button(boris, 'Чат').tap();
  await boris.getByText('Сообщений пока нет').waitFor();
  await send(boris, 'Привет!');
  // The match is exact because a read message shows two ticks, which contain one. Anna hasn't
  // opened the chat yet, so a single tick is right here.
  await message(boris, 'Привет!').getByText('✓', { exact: true }).waitFor();

  await openTab(anna, 'Чаты');
  await room(anna, 'Борис').getByText('1 непрочитанное').waitFor();
  // Opening the chat is what marks the message as read, and Boris sees the second tick without
  // doing anything.
  await room(anna, 'Борис').tap();
  await message(boris, 'Привет!').getByText('✓✓').waitFor();
  // It shows only for a moment.
  await Promise.all([boris.getByText('печатает').waitFor(), messageField(anna).pressSequentially('Ой')]);
  await send(anna, 'И тебе привет');
  await message(boris, 'И тебе привет').waitFor();
});

test('whatever a held message offers shows on the other side at once', async () => {
  await meet();
  await chooseForMessage(anna, 'Привет!', /^Ответить/);
  await send(anna, 'Как дела?');
  await message(boris, 'Как дела?').getByRole('button', { name: 'Борис Привет!' }).waitFor();

  // Escape ends the edit and leaves the chat open.
  await chooseForMessage(anna, 'Как дела?', /^Редактировать/);
  await button(anna, 'Сохранить изменения').waitFor();
  await anna.keyboard.press('Escape');
  await button(anna, 'Сохранить изменения').waitFor({ state: 'detached' });
  // Choosing from the menu again also proves that Escape has left the chat itself open.
  await chooseForMessage(anna, 'Как дела?', /^Редактировать/);
  await messageField(anna).fill('Как поход?');
  await button(anna, 'Сохранить изменения').tap();
  await message(boris, 'Как поход?').getByText('изм.').waitFor();

  await chooseForMessage(boris, 'Как поход?', '🔥');
  await message(anna, 'Как поход?').getByRole('button', { name: '🔥 1' }).waitFor();

  await chooseForMessage(anna, 'Как поход?', /^Закрепить/);
  await boris.locator('[data-qel-m-pinned-banner]').getByText('Как поход?').waitFor();
  // Boris takes down what Anna pinned: the pin belongs to the chat and not to the person who set
  // it.
  await button(boris, 'Открепить сообщение').tap();
  await anna.locator('[data-qel-m-pinned-banner]').waitFor({ state: 'detached' });

  await send(anna, 'Лишнее');
  // Boris must have the message first. Otherwise the wait for its absence would be over before it
  // had ever arrived.
  await message(boris, 'Лишнее').waitFor();
  await chooseForMessage(anna, 'Лишнее', /^Удалить/);
  await message(boris, 'Лишнее').waitFor({ state: 'detached' });
});

test('on a turned phone Enter begins a line, and the open keyboard leaves the field whole', async () => {
  await meet();
  const upright = anna.viewportSize();
  await anna.setViewportSize({ width: 844, height: 390 });
  await anna.locator('[data-qel-m-gesture-hint]').waitFor();
  await messageField(anna).fill('Раз');
  await messageField(anna).press('Enter');
  // Playwright types each line break as a press of Enter, so a field that sends on Enter would
  // lose its text here.
  await messageField(anna).pressSequentially('два\nтри\nчетыре');
  expect(await messageField(anna).inputValue()).toBe('Раз\nдва\nтри\nчетыре');

  // The window is made as low as an open keyboard would leave it.
  for (const height of [190, 120]) {
    await anna.setViewportSize({ width: 844, height });
    // Probes two points, 20 pixels from the left edge and one pixel inside the top and the bottom.
    // Each must hit the field itself, so a bar lying over either edge fails the check. A field
    // from 60 to 110 is 50 high and passes, one from 80 to 110 is too low. Comparing innerHeight
    // makes sure that the new size has taken effect.
    const isWhole = () =>
      messageField(anna).evaluate((field, windowHeight) => {
        const { left, top, bottom } = field.getBoundingClientRect();
        const isOnTop = [top + 1, bottom - 1].every((edge) => document.elementFromPoint(left + 20, edge) === field);
        return innerHeight === windowHeight && top >= 0 && bottom - top > 40 && isOnTop;
      }, height);
    await expect.poll(isWhole).toBe(true);
  }
  // Unsent texts are kept for their chat, so this one would turn up in later tests.
  await messageField(anna).fill('');
  if (upright) await anna.setViewportSize(upright);
});

test('a swipe answers, but only one that goes far enough', async () => {
  await meet();
  await swipe(message(boris, 'И тебе привет'), 20, 60, 30);
  await swipe(message(boris, 'И тебе привет'), -20, -60);
  await boris.getByText('Ответ для Анна').waitFor();
  // Takes the quote away again, so that nothing Boris sends later goes out as an answer.
  await button(boris, 'Отменить ответ').tap();
  await boris.getByText('Ответ для').waitFor({ state: 'detached' });
});

test('photos go with one caption and are leafed through; a large film waits for a tap; a document arrives whole', async () => {
  await meet();
  // A screenshot is a real picture without a file to keep in the project. Both photos have the
  // same bytes, so only their names tell them apart.
  const picture = await anna.locator('main').screenshot();
  await attach(anna, /^Фото или видео/, [keep('озеро.png', picture), keep('лес.png', picture)]);
  await anna.getByPlaceholder('Подпись...').fill('Наш лагерь');
  await button(anna, 'Отправить (2)').tap();
  await seesToast(anna, 'Отправлено файлов: 2');
  // The viewer shows the photos that are there when it opens.
  await messages(boris).getByAltText('лес.png').waitFor();
  await message(boris, 'Наш лагерь').getByAltText('озеро.png').tap();
  // The dialog is named after the photo it shows. This locator stops matching once the swipe has
  // moved on to the next one.
  const viewer = boris.getByRole('dialog', { name: 'озеро.png' });
  await swipe(viewer.getByRole('img'), -40, -160);
  await boris.getByRole('dialog', { name: 'лес.png' }).waitFor();
  await boris.goBack();

  const film = await recordFilm(anna);
  await attach(anna, /^Фото или видео/, [keep('поход.webm', padFilm(film, 30 * MIB))]);
  await button(anna, 'Отправить (1)').tap();
  // The film has to offer itself for loading and not start by itself. After the tap the video
  // reports a width of 0 until its header is read, then 64, the width of the canvas it was
  // recorded from.
  await button(boris, /поход\.webm.*Нажмите, чтобы загрузить/).tap();
  // Thirty megabytes, on a machine that has other work too.
  await expect
    .poll(() => boris.locator('video').evaluate((video: HTMLVideoElement) => video.videoWidth), { timeout: 60_000 })
    .toBe(64);

  // Random bytes make any lost, added or changed piece visible when the download is compared.
  const text = randomBytes(300_000);
  await attach(anna, /^Файл или документ/, [keep('маршрут.pdf', text)]);
  await button(anna, 'Отправить (1)').tap();
  const [saved] = await Promise.all([boris.waitForEvent('download'), button(boris, /маршрут\.pdf.*Скачать/).tap()]);
  expect(saved.suggestedFilename()).toBe('маршрут.pdf');
  expect(readFileSync(await saved.path()).equals(text)).toBe(true);
});

/** A real one, for a moment. */
async function recordFilm(page: Page): Promise<Buffer> {
  const bytes = await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    canvas.width = 64;
    canvas.height = 48;
    const surface = canvas.getContext('2d');
    const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' });
    const parts: Blob[] = [];
    // Set up before the recording starts. The stop event comes after the last piece of data, so
    // once this resolves the parts are complete.
    const end = new Promise((resolve) => {
      recorder.onstop = resolve;
    });
    recorder.ondataavailable = ({ data }) => {
      parts.push(data);
      // The first piece that isn't empty is enough. Stopping makes the recorder deliver what
      // remains once more, and the check of the state keeps that last piece from calling stop
      // again, which would throw.
      if (data.size > 0 && recorder.state === 'recording') recorder.stop();
    };
    recorder.start(100);
    // A canvas stream yields a new picture only when something is drawn, so the drawing goes on
    // until the recorder has stopped.
    const drawing = setInterval(() => surface?.fillRect(0, 0, 64 * Math.random(), 48), 20);
    await end;
    clearInterval(drawing);
    // The result has to be serialized on its way from the page to the test. A Blob would not
    // survive that, but a list of numbers does.
    return [...new Uint8Array(await new Blob(parts).arrayBuffer())];
  });
  return Buffer.from(bytes);
}

/** Players skip a "Void" element. */
function padFilm(film: Buffer, size: number): Buffer {
  const head = Buffer.from([0xec, 0x01, 0, 0, 0, 0, 0, 0, 0]);
  // Writes the length into the last four of the nine bytes, highest first: 30 MiB is 31457280,
  // which becomes 01 e0 00 00. A size that needs more than 32 bits makes this call throw.
  head.writeUInt32BE(size, 5);
  return Buffer.concat([film, head, Buffer.alloc(size)]);
}

test('notes are recorded, heard and seen; a voice plays on outside of its chat', async () => {
  await meet();
  const recorder = anna.getByRole('dialog');
  for (const kind of ['Записать видео-кружочек', 'Записать голосовое сообщение']) {
    await button(anna, kind).tap();
    await button(anna, 'Начать запись').tap();
    // The pattern refuses 0:00 and 0:01, so a note is at least two seconds long by the recorder's
    // own clock.
    await recorder.getByText(/0:(?!0[01])\d\d/).waitFor();
    await button(anna, 'Отправить').tap();
  }
  await button(boris, 'Воспроизвести видеокружочек').tap();
  await boris.getByTitle('Не просмотрено').waitFor({ state: 'detached' });
  await button(boris, 'Воспроизвести').tap();
  await messages(anna).getByText('Прослушано', { exact: true }).waitFor();
  await hold(button(boris, /видеокружоч/), messageMenu(boris));
  // The first step back closes only the menu. The chat stays, and its own button is needed to
  // leave it.
  await boris.goBack();
  await messageMenu(boris).waitFor({ state: 'detached' });
  await button(boris, 'Назад').tap();
  await boris.locator('[data-qel-voice-mini-player]').getByText('Анна').waitFor();

  // With music, two bars push the header down, and the notice of a call still leaves it free.
  await openTab(boris, 'Приложения');
  await boris.locator('[data-qel-app-card=player]').tap();
  await boris.locator('[data-qel-dev-player-load-demo]').tap();
  await openChat(boris, 'Анна');
  await button(anna, 'Голосовой звонок').tap();
  await boris.getByText('Анна в голосовом звонке').waitFor();
  // A trial makes all the checks of a tap, including whether something covers the button, but
  // doesn't tap. The notice of the call is on the screen at this moment, which is the case that
  // matters.
  await button(boris, 'Профиль Анна').tap({ trial: true });
  await button(anna, 'Завершить звонок').tap();
  for (const bar of ['voice-mini-player', 'player-mini-banner'])
    await button(boris.locator(`[data-qel-${bar}]`), 'Закрыть плеер').tap();
});

test('a group with a friend; who is invited later reads what comes after', async () => {
  await createRoom(anna, 'Поход', { friends: ['Борис'] });
  await seesToast(anna, 'Канал создан');
  await send(anna, 'Только для двоих');
  await openChat(boris, 'Поход');
  await message(boris, 'Только для двоих').getByText('Анна').waitFor();

  await vera.session.friendRequest({ targetUsername: 'anna' });
  await anna.evaluate(() => history.back());
  await acceptFriendship(anna, 'vera');
  await openChat(anna, 'Поход');
  await button(anna, /^Поход/).tap();
  await button(anna, 'Пригласить друга в беседу').tap();
  // Vera has no page here, so her name in the list is her login. She can be invited only because
  // the friendship was accepted just before.
  await button(anna, /vera.*Пригласить/).tap();
  await seesToast(anna, 'Друг @vera добавлен в беседу');
  await anna.getByText('Участники (3)').first().waitFor();
  await anna.goBack();
  await send(anna, 'Теперь нас трое');
  const { id } = await vera.findsRoom('Поход');
  await vera.opens(id);
  await vera.until('the newest message', () => vera.texts().at(-1) === 'Теперь нас трое');
});

test('a message is forwarded to two chats, a poll is voted on and closed', async () => {
  await Promise.all([openChat(anna, 'Поход'), openChat(boris, 'Поход')]);
  await chooseForMessage(anna, 'Теперь нас трое', /^Переслать/);
  const dialog = anna.getByRole('dialog', { name: 'Переслать сообщение' });
  await dialog.getByRole('checkbox', { name: /Борис/ }).tap();
  await dialog.getByRole('checkbox', { name: /Поход/ }).tap();
  await button(dialog, 'Переслать (2)').tap();
  await seesToast(anna, 'Переслано в 2 чата(ов)');
  // Boris has the group open, so what he sees is the copy that went there, marked with the name of
  // its first author.
  await message(boris, 'Переслано от Анна').waitFor();

  await button(anna, 'Прикрепить фото, файл или опрос').tap();
  await button(anna, /^Опрос/).tap();
  await anna.getByLabel('Вопрос').fill('Где ночуем?');
  await anna.getByLabel('Вариант 1').fill('В лесу');
  await anna.getByLabel('Вариант 2').fill('У озера');
  await button(anna, 'Создать опрос').tap();
  await button(message(anna, 'Где ночуем?'), /В лесу/).tap();
  await button(message(boris, 'Где ночуем?'), /В лесу/).tap();
  // Two votes, one from each page, so Anna's view counts the one that came over the network as
  // well as her own.
  await message(anna, 'Где ночуем?').getByText('Всего голосов: 2').waitFor();
  await button(message(anna, 'Где ночуем?'), 'Закрыть опрос').tap();
  await message(boris, 'Где ночуем?').getByText('Опрос закрыт').waitFor();
});

test('a long chat opens at its end, and older messages come without a jump', async () => {
  const { id } = await vera.findsRoom('Поход');
  await openTab(anna, 'Чаты');
  // The full stop keeps the names apart: "Точка 13" is part of "Точка 130.", but "Точка 13." is
  // not.
  const points = Array.from({ length: 130 }, (_, index) => `Точка ${index + 1}.`);
  // Ten rounds of thirteen. The next round waits until the last has been accepted, so messages of
  // different rounds can't change places.
  for (let sent = 0; sent < points.length; sent += 13) {
    await Promise.all(points.slice(sent, sent + 13).map((text) => vera.session.sendText(id, text)));
  }
  await room(anna, 'Поход').tap();
  await message(anna, 'Точка 130.').waitFor();
  // The distance between the visible part and the end of the list: with a height of 5000, scrolled
  // by 4400 and 600 visible, it is 0. Less than 2 is accepted, as positions may be fractions of a
  // pixel.
  const fromEnd = () => messages(anna).evaluate((list) => list.scrollHeight - list.scrollTop - list.clientHeight);
  await expect.poll(async () => Math.abs(await fromEnd())).toBeLessThan(2);
  // The rows above get their heights in the frame after the first.
  await anna.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');

  // At once: a moment later the older ones may be there already.
  const before = await message(anna, 'Точка 83.').evaluate((row) => {
    row.closest('[role=log]')?.scrollTo(0, 70);
    return row.getBoundingClientRect().top;
  });
  // Only attached, as this older row comes in above the visible part.
  await message(anna, 'Точка 32.').waitFor({ state: 'attached' });
  await anna.evaluate(() => new Promise(requestAnimationFrame));
  // The same row is measured again. Rows added above it would push it down by their whole height
  // unless the list scrolled by as much.
  const after = await message(anna, 'Точка 83.').evaluate((row) => row.getBoundingClientRect().top);
  expect(Math.abs(after - before)).toBeLessThan(2);

  // Anna is far from the end now, so the new message must be counted on the button and must not
  // pull her down.
  await vera.session.sendText(id, 'Пришли');
  const down = button(anna, 'Прокрутить вниз');
  await down.getByText('1 новое').waitFor();
  await down.tap();
  await down.waitFor({ state: 'detached' });
  await expect.poll(fromEnd).toBeLessThan(2);
});

test('a search begins with the newest message and goes around', async () => {
  await openChat(anna, 'Поход');
  const { id } = await vera.findsRoom('Поход');
  // Sent one after another, because the numbering of the matches below depends on their order.
  for (const text of ['Костёр', 'Дров для костра нет', 'КОСТЁР!']) await vera.session.sendText(id, text);
  await button(anna, 'Поиск по сообщениям').tap();
  // The spaces around the word and its case must not matter: all three messages match. The search
  // starts at 3/3, the newest, and the next step goes around to 1/3.
  await anna.getByPlaceholder('Поиск в сообщениях...').fill(' кост ');
  await anna.getByText('3/3').waitFor();
  await button(anna, 'Следующее совпадение').tap();
  await anna.getByText('1/3').waitFor();
  // The highlighted piece keeps the letters of the message and not those of the query.
  expect(await message(anna, 'Костёр').first().locator('mark').textContent()).toBe('Кост');
  await anna.goBack();
  await anna.getByPlaceholder('Поиск в сообщениях...').waitFor({ state: 'detached' });
  await messages(anna).locator('mark').first().waitFor({ state: 'detached' });
  // The focus has to return to the button that opened the search, which matters to whoever uses a
  // keyboard or a screen reader.
  await button(anna, 'Поиск по сообщениям').and(anna.locator(':focus')).waitFor();
});

test('above the keyboard of a small phone there is room for what a search found, and it takes a tap', async () => {
  await openChat(anna, 'Поход');
  const upright = anna.viewportSize();
  await button(anna, 'Поиск по сообщениям').tap();
  await anna.setViewportSize({ width: 320, height: 300 });
  await anna.getByPlaceholder('Поиск в сообщениях...').fill('дров');
  const isInSight = () =>
    messages(anna)
      .locator('mark')
      .evaluate((found) => {
        // Looks at a point 4 pixels into the match, at half its height. If a bar or the field lies
        // over it, another element is found there and the poll goes on.
        const { left, top, height } = found.getBoundingClientRect();
        return found.contains(document.elementFromPoint(left + 4, top + height / 2));
      });
  await expect.poll(isInSight).toBe(true);
  await swipe(message(anna, 'Дров'), 30, 90);
  await messageField(anna).and(anna.locator(':focus')).waitFor();
  await button(anna, 'Отменить ответ').tap();
  await anna.goBack();
  await button(anna, 'Назад').tap();

  await button(anna, 'Поиск чатов').tap();
  await anna.setViewportSize({ width: 320, height: 200 });
  await anna.getByRole('searchbox').fill('поход');
  await anna.getByText(/^Ваши чаты/).waitFor();
  await room(anna, 'Поход').scrollIntoViewIfNeeded(); // waits until it stands still
  // A tap at bare coordinates makes none of the checks of a locator's tap and goes to whatever is
  // there. A row at 140 with a height of 60 is tapped at 188, just above its lower edge.
  const { y = 0, height = 0 } = (await room(anna, 'Поход').boundingBox()) ?? {};
  // Where the tabs come back once the field has lost the focus.
  await anna.touchscreen.tap(100, y + height - 12);
  await messages(anna).waitFor();
  if (upright) await anna.setViewportSize(upright);
});

test('on a page that is enlarged twice there is room to write, for the name of the chat and for every tab', async () => {
  const size = anna.viewportSize();
  // Enlarging a page twice halves its size in CSS pixels, so a phone of 390 by 844 is left with
  // 195 by 422.
  await anna.setViewportSize({ width: 195, height: 422 });
  await openChat(anna, 'Поход');
  expect((await messageField(anna).boundingBox())?.width).toBeGreaterThan(150);
  const name = await button(anna, /^Поход/)
    .locator('b')
    .boundingBox();
  expect(name?.width).toBeGreaterThan(40);
  await button(anna, 'Назад').tap();
  await tab(anna, 'Профиль').tap();
  await tab(anna, 'Чаты').tap();
  if (size) await anna.setViewportSize(size);
});

test('back closes what lies on top: sheet, details, chat, tab', async () => {
  await openChat(anna, 'Поход');
  await button(anna, /^Поход/).tap();
  await button(anna, 'Пригласить друга в беседу').tap();
  // Pairs of what lies on top and what must appear under it. The lower one of a pair is the upper
  // one of the next, so a step back that closes two layers at once is noticed.
  const steps: [Locator, Locator][] = [
    [anna.getByRole('dialog', { name: 'Пригласить друга' }), anna.getByRole('dialog', { name: 'О беседе' })],
    [anna.getByRole('dialog', { name: 'О беседе' }), messages(anna)],
    [messages(anna), anna.getByRole('heading', { name: 'Чаты' })],
  ];
  for (const [top, below] of steps) {
    await top.waitFor();
    await anna.goBack();
    await top.waitFor({ state: 'detached' });
    await below.waitFor();
  }
  await openTab(anna, 'Профиль');
  await anna.goBack();
  await anna.getByRole('heading', { name: 'Чаты' }).waitFor();
});

test('an unsent text survives leaving and a reload, and once sent it goes out by itself', async () => {
  await openChat(anna, 'Борис');
  await messageField(anna).fill('Ещё не всё');
  await button(anna, 'Назад').tap();
  await anna.reload();
  await room(anna, 'Борис').tap();
  // Polled because the stored text may be put into the field a moment after the chat has opened.
  await expect.poll(() => messageField(anna).inputValue()).toBe('Ещё не всё');

  await town.server.stop();
  await anna.getByText('Переподключение к серверу…').waitFor();
  // Sent while the server is down. The message must wait, be announced in the chat and in the
  // list, and go out after the restart without another tap.
  await button(anna, 'Отправить сообщение').tap();
  await anna.getByText('Нет связи. 1 сообщение отправится само').waitFor();
  await anna.goBack();
  await anna.getByText('Нет связи. 1 сообщение отправится само').waitFor();
  await town.server.start();
  await room(anna, 'Борис').tap();
  await message(anna, 'Ещё не всё').waitFor();
  // The stored draft has to go with the sent message, or the same text would be offered a second
  // time.
  expect(await messageField(anna).inputValue()).toBe('');
});
