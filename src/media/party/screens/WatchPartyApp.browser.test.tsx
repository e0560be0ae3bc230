/*
 * Mounts the watch party screen with the compact arrangement forced, and fails if any element
 * already in the page has its class changed before the lobby heading is visible.
 */
import '../../../widgets/look/scale.css';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SessionProvider } from '../../../widgets/session/SessionProvider';
import { standInSession } from '../../../widgets/testing/standInSession';
import WatchPartyApp from './WatchPartyApp';

it('a phone never sees the arrangement for wide windows, not even for a moment', async () => {
  const rearranged: Node[] = [];
  const observer = new MutationObserver((changes) => rearranged.push(...changes.map(({ target }) => target)));
  // Only class changes are recorded, so inserting nodes does not count. Observing has to start
  // before the render, or an early switch would be missed.
  observer.observe(document.body, { subtree: true, attributeFilter: ['class'] });
  const session = standInSession({}, { registerAbility: () => () => undefined });
  await render(
    <SessionProvider session={session}>
      <WatchPartyApp compact />
    </SessionProvider>,
  );
  await expect.element(page.getByText('Создать новую комнату')).toBeVisible();
  observer.disconnect();
  expect(rearranged).toEqual([]);
});
