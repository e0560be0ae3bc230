/*
 * Two phones and one session without a screen work on a single group through its details dialog:
 * members, picture, name, shared files, voice notes, removal and leaving. The tests run in order
 * and build on each other. Vera joins in the third and is removed in the last but one, the group
 * is renamed from «Поход» to «Ладога» on the way, and the counts on the tabs carry over. Before
 * each test both phones are brought back to the open dialog.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { sampleVoice } from '../src/widgets/testing/sampleVoice';
import {
  acceptFriendship,
  attach,
  createRoom,
  openChat,
  openTab,
  requestFriendship,
  room,
  send,
} from './testing/compact';
import { beginAt, button, sees } from './testing/page';
import { openTown, type PageOnLine, register, type Town } from './testing/people';
import { type Person, register as registerSession } from './testing/session/person';

let town: Town;
/** She owns the group. */
let anna: PageOnLine;
let boris: Page;
/** She has no screen: only what she sends and receives matters. */
let vera: Person;
/**
 * Set once Vera has been invited; her sending and deleting in later tests depends on it.
 */
let roomId: string;

const details = (page: Page) => page.getByRole('dialog', { name: 'О беседе' });
/**
 * The name includes the count, as in «Участники (2)», so waiting for a tab also waits for the
 * number to be right.
 */
const detailsTab = (page: Page, name: string) => details(page).getByRole('tab', { name, exact: true });

beforeAll(async () => {
  town = await openTown();
  [anna, boris, vera] = await Promise.all([
    town.phone(),
    town.phone(),
    registerSession(town.server, 'vera', { displayName: 'Вера' }),
  ]);
  await Promise.all([
    register(anna, 'anna', { displayName: 'Анна' }),
    register(boris, 'boris', { displayName: 'Борис' }),
  ]);
  await vera.session.friendRequest({ targetUsername: 'anna' });
  await requestFriendship(boris, 'anna');
  await openTab(boris, 'Чаты');
  // The newest request comes first: it must not push the other one away from under the finger.
  await openTab(anna, 'Друзья');
  // Both requests must be listed before the first is accepted, or the late one would shift the
  // list during the tap.
  await button(anna, 'Принять заявку от @boris').waitFor();
  await acceptFriendship(anna, 'vera');
  await sees(anna, 'Список друзей (1)');
  await acceptFriendship(anna, 'boris');
  await sees(anna, 'Список друзей (2)');

  // Vera is a friend but is left out here, so that the invitation test has somebody to offer.
  await createRoom(anna, 'Поход', { friends: ['Борис'] });
  await sees(anna, 'Канал создан');
});
beforeEach(async () => {
  const openDetails = async (page: Page) => {
    // Either name will do, because the group is renamed halfway through the tests.
    await openChat(page, /Поход|Ладога/);
    await button(page, /^(Поход|Ладога)/).tap();
  };
  await Promise.all([anna, boris].map((page) => beginAt(details(page), () => openDetails(page))));
});
afterAll(async () => {
  vera?.close();
  await town?.close();
});

/**
 * Returns after the tap, without waiting for the upload; the cancelling test relies on that. The
 * bytes needn't form a real PDF, and «(1)» is the number of files chosen.
 */
async function sendDocument(page: Page, name: string, buffer: Buffer): Promise<void> {
  await attach(page, /^Файл или документ/, { name, mimeType: 'application/pdf', buffer });
  await button(page, 'Отправить (1)').tap();
}

test('everybody sees the members, and only the owner may manage them', async () => {
  for (const page of [anna, boris]) {
    await detailsTab(page, 'Участники (2)').waitFor();
    await sees(details(page), '@anna');
    await sees(details(page), '@boris');
  }
  // Three for Anna: one to remove Boris, one to rename and one to delete the group. She gets none
  // to remove herself. Counting doesn't wait, so the loop above first makes sure that both dialogs
  // are filled.
  const ownersButtons = (page: Page) => button(details(page), /^(Исключить|Переименовать|Удалить группу)/);
  expect(await ownersButtons(anna).count()).toBe(3);
  expect(await ownersButtons(boris).count()).toBe(0);
});

