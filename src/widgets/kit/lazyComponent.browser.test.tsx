/*
 * Checks that a screen loaded on demand still appears when its code arrives right after the first
 * drawing, or when its first import fails. Both tests draw `OnDemand` with an object from
 * `lazyComponent`, whose `component` stays null until a load succeeds.
 */
import { useLayoutEffect } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { lazyComponent } from './lazyComponent';
import { OnDemand } from './OnDemand';

const Player = () => <p>Плеер</p>;
const player = lazyComponent(async () => Player);

function Arrival() {
  useLayoutEffect(() => {
    // Layout effects run after the drawing that still saw null, but before passive effects.
    player.component = Player;
  }, []);
  return null;
}

test('code that arrives just when its screen was drawn without it still shows', async () => {
  await render(
    <>
      <OnDemand screen={player}>{(Screen) => <Screen />}</OnDemand>
      <Arrival />
    </>,
  );
  await expect.element(page.getByText('Плеер')).toBeVisible();
});

test('a screen that could not be loaded comes on the second try, without a reload of the page', async () => {
  let isOnline = false;
  const settings = lazyComponent(async () => {
    // A failed import leaves `component` null, so the next load calls this function again.
    if (isOnline) return Player;
    throw new TypeError('Failed to fetch dynamically imported module');
  });
  await render(<OnDemand screen={settings}>{(Screen) => <Screen />}</OnDemand>);
  await expect.element(page.getByText('QEL не загрузился')).toBeVisible();
  isOnline = true;
  await page.getByRole('button', { name: 'Повторить' }).click();
  await expect.element(page.getByText('Плеер')).toBeVisible();
});
