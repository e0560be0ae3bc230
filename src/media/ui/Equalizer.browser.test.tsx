/*
 * Checks in a browser that the equalizer scrolls into view when it mounts and leaves no slider
 * behind when it is removed.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { MediaPlayerEngine } from '../engine/MediaPlayerEngine';
import { browserMediaAccess } from '../links/browserMediaAccess';
import { Equalizer } from './Equalizer';

test('opened below the edge of its screen, it comes into view, and closes again', async () => {
  const engine = new MediaPlayerEngine(browserMediaAccess);
  // The spacer leaves 10 of 500 pixels free, so the faders start out of sight.
  const phone = (isOpen: boolean) => (
    <div style={{ height: 500, overflow: 'auto' }}>
      <div style={{ height: 490 }} />
      {isOpen && <Equalizer engine={engine} compact />}
    </div>
  );
  const screen = await render(phone(true));
  await expect.element(screen.getByRole('slider').last()).toBeInViewport({ ratio: 1 });

  await screen.rerender(phone(false));
  await expect.element(screen.getByRole('slider')).not.toBeInTheDocument();
});
