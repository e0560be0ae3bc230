/*
 * Checks that a prompt which becomes due during fullscreen is held back, and that leaving
 * fullscreen is enough to show it, with no further change of the store.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { standInUpdater } from './testing/standInUpdater';
import { Updates } from './Updates';
import { UpdaterProvider } from './useUpdater';

test('the prompt waits while something fills the screen', async () => {
  const { updater } = standInUpdater({ client: 'web', release: 'ota' });
  // In this situation the prompt would be open from the start and cover the button.
  updater.store.setState({ showUpdatePrompt: false });
  await render(
    <UpdaterProvider value={updater}>
      <button type="button" onClick={({ currentTarget }) => currentTarget.requestFullscreen()}>
        Видео
      </button>
      <Updates />
    </UpdaterProvider>,
  );
  // Browsers grant fullscreen only on a user's gesture, hence a real click.
  await page.getByRole('button', { name: 'Видео' }).click();
  await expect.poll(() => document.fullscreenElement).not.toBeNull();
  updater.store.setState({ showUpdatePrompt: true });
  // React gets a frame to render; without it, the absence would prove nothing.
  await new Promise(requestAnimationFrame);
  expect(document.querySelector('[role=dialog]')).toBeNull();

  await document.exitFullscreen();
  await expect.element(page.getByRole('dialog')).toBeVisible();
});
