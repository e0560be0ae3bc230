import { expect, it, vi } from 'vitest';
import { onBackButton } from './backButton';

const isGuarded = () => Boolean(history.state?.qelBackGuard);

async function goBack(): Promise<void> {
  const moved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }));
  history.back();
  await moved;
}

it('closes one thing with each press, and lets the page go when nothing is left', async () => {
  const open = ['sheet', 'chat'];
  const stop = onBackButton(() => open.pop() !== undefined);
  expect(isGuarded()).toBe(true);

  await goBack();
  expect([open, isGuarded()]).toEqual([['sheet'], true]);
  await goBack();
  expect([open, isGuarded()]).toEqual([[], true]);
  await goBack();
  expect(isGuarded()).toBe(false);

  // The person stayed and opened something again.
  window.dispatchEvent(new PointerEvent('pointerdown'));
  open.push('chat');
  await goBack();
  expect([open, isGuarded()]).toEqual([[], true]);

  stop();
  const handler = vi.fn(() => true);
  onBackButton(handler)();
  await goBack();
  expect(handler).not.toHaveBeenCalled();
});
