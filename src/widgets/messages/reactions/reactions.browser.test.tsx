/*
 * Tries the reactions bar and the picker in a real browser, where clicks, focus and animations
 * behave as they do for people. The first test feeds the bar new props by hand, as its owner would
 * after a press. The second keeps the picker's open state in a small component and goes through
 * the ways to close it.
 */
import '../../look/scale.css';
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { MessageReactionsBar } from './MessageReactionsBar';
import { ReactionPickerPopover } from './ReactionPickerPopover';

// Comes with the theme; without it nothing moves.
document.documentElement.style.setProperty('--qel-ease-spring', 'ease');

/**
 * No users give a reaction with a count of 0, not an empty list.
 */
const fire = (userIds: string[]) => [{ emoji: '🔥', count: userIds.length, userIds }];

test('a pill tells whose reaction it is, bursts when it rises and keeps its tap from the message', async () => {
  const onToggle = vi.fn();
  const onRow = vi.fn();
  const bar = (userIds: string[]) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the message's row
    // biome-ignore lint/a11y/useKeyWithClickEvents: the same
    <div onClick={onRow}>
      <MessageReactionsBar
        messageId="1"
        reactions={fire(userIds)}
        currentUserId="me"
        isOwnMessage={false}
        onToggleReaction={onToggle}
      />
    </div>
  );
  const { container, rerender } = await render(bar(['anna']));
  // Each spark is an i element, and the bar draws no others.
  const sparks = () => container.querySelectorAll('i').length;
  expect(sparks()).toBe(0);

  await page.getByTitle('Поддержать реакцию').click();
  expect(onToggle).toHaveBeenCalledWith('🔥');
  expect(onRow).not.toHaveBeenCalled();

  // The count rises from 1 to 2, which starts a burst; the first render started none, as there was
  // nothing to compare with.
  await rerender(bar(['anna', 'me']));
  expect(sparks()).toBe(7); // at once: they don't last
  await expect.element(page.getByTitle('Нажмите, чтобы убрать реакцию')).toBeVisible();
  // Finishing the animations fires their end events, and the one on the emoji removes the burst.
  for (const animation of document.getAnimations()) animation.finish();
  await expect.poll(sparks).toBe(0);

  await rerender(bar([]));
  expect(container.querySelector('button')).toBeNull();
});

/**
 * The attribute on the button marks it as an opener, which the picker leaves out of its light
 * dismissal. Otherwise the press could close the picker and the click open it again. The margin
 * leaves room for the card above.
 */
function Message({ onSelect }: { onSelect: (emoji: string) => void }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <div style={{ position: 'relative', width: 40, marginTop: 300 }}>
        <button type="button" data-qel-react-btn="true" onClick={() => setOpen(!isOpen)}>
          +
        </button>
        <ReactionPickerPopover open={isOpen} onSelect={onSelect} onClose={() => setOpen(false)} />
      </div>
      <p>Рядом</p>
    </>
  );
}

test('the picker closes by its button, by Escape, by a press beside it and by choosing', async () => {
  const onSelect = vi.fn();
  await render(<Message onSelect={onSelect} />);
  const opener = page.getByRole('button', { name: '+' });
  const picker = page.getByRole('dialog', { name: 'Реакции' });
  // Each way is tried on a picker opened afresh. The last one has to expand the list first,
  // because 🍿 is not among the quick emojis.
  const closings = [
    () => opener.click(),
    () => userEvent.keyboard('{Escape}'),
    () => page.getByText('Рядом').click(),
    async () => {
      await page.getByRole('button', { name: 'Больше реакций' }).click();
      await page.getByRole('button', { name: '🍿' }).click();
    },
  ];
  for (const close of closings) {
    await opener.click();
    await expect.element(picker).toBeVisible();
    await close();
    await expect.element(picker).not.toBeInTheDocument();
  }
  // Exactly one call also proves that the other three ways choose nothing.
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('🍿');
});
