/*
 * Moves the clock from 23:59:30 past midnight and expects the label to change without a new render
 * call.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { DaySeparator } from './DaySeparator';

afterEach(() => void vi.useRealTimers());

it('follows the calendar while it is shown', async () => {
  const evening = new Date(2024, 2, 5, 23, 59, 30).getTime();
  // `setTimeout` stays real, so nothing that waits on it stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: evening });
  await render(<DaySeparator time={evening} className="" />);
  await expect.element(page.getByText('Сегодня')).toBeVisible();
  vi.advanceTimersByTime(60_000);
  await expect.element(page.getByText('Вчера')).toBeVisible();
});
