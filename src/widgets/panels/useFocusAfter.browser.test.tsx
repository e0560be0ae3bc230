/*
 * Checks in a browser where the focus goes when a form closes: to the heading if the form's own
 * field had it, and nowhere if the person was already in a field outside.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useFocusAfter } from './useFocusAfter';

function Row({ isEdited }: { isEdited: boolean }) {
  const title = useFocusAfter<HTMLHeadingElement>(isEdited);
  return (
    <>
      <h2 ref={title} tabIndex={-1}>
        Бот
      </h2>
      {isEdited && <input aria-label="Имя" />}
      <input aria-label="Поиск" />
    </>
  );
}

test.each([
  { focused: 'Имя', next: page.getByRole('heading') },
  { focused: 'Поиск', next: page.getByLabelText('Поиск') },
])('a form that closes while "$focused" has the focus', async ({ focused, next }) => {
  // The form must be shown first, as the hook acts only on the change from true to false.
  const { rerender } = await render(<Row isEdited />);
  (page.getByLabelText(focused).element() as HTMLElement).focus();
  await rerender(<Row isEdited={false} />);
  await expect.element(next).toHaveFocus();
});