test('the picture of a room goes up without the place where it was taken', async () => {
  const dataUrl = await anna.evaluate(() => document.createElement('canvas').toDataURL('image/jpeg'));
  const jpeg = Buffer.from(dataUrl.split(',')[1] ?? '', 'base64');
  // An APP1 segment as JPEG defines it. Its length 0x13 is 19: 2 bytes for the length itself, 6
  // for `Exif` with two zeros and 11 for the text. It must be latin1, since UTF-8 would turn
  // `\xff` into two bytes.
  const exif = Buffer.from('\xff\xe1\0\x13Exif\0\0GPS 60N 31E', 'latin1');
  // The segment goes right behind the two bytes that start every JPEG, where Exif data belongs.
  const buffer = Buffer.concat([jpeg.subarray(0, 2), exif, jpeg.subarray(2)]);

  // The wait is set up together with the tap, because an event fired before anybody listens is
  // lost.
  const [picker] = await Promise.all([anna.waitForEvent('filechooser'), button(anna, 'Сменить аватарку беседы').tap()]);
  await picker.setFiles({ name: 'home.jpg', mimeType: 'image/jpeg', buffer });
  const findPicture = () =>
    town.server.rows<{ avatarUrl: string }>(`SELECT avatarUrl FROM rooms WHERE name = 'Поход'`)[0]?.avatarUrl ?? '';
  // The tap returns before the upload is done, so the database is asked until an address appears.
  // The query uses the first name of the group and has to run before the rename.
  await expect.poll(findPicture).not.toBe('');
  const stored = await anna.request.get(findPicture());
  // The picture is still a JPEG, but the readable mark put into it is gone.
  expect([stored.headers()['content-type'], (await stored.body()).includes('GPS')]).toEqual(['image/jpeg', false]);
});

test('only friends outside the group are offered, and the invited one appears for all', async () => {
  const invitation = anna.getByRole('dialog', { name: 'Пригласить друга' });
  await button(anna, 'Пригласить друга в беседу').tap();
  // Vera's entry shows that the list has loaded; without this wait, finding no Boris could just
  // mean an empty list.
  await invitation.getByText('@vera').waitFor();
  expect(await invitation.getByText('@boris').count()).toBe(0);
  await button(invitation, /@vera/).tap();
  await sees(anna, 'Друг @vera добавлен в беседу');
  await invitation.waitFor({ state: 'detached' });

  for (const page of [anna, boris]) await detailsTab(page, 'Участники (3)').waitFor();
  roomId = (await vera.findsRoom('Поход')).id;
  // Later tests look for messages in the room she has open.
  await vera.opens(roomId);
});

test('a new name reaches everybody', async () => {
  await button(anna, 'Переименовать беседу').tap();
  expect(await anna.getByLabel('Новое название').inputValue()).toBe('Поход');
  // The spaces around the name are deliberate: afterwards the group is looked up as plain
  // «Ладога».
  await anna.getByLabel('Новое название').fill('  Ладога ');
  await button(anna, 'Сохранить').tap();
  await sees(anna, 'Название группы обновлено');
  for (const page of [anna, boris]) await details(page).getByRole('heading', { name: 'Ладога' }).waitFor();
  await vera.findsRoom('Ладога');
});

test('what is shared appears under its tab, and opens from there', async () => {
  await detailsTab(boris, 'Фото (0)').tap();
  await sees(boris, 'В этом чате пока нет фотографий');
  // A cut of the screen is an easy way to a genuine PNG that the viewer can show.
  const picture = await anna.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } });
  const route = randomBytes(20_000);
  // Both are sent as type `file`, so it isn't this field that puts one under the photos and the
  // other under the files.
  const share = (fileName: string, bytes: Buffer, type: string) =>
    vera.session.sendMedia(roomId, { type: 'file', fileName, file: new Blob([new Uint8Array(bytes)], { type }) });
  await share('озеро.png', picture, 'image/png');
  await share('маршрут.pdf', route, 'application/pdf');

  await button(details(boris), 'озеро.png').tap();
  const viewer = boris.getByRole('dialog', { name: 'озеро.png' });
  await viewer.waitFor();
  // Going back closes the viewer alone; the dialog beneath must stay, as the next steps use its
  // tabs.
  await boris.goBack();
  await viewer.waitFor({ state: 'detached' });

  await detailsTab(boris, 'Видео (0)').tap();
  await sees(boris, 'В этом чате пока нет видео');

  await detailsTab(boris, 'Файлы (1)').tap();
  const [saved] = await Promise.all([boris.waitForEvent('download'), button(details(boris), /маршрут\.pdf/).tap()]);
  // Random bytes are compared in full, so any damage on the way through sending and saving would
  // show.
  expect(readFileSync(await saved.path()).equals(route)).toBe(true);
});

