/*
 * Checks in a real browser how sheets and questions share the focus, the back button, Escape, taps
 * and the layout lock. Small components below open them the way a screen would, and the tests
 * press real buttons or call the top back handler. What is checked depends on lists and counters
 * kept in modules, so a panel has to give back its trap, handlers and lock when it goes. State
 * changes reach the page a little later than the press, which is why most checks of the page wait
 * with `expect.element`.
 */
import '../look/scale.css';
import { useState } from 'react';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { isRunning } from '../../core/runningWork';
import { Slider } from '../fields/Slider';
import { TextField } from '../fields/TextField';
import { showNotice } from '../notices/notices';
import { Toast, wideToast } from '../notices/Toast';
import { invokeTopBackHandler } from '../overlays/backHandlers';
import { registerEscapeHandler } from '../overlays/escapeHandlers';
import { layoutLocks } from '../overlays/useLayoutLock';
import { ConfirmDialog } from './ConfirmDialog';
import { focusWhenReachable } from './focusTrap';
import { Overlay } from './Overlay';
import { Panel } from './Panel';
import { Sheet } from './Sheet';
import { SheetItem } from './SheetItem';

/**
 * `danger` and `busy` concern the question alone; the sheet beneath stays an ordinary one.
 * Confirming does nothing, so a question that disappears was cancelled.
 */
function DeletingRoom({ danger = false, busy = false }) {
  const [sheet, setSheet] = useState(false);
  const [asks, setAsks] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setSheet(true)}>
        Меню
      </button>
      <Sheet open={sheet} onClose={() => setSheet(false)} title="Чат">
        <SheetItem icon={null} label="Удалить чат" onClick={() => setAsks(true)} />
      </Sheet>
      <ConfirmDialog
        open={asks}
        danger={danger}
        busy={busy}
        title="Удалить?"
        onConfirm={() => undefined}
        onCancel={() => setAsks(false)}
      />
    </>
  );
}

function Replying() {
  const [open, setOpen] = useState(true);
  const reply = () => {
    // The sheet still covers the field, so this only stores the field as the place to return to.
    // The focus moves there once the sheet has closed.
    focusWhenReachable(document.getElementById('composer'));
    setOpen(false);
  };
  return (
    <>
      <TextField id="composer" aria-label="Сообщение" value="" onChange={() => undefined} />
      <Sheet open={open} onClose={() => setOpen(false)} label="Действия">
        <SheetItem icon={null} label="Ответить" onClick={reply} />
      </Sheet>
    </>
  );
}

/** Each sheet leads on to the next in the same moment in which it closes. */
function Renaming() {
  // One state for both sheets: the step to "name" removes the first and shows the second in the
  // same render, so the item that was pressed is gone when the second needs a place to return to.
  const [step, setStep] = useState<'menu' | 'name' | null>(null);
  const close = () => setStep(null);
  return (
    <>
      <button type="button" onClick={() => setStep('menu')}>
        Меню
      </button>
      <Sheet open={step === 'menu'} onClose={close} title="Чат">
        <SheetItem icon={null} label="Переименовать" onClick={() => setStep('name')} />
      </Sheet>
      <Sheet open={step === 'name'} onClose={close} title="Название">
        <TextField aria-label="Название" autoFocus value="" onChange={() => undefined} />
      </Sheet>
    </>
  );
}

/**
 * Locators look the element up at each use, so they can be made before anything is rendered. The
 * names come from the titles.
 */
const sheet = page.getByRole('dialog', { name: 'Чат' });
const question = page.getByRole('dialog', { name: 'Удалить?' });

/**
 * The sheet opens first and the question over it, on layer 160 against 60. The question is
 * therefore the first to get a back press or Escape.
 */
async function openBoth(properties: { danger?: boolean; busy?: boolean } = {}) {
  await render(<DeletingRoom {...properties} />);
  await page.getByRole('button', { name: 'Меню' }).click();
  await page.getByRole('button', { name: 'Удалить чат' }).click();
  await expect.element(question).toBeVisible();
}

