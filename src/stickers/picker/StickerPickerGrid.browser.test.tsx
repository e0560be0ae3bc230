/*
 * Runs the real picker in a browser against a session whose pack list is answered by the test. The
 * helpers render it in a box of a given size, read from the page which pack is shown, and send
 * touch events to it. Sizes matter here: what is drawn depends on real scrolling and on real
 * widths, so most checks poll until the page has caught up.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { StickerPack } from '../../../protocol/stickers';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { stickersOf } from '../client/stickersOf';
import { samplePack, sessionWithPacks } from '../testing/standInPacks';
import { StickerPickerGrid } from './StickerPickerGrid';

/**
 * `null` stands for a failing server, which answers with status 500. The answer is built from
 * `packs` at every request, so a test can change the array and have the next load see it.
 */
async function showPicker(packs: StickerPack[] | null, storedId?: string, [width, height] = [340, 370]) {
  const session = sessionWithPacks({ 'GET /packs': () => Response.json({ packs }, { status: packs ? 200 : 500 }) });
  const stickers = stickersOf(session);
  // Stored before rendering, because the picker chooses its first pack while it renders.
  if (storedId) stickers.writeStoredPackId(storedId);
  const onSelect = vi.fn();
  await render(
    <SessionProvider session={session}>
      <div style={{ width, height }}>
        <StickerPickerGrid onSelectSticker={onSelect} />
      </div>
    </SessionProvider>,
  );
  return { stickers, onSelect };
}

const content = () => document.querySelector<HTMLElement>('[data-qel-sticker-pack-content]');
const shownPack = () => content()?.dataset.qelStickerPackContent;

/**
 * One finger, from the point 200, 200 by the given distance. Only start and end are sent, as the
 * picker looks at nothing between them.
 */
function swipe(dx: number, dy = 0) {
  const target = content() as HTMLElement;
  const touch = (type: string, clientX: number, clientY: number) => {
    const changedTouches = [new Touch({ identifier: 1, target, clientX, clientY })];
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, changedTouches }));
  };
  touch('touchstart', 200, 200);
  touch('touchend', 200 + dx, 200 + dy);
}

test.each([
  ['only empty packs', [samplePack('a', 0)]],
  ['a failed load', null],
])('%s: there are no stickers yet', async (_, packs) => {
  await showPicker(packs);
  await expect.element(page.getByText('Стикеров пока нет')).toBeVisible();
  await expect.element(page.getByRole('button')).not.toBeInTheDocument();
});

// Pack `a` is empty and the stored id matches no pack, so the picker opens at `b`.
test('swipes go round the packs, and only a choice is remembered', async () => {
  const { stickers } = await showPicker([samplePack('a', 0), samplePack('b', 1), samplePack('c', 1)], 'gone');
  await expect.poll(shownPack).toBe('b');
  // Neither of these two may turn the page: 55 px is the limit itself and not beyond it, and 80 px
  // is exactly 1.6 times the 50 px of height.
  swipe(-55);
  swipe(-80, 50);
  // Opening at `b` has not overwritten the stored id, since only `choose` writes it.
  expect(stickers.readStoredPackId()).toBe('gone');
  swipe(-56);
  await expect.poll(shownPack).toBe('c');
  // Past the last pack it goes on with the first, which is the empty `a`.
  swipe(-56);
  await expect.element(page.getByText('В этом паке пока нет стикеров')).toBeVisible();
  swipe(56);
  await expect.poll(shownPack).toBe('c');
  expect(stickers.readStoredPackId()).toBe('c');
});

test('the shown pack stays through changes, until it is deleted', async () => {
  const packs = [samplePack('a', 1)];
  await showPicker(packs);
  await expect.poll(shownPack).toBe('a');
  // The new pack comes first in the list, so staying at `a` shows that the choice goes by id and
  // not by place.
  packs.unshift(samplePack('new', 1));
  window.dispatchEvent(new Event('qel-stickers-updated'));
  await expect.element(page.getByRole('button', { name: 'Пак new' })).toBeVisible();
  expect(shownPack()).toBe('a');
  // Removes `a`, the pack being shown, and leaves only `new`.
  packs.pop();
  window.dispatchEvent(new Event('qel-stickers-updated'));
  await expect.poll(shownPack).toBe('new');
});

test('icons of 150 packs are drawn as the strip comes to them', async () => {
  const packs = Array.from({ length: 150 }, (_, index) => samplePack(`${index}`, 1));
  await showPicker(packs, '75');
  // The ids of the packs are their places, so the numbers tell which tabs have a picture.
  const drawn = () =>
    [...document.querySelectorAll<HTMLElement>('[data-qel-sticker-pack-tab]:has(img)')].map(({ dataset }) =>
      Number(dataset.qelStickerPackTab),
    );
  await expect.poll(drawn).toContain(75);
  await expect.poll(drawn).toContain(78);
  // Were the tabs between the start and the 75th drawn on the way, there would be far more than
  // this.
  expect(drawn().length).toBeLessThan(15);
  document.querySelector('[data-qel-sticker-pack-strip]')?.scrollTo({ left: 0, behavior: 'instant' });
  await expect.poll(drawn).toContain(0);
  // Tabs drawn around the 75th keep their pictures, so the limit allows for two neighbourhoods.
  expect(drawn().length).toBeLessThan(30);
});

test('the remembered pack is scrolled into view, and so is the last of its 120 stickers', async () => {
  const packs = [...'abcdefghij'].map((id) => samplePack(id, 120));
  const { onSelect } = await showPicker(packs, 'j');
  await expect.element(page.getByRole('button', { name: 'Листать паки влево' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Листать паки вправо' })).not.toBeInTheDocument();
  const last = page.getByRole('button', { name: 'Sticker' }).last();
  await last.click();
  // Only the first 32 cells are filled at the start, so the picture of the 120th can appear only
  // after the grid has scrolled.
  await expect.element(last.getByRole('img')).toBeVisible();
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(packs[9]?.stickers[119]);
});

test('on a turned phone a row fits, and the stickers come as far as one scrolls', async () => {
  await page.viewport(844, 390);
  // The viewport outlives a test, so it is set back for those that follow.
  onTestFinished(() => page.viewport(414, 896));
  await showPicker([samplePack('a', 120)], 'a', [688, 160]);
  const stickers = page.getByRole('button', { name: 'Sticker' });
  await expect.element(stickers.first()).toBeVisible();
  const cells = stickers.elements().map((cell) => cell.getBoundingClientRect());
  // Cells with the same top as the first one make up its row.
  expect(cells.filter(({ top }) => top === cells[0]?.top)).toHaveLength(4);
  expect(cells[0]?.height).toBeLessThanOrEqual(78);
  const last = stickers.last();
  last.element().scrollIntoView();
  await expect.element(last.getByRole('img')).toBeVisible();
});
