/*
 * Measures the picture while its container changes size. On a touch screen a lower height at the
 * same width is ignored: 300×300 after 300×600 stays at 600. At 600×200 the width is new, so 200
 * counts.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ChatBackgroundLayer } from './ChatBackgroundLayer';
import { DEFAULT_CHAT_BG_SETTINGS } from './options';

afterEach(() => void vi.restoreAllMocks());

it.each([
  { screen: 'a touch screen', isTouch: true, heights: [600, 600, 200, 700] },
  { screen: 'a desktop', isTouch: false, heights: [600, 300, 200, 700] },
])('on $screen the picture is as high as it should be behind a keyboard', async ({ isTouch, heights }) => {
  // Must stand before the render: the layer asks once, when its element is attached.
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: isTouch } as MediaQueryList);
  const draw = (width: number, height: number) => (
    <div style={{ position: 'relative', width, height }}>
      <ChatBackgroundLayer chatBgUrl="data:image/gif;base64," settings={DEFAULT_CHAT_BG_SETTINGS} />
    </div>
  );
  const { rerender } = await render(draw(300, 600));
  const shown = () => document.querySelector('[data-qel-chat-bg-img]')?.clientHeight;
  const seen: unknown[] = [];
  // As it opens, behind a keyboard, on a turned phone, in a larger window.
  for (const [width, height] of [
    [300, 600],
    [300, 300],
    [600, 200],
    [600, 700],
  ] as const) {
    await rerender(draw(width, height));
    // A `ResizeObserver` reports after layout, later than the frame's own callbacks, so the new
    // height is certain only in the second frame.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    seen.push(shown());
  }
  expect(seen).toEqual(heights);
});
