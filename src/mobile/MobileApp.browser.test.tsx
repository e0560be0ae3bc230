/*
 * Mounts the whole compact app with its two big screens replaced by short texts, then signs in by
 * writing to the session's store. A room requested before the sign-in has to be open after it, and
 * notification permission must not be requested while the sign-in form is up.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { OwnUser, Room } from '../../protocol/records';
import type { Environment } from '../core/session/environment';
import { SessionProvider } from '../widgets/session/SessionProvider';
import { standInSession } from '../widgets/testing/standInSession';
import { useNavigation } from './frame';
import { MobileApp } from './MobileApp';

vi.mock('../auth/AuthScreen', () => ({ AuthScreen: () => <p>Вход</p> }));
// The replacement prints the open room's id, which makes the navigation state readable from the
// page.
vi.mock('./Messenger', () => ({
  Messenger() {
    return <p>Открыт: {useNavigation((state) => state.openRoomId)}</p>;
  },
}));

test('the chat that the shell asks for waits for the sign-in, and nobody is asked about notifications before it', async () => {
  const requestPermission = vi.fn();
  // 'default' means that the person has not decided yet, the one state in which a request would
  // bring up a prompt.
  vi.stubGlobal('Notification', { permission: 'default', requestPermission });
  onTestFinished(() => void vi.unstubAllGlobals());
  await page.viewport(390, 844);
  const visibility = { isForeground: () => true, isFocused: () => true, subscribe: () => () => undefined };
  const environment = { visibility } as Partial<Environment> as Environment;
  // The refresh never settles, so the user stays absent until the test sets one.
  const session = standInSession({}, { environment, refresh: () => new Promise(() => undefined) });
  await render(
    <SessionProvider session={session}>
      <MobileApp />
    </SessionProvider>,
  );
  expect(window).toHaveProperty('__qelMobileMounted', true);
  // A click counts as a user gesture, which a permission request may be waiting for.
  await userEvent.click(document.body);
  expect(requestPermission).not.toHaveBeenCalled();
  window.dispatchEvent(new CustomEvent('qel:open_room', { detail: { roomId: 'hike' } }));
  session.store.setState({ user: { id: 'me' } as OwnUser });
  session.store.setState({ rooms: [{ id: 'hike', type: 'text' } as Room] });
  await expect.element(page.getByText('Открыт: hike')).toBeVisible();
});