describe('sheets and questions', () => {
  it('close one by one with the back button, and the focus returns to where it was', async () => {
    await openBoth();

    invokeTopBackHandler();
    await expect.element(question).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: 'Удалить чат' })).toHaveFocus();

    invokeTopBackHandler();
    await expect.element(sheet).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: 'Меню' })).toHaveFocus();
  });

  it('hold the layout from the first input until they close, but a reload only while there is typed text', async () => {
    const { unmount } = await render(
      <Sheet open onClose={() => undefined} title="Чат">
        <Slider label="Громкость" min={0} max={100} value={50} onChange={() => undefined} />
        <input aria-label="Название" />
      </Sheet>,
    );
    // The layout lock is a count set by an effect, while the reload question reads the fields at
    // the moment it is asked.
    const held = () => ({ layout: layoutLocks.getState() > 0, reload: isRunning('unsent') });
    expect(held()).toEqual({ layout: false, reload: false });
    await page.getByRole('slider').fill('70');
    // The lock follows only after a render and its effect, hence the polling. A slider holds no
    // typed text, so a reload stays free.
    await expect.poll(held).toEqual({ layout: true, reload: false });
    const name = page.getByRole('textbox');
    await name.fill('Поход');
    expect(held()).toEqual({ layout: true, reload: true });
    // An empty field equals the missing stored text, which counts as empty too. The layout stays
    // held, because the first input is remembered until the panel goes.
    await name.clear();
    expect(held()).toEqual({ layout: true, reload: false });
    // Renamed, or only searched for.
    await name.fill('Поход');
    // Set behind React's back, and still noticed: the attribute is compared with the value at each
    // question. Equal texts release the reload, and the longer name below holds it again.
    name.element().setAttribute('data-qel-stored', 'Поход');
    expect(held()).toEqual({ layout: true, reload: false });
    await name.fill('Поход в горы');
    expect(held()).toEqual({ layout: true, reload: true });
    await unmount();
    expect(held()).toEqual({ layout: false, reload: false });
  });

  it('answer a stray Enter with "no" when something would be lost', async () => {
    await openBoth({ danger: true });
    // With `danger` the cancel button gets the first focus, so the Enter below presses it.
    await expect.element(page.getByRole('button', { name: 'Отмена' })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(question).not.toBeInTheDocument();
  });

  it('hold the focus: Tab walks in a circle', async () => {
    await openBoth({ danger: true });
    const cancel = page.getByRole('button', { name: 'Отмена' });
    await expect.element(cancel).toHaveFocus();
    // The first Tab goes to the confirm button, the second to the edge behind it, which sends the
    // focus back to the first button.
    await userEvent.tab();
    await userEvent.tab();
    await expect.element(cancel).toHaveFocus();
    // Backwards from the first button lies the front edge. It sees that the focus came from inside
    // the panel and turns to the last button.
    await userEvent.tab({ shift: true });
    const confirm = page.getByRole('button', { name: 'Подтвердить' });
    await expect.element(confirm).toHaveFocus();
    // As a pressed button does that is disabled while something runs.
    (confirm.element() as HTMLElement).blur();
    // Now the focus comes from nowhere, so whichever edge gets it starts from the first button.
    await userEvent.tab();
    await expect.element(cancel).toHaveFocus();
  });

  it('cannot be dismissed while the action runs, nor can the sheet beneath', async () => {
    await openBoth({ busy: true });
    // The parent of the panel is the ground, so this counts as a tap beside the question.
    await question.element().parentElement?.click();
    // True although nothing closes: the busy question uses the press up, and the sheet beneath
    // never gets it.
    expect(invokeTopBackHandler()).toBe(true);
    await userEvent.keyboard('{Escape}');
    await expect.element(sheet).toBeInTheDocument();
    await expect.element(question).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Отмена' })).toBeDisabled();
  });

  it('take Escape before what was open under them', async () => {
    const closeSearch = vi.fn();
    // Registered before the sheet, so it lies below it in the stack. Its removal runs even when a
    // check fails.
    onTestFinished(registerEscapeHandler(closeSearch));
    await render(<Replying />);
    await userEvent.keyboard('{Escape}');
    expect(closeSearch).not.toHaveBeenCalled();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  });

  it('close by a click beside them, but not by a drag across their edge', async () => {
    const onClose = vi.fn();
    await render(
      <Sheet open title="Опрос" onClose={onClose}>
        <TextField aria-label="Вопрос" value="Едем?" onChange={() => undefined} />
      </Sheet>,
    );
    const field = page.getByLabelText('Вопрос');
    const ground = page.elementLocator(page.getByRole('dialog').element().parentElement as HTMLElement);
    const corner = { x: 2, y: 2 };
    // Both drags end in a click on the ground. The first is recognised by where it was pressed,
    // the second by where it was released.
    await userEvent.dragAndDrop(field, ground, { targetPosition: corner });
    await userEvent.dragAndDrop(ground, field, { sourcePosition: corner });
    expect(onClose).not.toHaveBeenCalled();
    // A fresh press on the ground clears the note of the panel, so this click does close.
    await ground.click({ position: corner });
    expect(onClose).toHaveBeenCalledOnce();
  });

  it('leave nothing else within reach but the notices', async () => {
    // Shown for a minute, so that the notice can't vanish in the middle of the test.
    await render(<Toast policy={{ ...wideToast, shownMs: 60_000 }} />);
    await openBoth();
    showNotice('Нет связи', 'error');
    // Calls the element's own focus method, since a real click on a covered button would wait in
    // vain. An inert element ignores the call.
    const focus = (name: string) => (page.getByRole('button', { name }).element() as HTMLElement).focus();

    for (const covered of ['Меню', 'Удалить чат']) {
      focus(covered);
      await expect.element(page.getByRole('button', { name: covered })).not.toHaveFocus();
    }
    await expect.element(page.getByText('Нет связи')).toBeVisible();
    focus('Закрыть уведомление');
    await expect.element(page.getByRole('button', { name: 'Закрыть уведомление' })).toHaveFocus();

    invokeTopBackHandler();
    await expect.element(question).not.toBeInTheDocument();
    invokeTopBackHandler();
    await expect.element(sheet).not.toBeInTheDocument();
    // With both traps gone the page is no longer inert, and the same call that failed above works.
    focus('Меню');
    await expect.element(page.getByRole('button', { name: 'Меню' })).toHaveFocus();
  });

  it('return the focus to where the first of them was opened', async () => {
    await render(<Renaming />);
    await page.getByRole('button', { name: 'Меню' }).click();
    await page.getByRole('button', { name: 'Переименовать' }).click();
    // The sheet and its field share a name; the role picks out the field.
    await expect.element(page.getByLabelText('Название').getByRole('textbox')).toHaveFocus();
    await userEvent.keyboard('{Escape}');
    // The item that opened the second sheet left with the first, so the second takes over the
    // first one's place to return to.
    await expect.element(page.getByRole('button', { name: 'Меню' })).toHaveFocus();
  });

  it('do not take the focus from what lies above them', async () => {
    // The prompt lies on layer 190 and the sheet on 60, so the sheet opens beneath although it
    // comes later.
    const screens = (isSheetOpen: boolean) => (
      <>
        <Overlay layer="prompt">
          <Panel aria-label="Обновление">
            <button type="button">Позже</button>
          </Panel>
        </Overlay>
        <Sheet open={isSheetOpen} onClose={() => undefined} title="Чат">
          <TextField aria-label="Название" autoFocus value="" onChange={() => undefined} />
        </Sheet>
      </>
    );
    const { rerender } = await render(screens(false));
    await userEvent.tab();
    await expect.element(page.getByRole('button', { name: 'Позже' })).toHaveFocus();
    await rerender(screens(true));
    await expect.element(sheet).toBeInTheDocument();
    // The field with `autoFocus` grabs the focus as it appears; the trap beneath the prompt then
    // gives it back.
    await expect.element(page.getByRole('button', { name: 'Позже' })).toHaveFocus();
  });

  it('leave the focus where a closing action has put it', async () => {
    await render(<Replying />);
    await page.getByRole('button', { name: 'Ответить' }).click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(page.getByLabelText('Сообщение')).toHaveFocus();
  });
});
