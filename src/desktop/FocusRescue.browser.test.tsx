/*
 * Checks in a real browser that a button disabled while focused gets the focus back once it is
 * enabled, unless the person has moved on.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FocusRescue } from './FocusRescue';

const upload = page.getByRole('button', { name: 'Загрузить' });
const other = page.getByRole('button', { name: 'Отмена' });

const draw = (busy: boolean) => (
  <>
    <FocusRescue />
    <button type="button" disabled={busy}>
      Загрузить
    </button>
    <button type="button">Отмена</button>
  </>
);

test.each([
  ['has the focus again', async () => {}, upload],
  ['leaves the focus where the person went meanwhile', () => userEvent.tab(), other],
] as const)('a control that was disabled while it worked %s', async (_, use, focused) => {
  const { rerender } = await render(draw(false));
  upload.element().focus();
  await rerender(draw(true));
  // The browser takes the focus away only when it draws the page.
  await expect.poll(() => document.activeElement).toBe(document.body);
  // Nothing happens here in the first case. In the second, Tab passes over the disabled button and
  // lands on the other one.
  await use();
  await rerender(draw(false));
  await expect.element(focused).toHaveFocus();
});
