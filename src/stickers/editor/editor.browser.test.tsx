/*
 * Drives the whole editor dialog in a real browser, from opening a picture to saving it, and
 * judges it by what the canvas shows. The model's cut is mocked; loading, pixel jobs and export
 * run for real. A test usually paints a red square on a plain ground, opens the dialog through
 * `open`, acts by synthetic pointer events or real keys, and waits for a status text before it
 * reads alpha values. That wait matters, since the jobs finish asynchronously.
 */
import '../../widgets/look/scale.css';
import '../../widgets/look/ground.css';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { invokeTopBackHandler } from '../../widgets/overlays/backHandlers';
import { layoutLocks } from '../../widgets/overlays/useLayoutLock';
import { alphaAt } from '../pixels/grid';
import { CLEAR, PAPER, paint, RED, type Rgba, within } from '../pixels/testing/pictures';
import { runAutoBackgroundRemoval } from '../preparation/autoCut';
import { canvasOf } from '../preparation/canvas';
import { loadStickerPixels } from '../preparation/pixelWorker';
import { StickerBgEditorModal, type StickerBgEditorModalProps } from './StickerBgEditorModal';
import { STATUS } from './statusTexts';

vi.mock('../preparation/autoCut', () => ({ runAutoBackgroundRemoval: vi.fn() }));

const SIDE = 200;
/**
 * A red square from 60 to 139 on both axes. So (100, 100) is figure, and (0, 0) and (30, 30) are
 * ground.
 */
const figureOn = (ground: Rgba) => (x: number, y: number) => (within(x, y, 60, 139) ? RED : ground);

/**
 * Encodes the pixels as a real PNG, so opening goes through the same decoding as a picked file.
 */
