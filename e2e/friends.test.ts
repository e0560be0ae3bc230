/*
 * Follows friendships from a mistyped request to a removal, watching the phones of both anna and
 * boris. Vera takes part as a bare session, which lets a test cut and mend her connection. Town,
 * pages and friendships are shared, so order matters: boris becomes a friend in the second test
 * and vera in the third, and the last one counts on exactly these two.
 */
import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { acceptFriendship, openTab, requestFriendship } from './testing/compact';
import { button, sees } from './testing/page';
import { openTown, type PageOnLine, register, type Town } from './testing/people';
import { type Person, register as registerSession } from './testing/session/person';

let town: Town;
let anna: PageOnLine;
let boris: Page;
/** She has no screen: she only asks and answers. */
let vera: Person;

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
});
// A test may end on another screen or tab, so both phones are put back on the friends tab before
// the next.
beforeEach(async () => {
  for (const page of [anna, boris]) await openTab(page, 'Друзья');
});
afterAll(async () => {
  vera?.close();
  await town?.close();
});

test('a request to nobody is refused, and the name stays for correcting', async () => {
  await sees(anna, 'У вас пока нет друзей');
  await requestFriendship(anna, 'borsi');
  await anna.getByText(/не найден/).waitFor();
  // inputValue() reads at once, so the wait for the error comes first: by then the refusal has
  // been dealt with and the field would already have been emptied.
  expect(await anna.getByPlaceholder('username друга').inputValue()).toBe('borsi');
});

test('a request is withdrawn, declined and at last accepted, and both sides see each step', async () => {
  // Locators search anew at each use, so these two serve all three requests although the elements
  // come and go.
  const sent = anna.getByText('@boris • Ожидание');
  const accept = button(boris, 'Принять заявку от @anna');
  // In the first round anna withdraws, in the second boris declines. Both times the request must
  // vanish on both phones, and a new one must be possible afterwards.
  for (const refusal of [button(anna, 'Отмена'), button(boris, 'Отклонить заявку от @anna')]) {
    await requestFriendship(anna, 'boris');
    await Promise.all([sent.waitFor(), accept.waitFor()]);
    await refusal.tap();
    await Promise.all([sent.waitFor({ state: 'detached' }), accept.waitFor({ state: 'detached' })]);
  }

  await requestFriendship(anna, 'boris');
  await accept.tap();
  await sees(boris, 'Список друзей (1)');
  await sees(anna, '@boris • В сети');
});

test('friends are found by name', async () => {
  await vera.session.friendRequest({ targetUsername: 'anna' });
  await acceptFriendship(anna, 'vera');
  await sees(anna, 'Список друзей (2)');

  // Vera was in the list before the search, so seeing her proves little. That boris disappears
  // shows the filter at work.
  await anna.getByPlaceholder('Поиск по друзьям...').fill('вер');
  await anna.getByText('@boris • В сети').waitFor({ state: 'detached' });
  await sees(anna, '@vera • В сети');
  await anna.getByPlaceholder('Поиск по друзьям...').fill('глеб');
  await sees(anna, 'По запросу «глеб» друзья не найдены');
  await button(anna, 'Очистить поиск друзей').tap();
  await sees(anna, '@boris • В сети');
});

test('an open card shows when a friend leaves and returns', async () => {
  const card = anna.getByRole('dialog', { name: 'Профиль' });
  await anna.getByText('@vera • В сети').tap();
  await sees(card, 'В сети');
  // The card stays open through the cut and the mend, so both changes have to reach it while it is
  // showing.
  vera.line.cut();
  // By default getByText ignores case and accepts part of a text, so a line like «была в сети»
  // would match and never detach.
  await card.getByText('В сети', { exact: true }).waitFor({ state: 'detached' });
  vera.line.mend();
  await sees(card, 'В сети');
  await button(card, 'Закрыть профиль').tap();
});

test('a friend is removed after a question, for both sides, and stays when the server refuses', async () => {
  const question = anna.getByRole('dialog', { name: 'Удалить из друзей' });
  await button(anna, 'Удалить Борис из друзей').tap();
  await question.getByText('Вы уверены, что хотите удалить Борис (@boris) из списка друзей?').waitFor();
  await button(question, 'Отмена').tap();
  await question.waitFor({ state: 'detached' });

  await button(anna, 'Удалить Борис из друзей').tap();
  // Set up before the tap that it should hit. It spoils a single request: the same button succeeds
  // below with nothing reset in between.
  anna.line.fail('POST /api/friends/respond', { status: 503, error: 'Сервер занят' });
  await button(question, 'Удалить из друзей').tap();
  await sees(anna, 'Сервер занят');
  // Nothing may be removed ahead of the server's answer, and the question stays open so that the
  // next tap can try again.
  await sees(anna, 'Список друзей (2)');

  await button(question, 'Удалить из друзей').tap();
  await sees(anna, '@boris удалён из друзей');
  await question.waitFor({ state: 'detached' });
  await sees(anna, 'Список друзей (1)');
  await sees(anna, '@vera • В сети');
  await sees(boris, 'У вас пока нет друзей');
});
