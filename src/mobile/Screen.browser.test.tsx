/*
 * Checks how Screen places its scrolling body when the list inside changes without a remount. One
 * list stores its position in the frame under a tab's name, and the others start at zero.
 */
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createStore } from 'zustand/vanilla';
import { outsideOfCall } from '../calls/session/callState';
import { standInSession } from '../widgets/testing/standInSession';
import { createFrame, FrameProvider } from './frame';
import { Screen } from './Screen';

it('each list begins at its top, and the one that is kept where it was left', async () => {
  const calls = { store: createStore(() => outsideOfCall), load: async () => ({ join: async () => undefined }) };
  const frame = createFrame(standInSession(), calls);
  // 3000 pixels of content in a height of 400 leave room to scroll. The tree keeps its shape
  // between calls, so the same body element is reused and would otherwise carry its position over.
  const show = (list: string) => (
    <FrameProvider frame={frame}>
      <div style={{ display: 'flex', height: 400 }}>
        <Screen title="Чаты" shows={list} keepsPlaceOf={list === 'all' ? 'chats' : undefined}>
          <p style={{ height: 3000 }}>{list}</p>
        </Screen>
      </div>
    </FrameProvider>
  );
  const { rerender } = await render(show('all'));
  const scrollTo = async (top: number) => {
    const body = page.getByRole('paragraph').element().parentElement as HTMLElement;
    // The listener is attached before the position changes, because the scroll event arrives
    // later; waiting for it lets Screen record the position first.
    const scrolled = new Promise((resolve) => body.addEventListener('scroll', resolve, { once: true }));
    body.scrollTop = top;
    await scrolled;
  };
  const place = () => page.getByRole('paragraph').element().parentElement?.scrollTop;

  await scrollTo(900);
  await rerender(show('groups'));
  expect(place()).toBe(0);
  await scrollTo(500);
  await rerender(show('channels'));
  expect(place()).toBe(0);
  // The 500 reached in 'groups' must not have replaced the 900 stored for 'all'.
  await rerender(show('all'));
  expect(place()).toBe(900);
});
