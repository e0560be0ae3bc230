/*
 * Drives the rendered panel in a browser through its visible texts and roles, then checks what has
 * arrived in the drafts. The `openCustomiser` helper mounts it and returns readers such as
 * `drafts()`, which are called again after the presses to get the current state, while `update`
 * changes props of the panel already on screen. Elements are found by their Russian interface
 * texts, so a reworded label breaks a test even if the behaviour stays the same.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { DEFAULT_PROFILE_STYLE } from '../style/profileStyle';
import { blockOf, styleOf } from '../style/testing/samples';
import { OWNER, picturesOf } from './testing/CustomiserWithDrafts';
import { button, openCustomiser, tab } from './testing/openCustomiser';

test('the choices of all tabs add up in the drafts', async () => {
  const onTabChange = vi.fn();
  const { drafts } = await openCustomiser({ onTabChange });

  // The spaces around the name must survive: the draft is expected to hold exactly what was typed,
  // not a trimmed copy.
  await page.getByPlaceholder('Ваше имя (ник)').fill(' Новое ');
  await page.getByPlaceholder('Например: сейчас в пути...').fill('в пути');
  await button('🚀').click();
  await page.getByRole('radio', { name: 'Справа' }).click();
  await button(/Рукописный/).click();
  await button('Закат').click();
  await tab('Фон').click();
  await button('Топография').click();
  await tab('Рамка').click();
  await button('Призма').click();
  await tab('Шапка 16:9').click();
  await button('Северное сияние').click();

  expect(drafts()).toMatchObject({ name: ' Новое ', status: 'в пути 🚀' });
  // The whole style is compared, so a tab that overwrote a field chosen on an earlier tab would
  // fail here.
  expect(drafts().style).toEqual({
    ...DEFAULT_PROFILE_STYLE,
    avatarPosition: 'right',
    statusFontId: 'hand',
    statusColorId: 'grad-sunset',
    bgId: 'pat-topo',
    frameId: 'prism-spin',
    bannerPresetId: 'banner-aurora',
  });
  // Each call carries one tab, so [['bg'], ['frame'], ['banner']] flattens to the expected list.
  // The tab shown at the start is not reported.
  expect(onTabChange.mock.calls.flat()).toEqual(['bg', 'frame', 'banner']);
});

test('the background search ignores case and spaces, keeps to its category and survives a switch of tabs', async () => {
  await openCustomiser({ initialTab: 'bg' });
  const backgrounds = page.getByRole('toolbar', { name: 'Фоны' }).getByRole('button');

  await page.getByPlaceholder('Поиск фона по названию...').fill('  ТОПОГРАФ ');
  await expect.element(backgrounds).toHaveTextContent('Топография');
  await button(/Однотонные/).click();
  await tab('Рамка').click();
  await tab('Фон').click();
  await expect.element(page.getByText('Фоны по запросу «ТОПОГРАФ» не найдены')).toBeVisible();

  // The query and the category together match nothing, which is why the empty message with its
  // reset button is on screen at this point.
  await button('Сбросить фильтр').click();
  await expect.element(backgrounds).toHaveLength(77);
});

test('the settings of an own background are folded only while there is none', async () => {
  // A control without its callback is hidden, so `onClearBg` is passed to make the missing
  // background the reason for the missing delete button.
  const { update } = await openCustomiser({ initialTab: 'bg', onClearBg: vi.fn() });
  await expect.element(button('Среднее')).not.toBeInTheDocument();
  await expect.element(button('Удалить свой фон')).not.toBeInTheDocument();

  await update({ user: { ...OWNER, bgUrl: '/uploads/a.png' } });
  await expect.element(button('Среднее')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(button('Удалить свой фон')).toBeVisible();
  await expect.element(button('Настройка своего фона')).not.toBeInTheDocument();
});

test('the reset takes the decoration, and keeps the name and every picture', async () => {
  const { drafts, letters } = await openCustomiser({
    draftDisplayName: 'Новое',
    draftStatusText: 'в пути',
    draftSlots: picturesOf('a.b'),
    draftStyle: styleOf({ frameId: 'prism-spin', galleryBlocks: [blockOf('one', '2x1', [0, 2])] }),
  });
  await button('Сбросить оформление').click();

  expect(drafts()).toMatchObject({ name: 'Новое', status: '', style: DEFAULT_PROFILE_STYLE });
  // The slots go in as 'a.b' and read 'ab' afterwards: both pictures are still there, in the same
  // order.
  expect(letters()).toBe('ab');
});

test('arrow keys pass over layouts without choosing them', async () => {
  const { drafts } = await openCustomiser({ initialTab: 'gallery' });
  await button('3 в ряд').click();

  // Focus is on 'grid-3' after the click. Two steps to the right reach 'featured', but the draft
  // changes only with Enter.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(drafts().style.galleryLayout).toBe('grid-3');
  await userEvent.keyboard('{Enter}');
  expect(drafts().style.galleryLayout).toBe('featured');
});
