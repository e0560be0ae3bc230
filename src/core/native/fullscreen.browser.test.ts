/*
 * Follows what full screen asks of the shell, and in which order, and how a film still fills the
 * screen where elements can't.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { enterVideoFullscreen, exitVideoFullscreen, syncFullscreenOrientation } from './fullscreen';

/**
 * Booleans are calls for the system bars, strings are orientations. One list for both shows their
 * order.
 */
let asked: unknown[];

beforeEach(() => {
  asked = [];
  vi.stubGlobal('__QEL_TEST_CALL_PLUGIN__', {
    setFullscreenImmersive: async ({ enabled }: { enabled: boolean }) => asked.push(enabled),
    setScreenOrientation: async ({ orientation }: { orientation: string }) => asked.push(orientation),
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
});

it('turns the shell for a wide video even when the browser refuses full screen, and always turns it back', async () => {
  // Nobody has touched the page, so the browser refuses.
  await enterVideoFullscreen(document.createElement('video'));
  await exitVideoFullscreen();
  // Leaving undoes the steps in reverse: first the orientation, then the bars.
  expect(asked).toEqual([true, 'landscape', 'unspecified', false]);
});

it('leaves the orientation alone for an upright video, and everything without one', async () => {
  await enterVideoFullscreen(null);
  expect(asked).toEqual([]);
  // With `lockLandscape` false it returns right after the bars, so no orientation follows.
  syncFullscreenOrientation(true, false);
  expect(asked).toEqual([true]);
});

it('fills the screen with the film alone where nothing else can', async () => {
  const frame = document.createElement('div');
  const film = frame.appendChild(document.createElement('video'));
  const enter = vi.fn();
  // An own `undefined` hides the method inherited from the prototype, so the code falls through to
  // `webkitEnterFullscreen`.
  for (const element of [frame, film])
    Object.assign(element, { requestFullscreen: undefined, webkitRequestFullscreen: undefined });
  Object.assign(film, { webkitEnterFullscreen: enter });
  // The frame finds the film inside it and the film matches itself: one call each, two in all.
  await enterVideoFullscreen(frame);
  await enterVideoFullscreen(film);
  expect(enter).toHaveBeenCalledTimes(2);
});