test('a voice note plays from its tab, until its sender deletes it', async () => {
  await vera.session.sendMedia(roomId, { type: 'voice', fileName: 'note.wav', file: sampleVoice(60), duration: 60 });
  await detailsTab(boris, 'Голосовые (1)').tap();
  await button(details(boris), 'Воспроизвести').tap();
  // Vera, the sender, learns that the note was played; waiting for this also proves that playback
  // really began before she deletes it.
  const note = await vera.until('her note to be heard', ({ open }) =>
    open?.messages.find(({ type, isListened }) => type === 'voice' && isListened),
  );
  const bar = boris.locator('[data-qel-voice-mini-player]');
  // Being in the DOM is enough here, whether or not the bar can be seen.
  await bar.waitFor({ state: 'attached' });

  await vera.session.deleteMessage(note.id, roomId);
  await detailsTab(boris, 'Голосовые (0)').waitFor();
  await bar.waitFor({ state: 'detached' });
});

test('a cancelled upload never arrives, and the next one does', async () => {
  // The button for attachments belongs to the chat, so the dialog over it has to go first.
  await anna.goBack();
  await details(anna).waitFor({ state: 'detached' });
  // The answer never comes, as on a very slow network.
  const upload = anna.line.hold('POST /api/upload');
  await sendDocument(anna, 'черновик.pdf', randomBytes(20_000));
  // Cancelling makes sense only once the request is under way.
  await upload.given;
  // Listening starts before the tap and is awaited after it, so a quick abort isn't missed. The
  // browser itself must drop the request; a message on the screen wouldn't prove that.
  const aborted = anna.waitForEvent('requestfailed', (request) => request.url().includes('/api/upload'));
  await button(anna, 'Отменить загрузку').tap();
  await aborted;
  await anna.getByText(/отменена/).waitFor();
  await button(anna, 'Отменить загрузку').waitFor({ state: 'detached' });

  await sendDocument(anna, 'смета.pdf', randomBytes(20_000));
  // The earlier «маршрут.pdf» and this one make two; the cancelled file would have made three.
  await detailsTab(boris, 'Файлы (2)').tap();
  await button(details(boris), /смета\.pdf/).waitFor();
  // The later file has arrived by now, so the absence of the earlier one isn't just a delay.
  for (const page of [anna, boris]) expect(await page.getByText('черновик.pdf').count()).toBe(0);
});

test('a member is removed after a question, and the others go on writing', async () => {
  const question = anna.getByRole('dialog', { name: 'Исключить участника' });
  await button(anna, 'Исключить Вера').tap();
  await question.getByText('Вы уверены, что хотите исключить Вера (@vera) из беседы?').waitFor();
  await button(question, 'Исключить').tap();
  await sees(anna, 'Участник исключён');
  await question.waitFor({ state: 'detached' });
  for (const page of [anna, boris]) await detailsTab(page, 'Участники (2)').waitFor();
  // Compared by id, which the rename didn't touch. An empty list of rooms passes as well.
  await vera.until('the room to go', ({ rooms }) => rooms.every(({ id }) => id !== roomId));

  await boris.goBack();
  await send(boris, 'Нас снова двое');
  await anna.getByRole('log').getByText('Нас снова двое').waitFor();
});

test('the owner leaves after a question, and the group passes to who stays', async () => {
  await button(anna, 'Покинуть группу').tap();
  await sees(anna, 'Точно покинуть группу «Ладога»? Права владельца перейдут другому участнику.');
  // Cancelling must leave her in the group, which the second round proves by asking again.
  await button(details(anna), 'Отмена').tap();
  await button(anna, 'Покинуть группу').tap();
  await button(anna, 'Да, выйти').tap();
  await sees(anna, 'Вы покинули группу');
  await anna.getByRole('heading', { name: 'Чаты' }).waitFor();
  await room(anna, 'Ладога').waitFor({ state: 'detached' });

  await detailsTab(boris, 'Участники (1)').waitFor();
  // Boris had no such button in the first test, so finding it shows that the owner's rights passed
  // to him. This removes the group that the hook before each test opens, so the test has to stay
  // last.
  await button(boris, 'Удалить группу навсегда').tap();
  await button(boris, 'Да, удалить').tap();
  await sees(boris, 'Группа удалена');
  await boris.getByRole('heading', { name: 'Чаты' }).waitFor();
  await room(boris, 'Ладога').waitFor({ state: 'detached' });
});