async function fileOf(colorOf: (x: number, y: number) => Rgba): Promise<File> {
  const canvas = canvasOf(new ImageData(paint(SIDE, colorOf).pixels, SIDE, SIDE));
  return new File([await (await fetch(canvas.toDataURL())).blob()], 'picked.png', { type: 'image/png' });
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const choose = (name: string) => page.getByRole('radio', { name }).click();
const says = (text: string) => expect.element(page.getByText(text).first()).toBeVisible();
const canvas = () => document.querySelector('canvas') as HTMLCanvasElement;
/**
 * Reads the visible canvas and not the store, so drawing is tested as well.
 */
const alpha = (x: number, y: number) => canvas().getContext('2d')?.getImageData(x, y, 1, 1).data[3];

/** A pointer event over a pixel of the picture. */
function point(type: 'down' | 'move' | 'up', x: number, y: number, more: PointerEventInit = {}): void {
  // The measured box already includes zoom and pan, so the same picture coordinates work in any
  // view. The half aims at the middle of a pixel: 100 becomes 100.5 / 200 of the width.
  const box = canvas().getBoundingClientRect();
  const clientX = box.left + ((x + 0.5) / SIDE) * box.width;
  const clientY = box.top + ((y + 0.5) / SIDE) * box.height;
  canvas().dispatchEvent(
    new PointerEvent(`pointer${type}`, { bubbles: true, clientX, clientY, pointerId: 7, ...more }),
  );
}

/**
 * Returns once the expected status is visible. By default the automatic cut is off and the ground
 * is opaque.
 */
async function open(props: Partial<StickerBgEditorModalProps> = {}, status = STATUS.opened) {
  const all = {
    file: await fileOf(figureOn(PAPER)),
    autoCutOnOpen: false,
    onSave: vi.fn(),
    onClose: vi.fn(),
    ...props,
  };
  const screen = await render(<StickerBgEditorModal {...all} />);
  await says(status);
  return { ...all, screen };
}

// Wide enough for the layout with the hint below the stage, which starts at 900.
beforeEach(() => page.viewport(1280, 800));

it.each([
  ['a figure on white is cut', figureOn(PAPER), STATUS.openedCut, 0, true],
  ['a picture that was cut before is left alone', figureOn(CLEAR), STATUS.opened, 0, false],
  ['a cut that would leave nothing is dropped', () => PAPER, STATUS.openedUncut, 255, false],
])('on opening, %s', async (_, colorOf, status, corner, canUndo) => {
  await open({ file: await fileOf(colorOf), autoCutOnOpen: true }, status);
  // The corner tells whether the ground was cut. The middle must stay opaque in all three cases.
  expect([alpha(0, 0), alpha(100, 100)]).toEqual([corner, 255]);
  expect(button('Отменить').element().matches(':enabled')).toBe(canUndo);
});

it('a broken file says so, and can be skipped', async () => {
  const onSkip = vi.fn();
  const file = new File(['no picture'], 'a.png', { type: 'image/png' });
  // No picture gets in, so saving is disabled while skipping still works.
  await open({ file, onSkip, queueTotal: 2 }, 'Не удалось загрузить изображение для стикера');
  await expect.element(button('Сохранить стикер')).toBeDisabled();
  await button('Пропустить').click();
  expect(onSkip).toHaveBeenCalledOnce();
});

it('the wand hits the pixel under the pointer when zoomed and panned, and a miss is no step', async () => {
  await open();
  await button('Приблизить').click();
  // One button step and one wheel step together make the 145% expected next.
  canvas().dispatchEvent(new WheelEvent('wheel', { deltaY: -100, bubbles: true }));
  await says('145%');
  const { left } = canvas().getBoundingClientRect();
  // The middle button drags the view whatever the tool. The pointer travels 30 picture pixels,
  // which is more on the enlarged screen.
  point('down', 100, 100, { button: 1 });
  point('move', 130, 100);
  point('up', 100, 100);
  await expect.poll(() => canvas().getBoundingClientRect().left).toBeGreaterThan(left + 50);

  // One pixel inside the figure's left edge: a small error in the mapping would hit the ground and
  // erase that instead.
  point('down', 61, 100);
  await says(STATUS.regionErased);
  expect([alpha(100, 100), alpha(30, 100)]).toEqual([0, 255]);
  point('down', 100, 100);
  await says(STATUS.nothingErased);
  // One undo empties the history, which proves that the miss on the erased figure added no step.
  await button('Отменить').click();
  await expect.element(button('Отменить')).toBeDisabled();
});

it('clicks and keys that overtake the wand act in their order', async () => {
  await open();
  point('down', 100, 100);
  // Sent without waiting, while the first click's job is still running. The undo must take back
  // this second click alone: the ground returns and the figure stays erased.
  point('down', 30, 30);
  await userEvent.keyboard('{Control>}z{/Control}');
  await says(STATUS.undone);
  expect([alpha(100, 100), alpha(30, 30)]).toEqual([0, 255]);
});

it.each([
  ['the keyboard', () => userEvent.keyboard('{Escape}')],
  ['the back button', async () => void invokeTopBackHandler()],
  ['its own button', () => button('Отмена').first().click()],
])('asks before %s discards edits', async (_, leave) => {
  const onClose = vi.fn();
  await open({ autoCutOnOpen: true, onClose }, STATUS.openedCut);
  // The automatic cut does not count as an edit, so the question needs this click first.
  point('down', 100, 100);
  await says(STATUS.regionErased);
  await leave();
  await button('Продолжить').click();
  expect([onClose.mock.calls.length, alpha(100, 100)]).toEqual([0, 0]);
  // The first answer went on editing, so the same way out must ask again and now lead to
  // `onClose`.
  await leave();
  await button('Сбросить').click();
  expect(onClose).toHaveBeenCalledOnce();
});

it('a stroke is one step, and a second finger takes no part in it', async () => {
  await open();
  await choose('Ластик (стереть)');
  point('down', 20, 30);
  point('move', 100, 30);
  // A whole press by another pointer in the middle of the stroke. It must neither paint at (100,
  // 170) nor end the stroke, which then goes on to x = 180.
  for (const type of ['down', 'move', 'up'] as const) point(type, 100, 170, { pointerId: 8 });
  point('move', 180, 30);
  point('up', 180, 30);
  await says(STATUS.erased);
  expect([alpha(60, 30), alpha(170, 30), alpha(100, 170)]).toEqual([0, 0, 255]);

  // As a Russian layout sends it.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'я', code: 'KeyZ', ctrlKey: true }));
  await says(STATUS.undone);
  // Both ends of the line come back with one undo, so the stroke was a single step.
  expect([alpha(60, 30), alpha(170, 30)]).toEqual([255, 255]);
  await userEvent.keyboard('{Control>}y{/Control}');
  await expect.poll(() => alpha(60, 30)).toBe(0);
});

it('keys alone restore a detail, and show the source while one is held', async () => {
  await open({ autoCutOnOpen: true }, STATUS.openedCut);
  button('До/После').element().focus();
  // Holds the key down. The cut corner shows the opaque source until the release below.
  await userEvent.keyboard('{Space>}');
  await expect.poll(() => alpha(0, 0)).toBe(255);
  await userEvent.keyboard('{/Space}');
  await expect.poll(() => alpha(0, 0)).toBe(0);

  await choose('Вернуть деталь');
  page.getByRole('application').element().focus();
  // Space stays pressed through 20 arrow steps, which makes one stroke to the left. The ground on
  // the right, at x = 160, remains cut.
  await userEvent.keyboard('{Space>}{ArrowLeft>20/}{/Space}');
  await says(STATUS.restored);
  expect([alpha(40, 108), alpha(160, 108)]).toEqual([255, 0]);
});

it.each([
  [true, STATUS.openedCut, [96, 0]],
  [false, STATUS.opened, [SIDE, 255]],
])('saves a trimmed file that knows its transparency (%s)', async (isCut, status, widthAndCorner) => {
  const onSave = vi.fn();
  await open({ autoCutOnOpen: isCut, onSave }, status);
  await button('Сохранить стикер').click();
  await expect.poll(() => onSave.mock.calls).toEqual([[expect.any(File), isCut]]);
  // The saved file is loaded again, so the check covers its real bytes. With the ground cut, the
  // 200 columns are trimmed to 96 and the corner is clear; uncut, the full width and an opaque
  // corner remain.
  const { data, width } = await loadStickerPixels(onSave.mock.lastCall?.[0]);
  expect([width, alphaAt(data, 0)]).toEqual(widthAndCorner);
});

it('stays open while saving, and keeps the work when that fails', async () => {
  // Filled with the promise's `reject` when `onSave` is called, so the test picks the moment of
  // failure.
  let fail = () => {};
  const onSave = vi.fn(() => new Promise((_, reject) => (fail = reject)));
  const { onClose } = await open({ autoCutOnOpen: true, onSave }, STATUS.openedCut);
  await button('Сохранить стикер').click();
  await expect.poll(() => onSave).toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();

  fail();
  await says('Не удалось сохранить стикер');
  // Saving disabled the button and took its focus, and the dialog has to give it back.
  await expect.element(button('Сохранить стикер')).toHaveFocus();
  expect(alpha(0, 0)).toBe(0);
  // The automatic cut alone is no edit, so Escape closes without a question.
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
});

it('holds the layout while it is open, since a change would lose the edits', async () => {
  const { screen } = await open({ autoCutOnOpen: true }, STATUS.openedCut);
  expect(layoutLocks.getState()).toBe(1);
  await screen.unmount();
  expect(layoutLocks.getState()).toBe(0);
});

it('nothing changes the picture while the model runs, and its late result spares the next picture', async () => {
  let finish = () => {};
  // Stays pending until `finish` is called. Its result is an empty, fully transparent picture,
  // which would be plain to see if it ever landed.
  vi.mocked(runAutoBackgroundRemoval).mockReturnValue(
    new Promise((resolve) => (finish = () => resolve({ picture: new ImageData(SIDE, SIDE), usedAi: true }))),
  );
  const { screen, ...props } = await open({ autoCutOnOpen: true }, STATUS.openedCut);
  await button('Авто-вырезка ИИ').click();
  await says(STATUS.modelStarting);
  point('down', 100, 100);
  // The click before, the undo and the Escape all come during the model run, and none may have an
  // effect.
  await userEvent.keyboard('{Control>}z{/Control}{Escape}');
  expect([alpha(0, 0), alpha(100, 100)]).toEqual([0, 255]);
  expect(props.onClose).not.toHaveBeenCalled();

  // The same mounted dialog gets another file: the editor closes and opens again with the model's
  // promise still pending.
  await screen.rerender(<StickerBgEditorModal {...props} file={await fileOf(() => PAPER)} />);
  await says(STATUS.openedUncut);
  finish();
  // A click in between gives the late result time to arrive before the pixel is read.
  await choose('Двигать холст');
  expect(alpha(100, 100)).toBe(255);
});
