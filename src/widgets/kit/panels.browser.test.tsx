/*
 * Runs sheets, questions and the toast in a real browser and checks who has the focus, what
 * closes, and when. Two small hosts keep the open state, as callers have to: one stacks a question
 * on a sheet, the other moves the focus while its sheet closes. The panel tests go through roles
 * and visible names, with real key presses. The toast is tested apart from them, on fake timers.
 */
import { useState } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { invokeTopBackHandler } from '../overlays/backHandlers';
import { ConfirmDialog } from './ConfirmDialog';
import { Sheet } from './Sheet';
import { SheetItem } from './SheetItem';
import { TextField } from './TextField';

/**
 * The menu item opens the question without closing the sheet, so two panels lie on top of each
 * other. `danger` and `busy` go straight to the question.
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
    // The field gets the focus while the sheet is still open. Closing must then not hand it back
    // to whatever had it before.
    document.getElementById('composer')?.focus();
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

const sheet = page.getByRole('dialog', { name: 'Чат' });
const question = page.getByRole('dialog', { name: 'Удалить?' });

async function openBoth(properties: { danger?: boolean; busy?: boolean } = {}) {
  await render(<DeletingRoom {...properties} />);
  await page.getByRole('button', { name: 'Меню' }).click();
  await page.getByRole('button', { name: 'Удалить чат' }).click();
  await expect.element(question).toBeVisible();
}

describe('sheets and questions', () => {
  it('close one by one with the back button, and the focus returns to where it was', async () => {
    await openBoth();

    // The question opened last, so it has to go first. The focus then falls to the item in the
    // sheet that opened it, and after the second call to the button that opened the sheet.
    invokeTopBackHandler();
    await expect.element(question).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: 'Удалить чат' })).toHaveFocus();

    invokeTopBackHandler();
    await expect.element(sheet).not.toBeInTheDocument();
    await expect.element(page.getByRole('button', { name: 'Меню' })).toHaveFocus();
  });

  it('answer a stray Enter with "no" when something would be lost', async () => {
    await openBoth({ danger: true });
    await expect.element(page.getByRole('button', { name: 'Отмена' })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    // `onConfirm` changes nothing here, so the question can go away only through `onCancel`.
    await expect.element(question).not.toBeInTheDocument();
  });

  it('hold the focus: Tab walks in a circle', async () => {
    await openBoth({ danger: true });
    const cancel = page.getByRole('button', { name: 'Отмена' });
    await expect.element(cancel).toHaveFocus();
    // The question has two stops: the first Tab goes from "Отмена" to "Подтвердить", the second
    // wraps round to "Отмена". Shift+Tab from the first stop then wraps to the last.
    await userEvent.tab();
    await userEvent.tab();
    await expect.element(cancel).toHaveFocus();
    await userEvent.tab({ shift: true });
    const confirm = page.getByRole('button', { name: 'Подтвердить' });
    await expect.element(confirm).toHaveFocus();
    // As a pressed button does that is disabled while something runs.
    (confirm.element() as HTMLElement).blur();
    await userEvent.tab();
    await expect.element(cancel).toHaveFocus();
  });

  it('cannot be dismissed while the action runs', async () => {
    await openBoth({ busy: true });
    await userEvent.keyboard('{Escape}');
    // This clicks the element around the dialog, where a click would otherwise count as a
    // dismissal.
    await question.element().parentElement?.click();
    invokeTopBackHandler(); // reaches the sheet below instead
    await expect.element(sheet).not.toBeInTheDocument();
    await expect.element(question).toBeVisible();
    await expect.element(page.getByRole('button', { name: 'Отмена' })).toBeDisabled();
  });

  it('leave the focus where a closing action has put it', async () => {
    await render(<Replying />);
    await page.getByRole('button', { name: 'Ответить' }).click();
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
    await expect.element(page.getByLabelText('Сообщение')).toHaveFocus();
  });
});

describe('the toast', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  it('gives every new text its full time', async () => {
    const { Toast } = await import('./Toast');
    const done = vi.fn();
    const { rerender } = await render(<Toast text="Первый" onDone={done} />);
    vi.advanceTimersByTime(1000);
    await rerender(<Toast text="Второй" onDone={done} />);
    // By now 3599 ms have passed since the first text, but 2599 since the second. A timer left
    // over from the first would have fired at 2600. One more millisecond completes the second
    // text's own 2600.
    vi.advanceTimersByTime(2599);
    expect(done).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(done).toHaveBeenCalledOnce();
  });
});
