/*
 * Drives the cutting of panoramas in a real browser, from the press on a cut to the tiles that the
 * caller receives. No file dialog opens: the input's click is stubbed, and a file is put into the
 * captured input by hand. Some uploads are promises that the test settles itself, so that it can
 * look at the panel while one is running. The last test covers the list of blocks on the same tab.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { clearNotice, noticeStore } from '../../../widgets/notices/notices';
import { samplePhoto } from '../../../widgets/testing/samplePhoto';
import { blockOf, styleOf } from '../../style/testing/samples';
import { type CustomiserWithDraftsProps, picturesOf } from '../testing/CustomiserWithDrafts';
import { button, cell, marked, openCustomiser, tab } from '../testing/openCustomiser';

const openGallery = (letters: string, props?: CustomiserWithDraftsProps) =>
  openCustomiser({ initialTab: 'gallery', draftSlots: picturesOf(letters), ...props });
const cut = (id: string) => marked(`panorama-preset="${id}"`);
/**
 * Stubbed on the prototype, because the input belongs to the component; the mock's contexts then
 * hold the very element that was clicked.
 */
const watchPicker = () => vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => undefined);

async function cutFile(id: string, file: File) {
  const picker = watchPicker();
  await userEvent.click(cut(id));
  const input = picker.mock.contexts.at(-1) as HTMLInputElement;
  const picked = new DataTransfer();
  // An input's files accept nothing but a FileList, and a DataTransfer is the way to build one.
  picked.items.add(file);
  input.files = picked.files;
  // Assigning files fires no event. This one has to bubble, because React listens at its root.
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

function pendingUpload() {
  const controls = {} as { resolve(): void; reject(error: Error): void };
  // The executor runs at once, so the controls are filled before they are spread into the result.
  const promise = new Promise<void>((resolve, reject) => Object.assign(controls, { resolve, reject }));
  return { promise, ...controls };
}

// Otherwise the stubbed click would stay on the prototype for the tests that follow.
afterEach(() => void vi.restoreAllMocks());

// The letters fill 26 of the 27 slots, so the one cell left is too few for each of the eight cuts.
test('with 26 cells filled every panorama says "нет места"', async () => {
  await openGallery('abcdefghijklmnopqrstuvwxyz');

  const cuts = button(/нет места/).elements();
  expect(cuts).toHaveLength(8);
  for (const each of cuts) expect(each).toBeDisabled();
  expect(cut('3x2').title).toBe('Недостаточно свободных ячеек (нужно 6, свободно 1)');
});

test('a cut that would cover a picture says so and opens no picker', async () => {
  await openGallery('..a');
  const picker = watchPicker();
  // The picture lies in slot 2, and the automatic start is the cell right after it, not the empty
  // ones before.
  await expect.element(page.getByText('Точка старта: авто (ячейка #4)')).toBeVisible();

  // From cell 1 two tiles end at cell 2, but three would reach the picture in cell 3.
  await userEvent.click(cell(1));
  expect(cut('2x1')).toHaveTextContent('с #1');
  expect(cut('3x1')).toHaveTextContent('занято');
  await userEvent.click(cut('3x1'));
  expect(marked('panorama-error')).toHaveTextContent('ячейка #3 уже занята');
  expect(picker).not.toHaveBeenCalled();

  // Giving up the start clears the error too, as it was about that start.
  await button('Сбросить (авто)').click();
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
});

test('the tiles reach the caller, and nothing can be edited or saved until it has finished', async () => {
  const upload = pendingUpload();
  // The parameter is declared for its type alone, so that the recorded promise can be awaited
  // below.
  const onApplyPanoramaFiles = vi.fn((_cutting: Promise<unknown>) => upload.promise);
  await openGallery('a', { onApplyPanoramaFiles });

  await userEvent.click(cell(4));
  await cutFile('3x1', await samplePhoto(300, 100));
  // The caller gets a promise of the cut, hence the await. A photo of 300 by 100 in three columns
  // gives square tiles, and cell 4 on the screen is slot 3.
  expect(await onApplyPanoramaFiles.mock.lastCall?.[0]).toEqual({
    files: Array(3).fill(expect.any(File)),
    recommendedLayout: 'grid-3',
    recommendedGap: 'none',
    recommendedSpans: ['auto', 'auto', 'auto'],
    recommendedAspects: ['1.0000', '1.0000', '1.0000'],
    meta: { presetId: '3x1', cols: 3, rows: 1, totalAspectRatio: 3, startSlot: 3 },
  });

  // The tiles are ready by now, but the upload is still pending, and that alone must keep the
  // panel locked.
  await expect.element(page.getByText('Нарезка...')).toBeVisible();
  for (const name of ['Сохранить оформление', 'Сбросить оформление', 'Мозаика', /Слот 1/]) {
    await expect.element(button(name)).toBeDisabled();
  }
  expect(cell(1).draggable).toBe(false);

  upload.resolve();
  await expect.element(button('Сохранить оформление')).toBeEnabled();
  expect(cell(4)).not.toHaveAttribute('data-qel-panorama-start');
});

test('a file that is no picture leaves the start chosen for another try', async () => {
  const onApplyPanoramaFiles = vi.fn();
  await openGallery('', { onApplyPanoramaFiles });
  await userEvent.click(cell(2));

  // Its name and type say PNG, so only the content gives it away.
  await cutFile('2x1', new File(['text'], 'a.png', { type: 'image/png' }));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось');
  expect(cell(2)).toHaveAttribute('data-qel-panorama-start');
  expect(cut('2x1')).toBeEnabled();
  // The caller's promise ends in null instead of rejecting, so the panel alone reports the error.
  expect(await onApplyPanoramaFiles.mock.lastCall?.[0]).toBeNull();
});

test('a cut that fails after the panel has closed shows a notice', async () => {
  // The notice store outlives the component, so it is emptied even if the test fails.
  onTestFinished(clearNotice);
  const { unmount } = await openGallery('');
  await cutFile('2x1', new File(['text'], 'a.png', { type: 'image/png' }));
  await unmount();
  await expect.poll(() => noticeStore.getState()?.text).toBe('Не удалось загрузить изображение для нарезки');
});

test('a failure is shown on whichever tab is open by then', async () => {
  const upload = pendingUpload();
  const onApplyPanoramaFiles = vi.fn(() => upload.promise);
  await openGallery('', { onApplyPanoramaFiles });
  await cutFile('2x1', await samplePhoto(200, 100));
  await expect.poll(() => onApplyPanoramaFiles.mock.calls.length).toBe(1);

  await tab('Основное').click();
  await expect.element(page.getByLabelText('Текст статуса')).toBeDisabled();
  // The error's own message must not reach the screen; the general text stands in for it.
  upload.reject(new TypeError('not for people'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Не удалось нарезать изображение');
});

test('blocks move as they are listed, whatever empty blocks the draft holds', async () => {
  const onDeleteGalleryBlock = vi.fn();
  // Only slots 0 to 4 hold pictures, so the block at 7 and 8 covers none. It isn't listed, and
  // block a gets number 1.
  const galleryBlocks = [blockOf('empty', '2x1', [7, 8]), blockOf('a', '3x1', [0, 1, 2]), blockOf('b', '2x1', [3, 4])];
  const { drafts } = await openGallery('abcde', { draftStyle: styleOf({ galleryBlocks }), onDeleteGalleryBlock });
  expect(marked('block-item="a"')).toHaveTextContent('1. Панорама 3×1 (3)Ячейки #1–#3 • Первый блок');

  await userEvent.click(marked('block-up="b"'));
  await userEvent.click(marked('block-toggle="a"'));
  // An array has to match in length as well, so this also shows that the empty block has left the
  // draft.
  expect(drafts().style.galleryBlocks).toMatchObject([{ id: 'b' }, { id: 'a', placement: 'beside' }]);
  expect(marked('block-down="a"')).toBeDisabled();

  await userEvent.click(marked('block-delete="b"'));
  expect(onDeleteGalleryBlock.mock.calls).toEqual([['b']]);
});
