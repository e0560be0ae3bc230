/*
 * Works the slot board in a real browser: moving, decorating, removing and uploading pictures, and
 * choosing a layout. Most tests read the drafts that the wrapper holds, since that is where the
 * panel's changes arrive. A string stands for a board, with a letter for a picture and a dot for
 * an empty cell. Cells on the screen count from 1 and slots in the drafts from 0, so cell 6 is
 * slot 5.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { blockOf, styleOf } from '../../style/testing/samples';
import { type CustomiserWithDraftsProps, picturesOf } from '../testing/CustomiserWithDrafts';
import { button, cell, marked, openCustomiser, tab } from '../testing/openCustomiser';

const openBoard = (letters: string, props?: CustomiserWithDraftsProps) =>
  openCustomiser({ initialTab: 'gallery', draftSlots: picturesOf(letters), ...props });

/**
 * The tile lists are indexed by slot: slot 0 has a span, a badge, a caption and an aspect, slot 1
 * a badge and a caption. One block covers both.
 */
const decorated = styleOf({
  galleryTileSpans: ['1x1'],
  galleryTileBadges: ['fire', 'moon'],
  galleryTileCaptions: ['Первое', 'Второе'],
  galleryTileAspects: ['1.5'],
  galleryBlocks: [blockOf('one', '2x1', [0, 1])],
});

