/*
 * Checks in a real browser that onBackButton keeps a guard entry in the history, so that going
 * back calls the handler instead of leaving the page. The tests move through the real history and
 * read the guard from its state.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { onBackButton } from './backButton';

const isGuarded = () => Boolean(history.state?.qelBackGuard);

async function goBack(): Promise<void> {
  // The listener must be there before the move, which history.back() only starts: popstate comes
  // later.
  const moved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  history.back();
  await moved;
}

/** What the browser knows of clicks: the test's own are none to it. */
function setActivation(isActive: boolean): void {
  vi.spyOn(navigator, 'userActivation', 'get').mockReturnValue({ isActive, hasBeenActive: isActive });
}

afterEach(async () => {
  vi.restoreAllMocks();
  // A guard left standing would make the next test begin as guarded.
  if (isGuarded()) await goBack();
});

it('closes one thing with each press, and lets the page go when nothing is left', async () => {
  const open = ['sheet', 'chat'];
  const stop = onBackButton(() => open.pop() !== undefined);
  // Browsers would pass over it.
  expect(isGuarded()).toBe(false);
  document.body.click();
  expect(isGuarded()).toBe(true);

  // The first press takes 'chat' and leaves the sheet, the second leaves nothing. The guard may
  // return a little after popstate, hence the polling.
  for (const left of [['sheet'], []]) {
    await goBack();
    await expect.poll(isGuarded).toBe(true);
    expect(open).toEqual(left);
  }
  // The handler now finds an empty list and returns false, so no new guard is set.
  await goBack();
  expect(isGuarded()).toBe(false);

  // The person stayed and opened something again.
  document.body.click();
  open.push('chat');
  await goBack();
  await expect.poll(isGuarded).toBe(true);
  expect(open).toEqual([]);

  stop();
  const handler = vi.fn(() => true);
  // Stopped at once. The guard from before still gives goBack an entry to leave, but the handler
  // must stay silent.
  onBackButton(handler)();
  await goBack();
  expect(handler).not.toHaveBeenCalled();
});

it('is ready after a long press, but not after a touch that only scrolled', () => {
  setActivation(false);
  const stop = onBackButton(() => false);
  const release = () => window.dispatchEvent(new PointerEvent('pointerup'));
  release();
  expect(isGuarded()).toBe(false);
  setActivation(true);
  release();
  expect(isGuarded()).toBe(true);
  stop();
});

it('is ready at once where somebody has already clicked, as when a tablet is turned', () => {
  setActivation(true);
  // The guard is set during the call itself and outlasts the immediate stop; afterEach removes it.
  onBackButton(() => false)();
  expect(isGuarded()).toBe(true);
});
