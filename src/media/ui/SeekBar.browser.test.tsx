/*
 * Tries the seek bar with clicks, drags and arrow keys, and checks when it reports a seek or a
 * hold and when it must stay silent.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SeekBar } from './SeekBar';

/**
 * Clicks a quarter of the way along a bar 200 pixels wide, which also focuses it for the arrow
 * keys. `force` lets the click go ahead on a disabled bar too.
 */
async function showBar(props: { duration: number; disabled?: boolean }) {
  const [onSeek, onHold] = [vi.fn(), vi.fn()];
  const screen = await render(
    <div style={{ width: 200 }}>
      <SeekBar position={3725} buffered={0} onSeek={onSeek} onHold={onHold} {...props} />
    </div>,
  );
  await screen.getByRole('slider').click({ position: { x: 50, y: 10 }, force: true });
  return { screen, onSeek, onHold };
}

test('a click seeks once and lets go; the arrows stay within the track', async () => {
  const { screen, onSeek, onHold } = await showBar({ duration: 3728 });
  expect(onSeek).toHaveBeenCalledOnce();
  // 50 of 200 pixels is 0.25; one digit of precision leaves room for rounding.
  expect(onSeek.mock.lastCall?.[0] / 3728).toBeCloseTo(0.25, 1);
  // Polled, because the release is reported from an effect after the redraw.
  await expect.poll(() => onHold.mock.calls).toEqual([[true], [false]]);
  await expect.element(screen.getByText('62:05')).toBeVisible();

  // The position is still 3725, as the mock moves nothing. Adding 5 gives 3730, which is cut to
  // the duration of 3728.
  await userEvent.keyboard('{ArrowRight}');
  expect(onSeek).toHaveBeenLastCalledWith(3728);
});

test.each([
  ['seeks when it is let go', 'a', 1],
  ['does not reach over into the next track', 'b', 0],
])('a drag %s', async (_name, trackId, times) => {
  const onSeek = vi.fn();
  const bar = (id: string) => <SeekBar trackId={id} position={0} duration={100} buffered={0} onSeek={onSeek} />;
  const screen = await render(bar('a'));
  const slider = screen.getByRole('slider').element() as HTMLElement;
  // No real pointer is down.
  slider.setPointerCapture = () => {};
  const point = (type: string) => slider.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: 50 }));
  point('pointerdown');
  // The drag must be drawn before the next step, since the release handler acts on the last
  // rendered state.
  await expect.poll(() => slider.ariaValueNow).not.toBe('0');
  await screen.rerender(bar(trackId));
  point('pointerup');
  expect(onSeek).toHaveBeenCalledTimes(times);
});

// A length of zero and an explicit `disabled` must both block the pointer and the keys.
test.each([{ duration: 0 }, { duration: 4000, disabled: true }])('with %o it takes no input', async (props) => {
  const { onSeek, onHold } = await showBar(props);
  await userEvent.keyboard('{ArrowRight}');
  expect(onSeek).not.toHaveBeenCalled();
  expect(onHold).not.toHaveBeenCalled();
});
