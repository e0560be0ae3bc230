/*
 * Holds a password change in flight and tries the ways out of the sheet in both layouts. Escape
 * and the back handler must not close it in either; the close button works in the wide layout
 * alone, where closesWhileSaving is true.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, User } from '../../../protocol/records';
import { compact, wide } from '../../core/session/layoutPolicy';
import { invokeTopBackHandler } from '../../widgets/overlays/backHandlers';
import { SessionProvider } from '../../widgets/session/SessionProvider';
import { standInEnvironment, standInSession } from '../../widgets/testing/standInSession';
import { DevPasswordSheet } from './DevPasswordSheet';

test.each([
  { layout: compact, closesByButton: false },
  { layout: wide, closesByButton: true },
])('while the password is saved, no key closes the sheet ($layout.layout)', async ({ layout, closesByButton }) => {
  // Never settles, so the sheet stays busy to the end of the test.
  const environment = standInEnvironment({ apiFetch: () => new Promise(() => undefined) });
  const session = standInSession({ user: { id: 'a' } as OwnUser }, { getPolicy: () => layout, environment });
  const onClose = vi.fn();
  await render(
    <SessionProvider session={session}>
      <DevPasswordSheet account={{ id: 'b', username: 'boris' } as User} onClose={onClose} />
    </SessionProvider>,
  );
  await page.getByPlaceholder(/^Новый пароль/).fill('новая гавань');
  await page.getByPlaceholder('Повторите новый пароль').fill('новая гавань');
  await userEvent.keyboard('{Enter}');
  // Waits until saving shows, as the keys below are blocked only from then on.
  await expect.element(page.getByRole('button', { name: 'Сохранение…' })).toBeDisabled();

  await userEvent.keyboard('{Escape}');
  // True means that the step back was handled, though the sheet stays open.
  expect(invokeTopBackHandler()).toBe(true);
  expect(onClose).not.toHaveBeenCalled();

  // Clicked through the DOM, since the locator's own click would wait for a button that can be
  // clicked, and a locked one may never be.
  const closeButton = page.getByRole('button', { name: 'Закрыть' }).element() as HTMLElement;
  closeButton.click();
  expect(onClose).toHaveBeenCalledTimes(closesByButton ? 1 : 0);
});