async function pressWithKeyboard(element: Element | null) {
  // Focus is set directly, so that no pointer event takes part in the press.
  (element as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
}

function dropFiles(target: Element, ...names: string[]) {
  const dataTransfer = new DataTransfer();
  // The files have neither content nor type, so the ending of the name is all that tells a picture
  // from the rest.
  for (const name of names) dataTransfer.items.add(new File([], name));
  // It bubbles as a real drop does, so the board would take a cell's drop a second time if the
  // cell let it through.
  target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
}

test.each<[string, () => Promise<void>]>([
  ['two presses', () => userEvent.click(cell(1)).then(() => userEvent.click(cell(6)))],
  ['a drag', () => userEvent.dragAndDrop(cell(1), cell(6))],
  [
    'the keyboard',
    async () => {
      await pressWithKeyboard(cell(1).querySelector('button'));
      // Five tabs lead from cell 1 to cell 6, so each cell on the way must be a single stop for
      // the keyboard, empty or not.
      await userEvent.keyboard(`${'{Tab}'.repeat(5)}{Enter}`);
    },
  ],
])('a tile moved from cell 1 to 6 by %s takes its decoration along, and back when gaps close', async (_, move) => {
  const draftStyle = styleOf({
    galleryTileSpans: ['1x1'],
    galleryTileBadges: ['fire'],
    galleryTileCaptions: ['Первое'],
    galleryTileAspects: ['1.5'],
    galleryBlocks: [blockOf('one', '2x1', [0])],
  });
  const { drafts, letters } = await openBoard('a', { draftStyle });
  // A lone picture in slot 0 leaves no gap to close.
  await expect.element(button('Убрать пустые пропуски')).not.toBeInTheDocument();

  await move();
  await expect.poll(letters).toBe('.....a');
  await expect.element(cell(6)).toHaveTextContent('🔥');
  expect(drafts().style.galleryTileCaptions.slice(0, 6)).toEqual(['', '', '', '', '', 'Первое']);
  expect(drafts().style.galleryBlocks[0]?.slotIndices).toEqual([5]);

  await button('Убрать пустые пропуски').click();
  expect(letters()).toBe('a');
  // The whole style is compared, so a leftover of the move in any of its lists would show.
  expect(drafts().style).toEqual(draftStyle);
});

test('an arrow swaps neighbours and the selection follows', async () => {
  const { drafts, letters } = await openBoard('ab', { draftStyle: decorated });
  await userEvent.click(cell(1));
  await expect.element(button('Сдвинуть назад')).toBeDisabled();

  await button('Сдвинуть вперёд').click();
  expect(letters()).toBe('ba');
  expect(drafts().style.galleryTileCaptions.slice(0, 2)).toEqual(['Второе', 'Первое']);
  // The number in the label shows that the selection now stands on slot 1, where its picture went.
  await expect.element(page.getByLabelText('Подпись к фото #2')).toHaveValue('Первое');
});

test('decoration goes to the selected tile alone, and a switch of tabs ends the selection', async () => {
  const { drafts } = await openBoard('ab');
  await userEvent.click(cell(2));
  await page.getByRole('radio', { name: '2×1' }).click();
  await page.getByTitle('Огонь').click();
  // The space at the end has to survive in the draft: trimming at each key would keep a second
  // word from being typed.
  await page.getByLabelText('Подпись к фото #2').fill('Кадр ');

  expect(drafts().style).toEqual(
    styleOf({ galleryTileSpans: ['', '2x1'], galleryTileBadges: ['', 'fire'], galleryTileCaptions: ['', 'Кадр '] }),
  );

  await tab('Фото').click();
  await expect.element(page.getByText('Выбрано фото')).not.toBeInTheDocument();
  await expect.element(marked('advanced-tile-decor-toggle')).toHaveAttribute('aria-expanded', 'false');
});

// One layout keeps the aspect that was set for the first tile, the other resets it to auto; the
// blocks go in both cases.
test.each([
  ['3 в ряд', '1.5'],
  ['Мозаика', 'auto'],
])('the layout "%s" dissolves the blocks and leaves the aspect %s', async (layout, aspect) => {
  const { drafts } = await openBoard('ab', { draftStyle: decorated });
  await button(layout).click();

  expect(drafts().style.galleryBlocks).toEqual([]);
  expect(drafts().style.galleryTileAspects[0]).toBe(aspect);
});

test('a picture whose removal has not succeeded keeps its caption and its block', async () => {
  const onDeleteGalleryMedia = vi.fn();
  const { drafts } = await openBoard('ab', { draftStyle: decorated, onDeleteGalleryMedia });
  // Taken before the press. The mock removes nothing, so the style must still equal this
  // afterwards.
  const { style } = drafts();
  await userEvent.click(cell(1));
  await button('Удалить фото из ячейки #1').click();

  expect(onDeleteGalleryMedia.mock.calls).toEqual([['/uploads/a.png']]);
  expect(drafts().style).toEqual(style);
  await expect.element(page.getByText('Выбрано фото')).not.toBeInTheDocument();
});

test('uploads name the cell they are meant for, and only pictures are taken', async () => {
  const [onPickGalleryMedia, onDropGalleryFiles] = [vi.fn(), vi.fn()];
  const { update } = await openBoard('a', { onPickGalleryMedia, onDropGalleryFiles });

  await userEvent.click(marked('gallery-upload-btn'));
  await userEvent.click(cell(4));
  await button('Загрузить 1 фото / GIF').click();
  // The general button names no cell and calls without arguments; with cell 4 chosen, the other
  // button passes slot 3.
  expect(onPickGalleryMedia.mock.calls).toEqual([[], [3]]);

  dropFiles(cell(3), 'a.png', 'b.txt');
  // Outside the cells there is no slot to name, so the caller gets undefined.
  dropFiles(marked('slot-board'), 'c.gif');
  dropFiles(cell(3), 'd.txt');
  // The drop of e.png repeats one that worked before, so the lock alone keeps it out of the calls.
  await update({ locked: true });
  dropFiles(cell(3), 'e.png');
  expect(onDropGalleryFiles.mock.calls.map(([files, slot]) => [files.map(({ name }: File) => name), slot])).toEqual([
    [['a.png'], 2],
    [['c.gif'], undefined],
  ]);
});

test('a picture from a foreign address is never requested', async () => {
  await openBoard('', { draftSlots: ['https://example.com/a.png'] });
  // The image is still there, found by its alt text, but without a src the browser has nothing to
  // fetch.
  await expect.element(page.getByAltText('Слот 1')).not.toHaveAttribute('src');
});
