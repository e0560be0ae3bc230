/*
 * Sends raw touch events through the browser's debugging protocol, for gestures that need a finger
 * to stay down or move. A gesture finds the middle of its target, opens a protocol session for its
 * own duration and drives one finger through it. The protocol session exists only in Chromium.
 */
import type { CDPSession, Locator, Page } from 'playwright';

/** Fingers on a phone's screen: Playwright itself can only tap. */
async function touch(page: Page, run: (finger: Finger) => Promise<void>): Promise<void> {
  const inspector = await page.context().newCDPSession(page);
  await run(createFinger(inspector));
  await inspector.detach();
}

interface Finger {
  down(x: number, y: number): Promise<unknown>;
  move(x: number, y: number): Promise<unknown>;
  up(): Promise<unknown>;
}

function createFinger(inspector: CDPSession): Finger {
  // For `touchEnd` the list of points stays empty, as the protocol demands: no finger is left on
  // the screen.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    inspector.send('Input.dispatchTouchEvent', { type, touchPoints });
  return {
    down: (x, y) => send('touchStart', { x, y }),
    move: (x, y) => send('touchMove', { x, y }),
    up: () => send('touchEnd'),
  };
}

async function middleOf(target: Locator): Promise<{ x: number; y: number }> {
  // Scrolling comes first, because the box is measured from the viewport's corner, as touch points
  // are.
  await target.scrollIntoViewIfNeeded();
  const box = await target.boundingBox();
  if (!box) throw new Error(`Not on the screen: ${target}`);
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/** Keeps the finger there until `opened` shows. */
export async function hold(target: Locator, opened: Locator): Promise<void> {
  const { x, y } = await middleOf(target);
  await touch(target.page(), async (finger) => {
    await finger.down(x, y);
    await opened.waitFor();
    await finger.up();
  });
}

/** Moves the finger sideways through these distances, in px, and lets go. */
export async function swipe(target: Locator, ...distances: number[]): Promise<void> {
  const { x, y } = await middleOf(target);
  await touch(target.page(), async (finger) => {
    await finger.down(x, y);
    // Each distance counts from the starting point: with x at 200, distances 40 and 90 lead to 240
    // and then 290.
    for (const distance of distances) await finger.move(x + distance, y);
    await finger.up();
  });
}
