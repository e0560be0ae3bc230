/*
 * Checks in a browser that a message which throws while it is drawn gives way to the notice, that
 * its neighbour stays, and that new data in the same place is drawn again.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { MessageBoundary } from './MessageBoundary';

/**
 * An object without `text` ends in `fail()`, because `?.` skips the whole chain and leaves
 * undefined for `??`.
 */
function Text({ message }: { message: { text?: string } }) {
  return <p>{message.text?.toUpperCase().trim() ?? fail()}</p>;
}

function fail(): never {
  throw new Error('broken');
}

/**
 * The index as key keeps the same boundary across the rerender, so recovery has to come from the
 * changed `message`, not from a fresh mount.
 */
function Chat({ messages }: { messages: { text?: string }[] }) {
  return messages.map((message, index) => (
    <MessageBoundary key={String(index)} message={message}>
      <Text message={message} />
    </MessageBoundary>
  ));
}

test('a broken message leaves the others alone and returns once it is mended', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const sound = { text: 'привет' };
  const { rerender } = await render(<Chat messages={[{}, sound]} />);
  await expect.element(page.getByText('ПРИВЕТ')).toBeVisible();
  await expect.element(page.getByText('Не удалось показать сообщение')).toBeVisible();

  await rerender(<Chat messages={[{ text: 'снова тут' }, sound]} />);
  await expect.element(page.getByText('СНОВА ТУТ')).toBeVisible();
});
