/*
 * Opens the viewer in a real browser and works it by keys, mouse, wheel and made-up touches. The
 * first group uses pictures with ready addresses and checks stepping, zooming and closing. The
 * second uses pictures that must be opened first, and checks that each lease is released once,
 * even if it arrives after closing. `Viewing` plays the caller that holds the index. What is shown
 * is read back from the picture's name, its transform and the percentage on the bar.
 */
import '../look/scale.css';
import '../look/ground.css';
import { useState } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FileLease } from '../../core/session/files';
import { invokeTopBackHandler } from '../overlays/backHandlers';
import { type LightboxItem, MediaLightbox } from './MediaLightbox';

/** 300 × 200, so that there is room beside it. */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"><rect width="300" height="200" fill="${colour}"/></svg>`)}`;

/**
 * The caption becomes the picture's `alt`, so the colour's name tells which picture is shown.
 */
const ITEMS: LightboxItem[] = ['teal', 'plum', 'olive'].map((colour) => ({ url: picture(colour), caption: colour }));

interface ViewingProps {
  items?: LightboxItem[];
  start?: number;
  onDownload?: (item: LightboxItem) => void;
}

function Viewing({ items = ITEMS, start = 0, onDownload }: ViewingProps) {
  // null means closed: the viewer then gets an empty list but stays mounted, as with a real
  // caller.
  const [index, setIndex] = useState<number | null>(start);
  return (
    <MediaLightbox
      items={index === null ? [] : items}
      index={index ?? 0}
      onIndexChange={setIndex}
      onClose={() => setIndex(null)}
      onDownload={onDownload}
    />
  );
}

const viewer = page.getByRole('dialog');
const image = page.getByRole('img');
/**
 * Found by its `aria-label`, which stays the same while the text in it changes with the zoom.
 */
const percent = page.getByRole('button', { name: 'Сбросить масштаб 100%' });
/**
 * In this matrix `e` and `f` are the shift in pixels. It is the identity when the picture is
 * neither moved nor zoomed.
 */
const shownAt = () => new DOMMatrix((image.element() as HTMLElement).style.transform);

function touch(kind: 'touchstart' | 'touchmove' | 'touchend', ...places: [x: number, y: number][]) {
  const target = image.element();
  const fingers = places.map(([clientX, clientY], identifier) => new Touch({ identifier, target, clientX, clientY }));
  // `touches` lists the fingers still on the screen, so it is empty at the end; the lifted ones
  // are in `changedTouches`.
  const touches = kind === 'touchend' ? [] : fingers;
  target.dispatchEvent(new TouchEvent(kind, { touches, changedTouches: fingers, bubbles: true, cancelable: true }));
}

/**
 * One finger, from (200, 300) by the given distance, with a stop halfway.
 */
function swipe(x: number, y: number) {
  touch('touchstart', [200, 300]);
  touch('touchmove', [200 + x / 2, 300 + y / 2]);
  touch('touchmove', [200 + x, 300 + y]);
  touch('touchend', [200 + x, 300 + y]);
}

// Set before each test, since one of them makes the screen smaller.
beforeEach(() => page.viewport(390, 844));

describe('the viewer', () => {
  it('walks in a circle by key, button and finger', async () => {
    // 7 is beyond the list and is clamped to 2, the last picture. The next step leads round to the
    // first.
    await render(<Viewing start={7} />);
    await expect.element(image).toHaveAccessibleName('olive');
    await page.getByRole('button', { name: 'Следующее изображение' }).click();
    await expect.element(image).toHaveAccessibleName('teal');
    await userEvent.keyboard('{ArrowLeft}');
    await expect.element(image).toHaveAccessibleName('olive');
    // A finger moving right brings the previous picture, so "olive" gives way to "plum".
    swipe(60, 10);
    await expect.element(image).toHaveAccessibleName('plum');
    // Almost as far down as sideways: this isn't a step, and the second picture stays.
    swipe(-60, 55);
    await expect.element(page.getByText('2 / 3')).toBeVisible();
  });

  it('can be closed on the smallest phone, among hundreds of pictures', async () => {
    await page.viewport(320, 568);
    const many = Array.from({ length: 200 }, () => ITEMS[0] as LightboxItem);
    // The last position gives the longest counter, "200 / 200", and `onDownload` adds a button,
    // which leaves the least room for closing.
    await render(<Viewing items={many} start={199} onDownload={() => {}} />);
    const close = page.getByRole('button', { name: 'Закрыть просмотр' });
    await expect.element(close).toBeVisible();
    expect(close.element().getBoundingClientRect().right).toBeLessThanOrEqual(320);
  });

  it('pans a zoomed picture instead of leaving it, and another picture is whole again', async () => {
    await render(<Viewing />);
    await userEvent.keyboard('+');
    await expect.element(percent).toHaveTextContent('150%');
    swipe(-60, 20);
    // The shift equals the finger's path and isn't multiplied by the zoom of 1.5.
    await expect.poll(() => [shownAt().e, shownAt().f]).toEqual([-60, 20]);
    await userEvent.keyboard('{ArrowRight}');
    await expect.element(image).toHaveAccessibleName('plum');
    expect(shownAt().isIdentity).toBe(true);
    await expect.element(percent).toHaveTextContent('100%');
    // The first picture was left zoomed and moved; coming back to it must not restore that.
    await userEvent.keyboard('{ArrowLeft}');
    await expect.element(image).toHaveAccessibleName('teal');
    expect(shownAt().isIdentity).toBe(true);
  });

  it('leaves two fingers alone', async () => {
    await render(<Viewing />);
    touch('touchstart', [100, 300], [200, 300]);
    // The fingers move 90 and 100 px to the left, which would be far enough for a step if one
    // finger did it.
    touch('touchmove', [10, 300], [100, 300]);
    touch('touchend', [10, 300], [100, 300]);
    await expect.element(image).toHaveAccessibleName('teal');
    expect(shownAt().isIdentity).toBe(true);
  });

  it('zooms by double click and wheel', async () => {
    await render(<Viewing />);
    await image.dblClick();
    await expect.element(percent).toHaveTextContent('200%');
    // `dispatchEvent` returns false when a listener has called `preventDefault`. So true means
    // that the wheel was left to the browser.
    const turn = (properties: WheelEventInit) =>
      image.element().dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, ...properties }));
    expect(turn({ deltaY: 3 })).toBe(true);
    expect(turn({ deltaY: 3, ctrlKey: true })).toBe(false); // else the page would zoom, too
    // One step down from 200%: the turn without Ctrl changed nothing.
    await expect.element(percent).toHaveTextContent('150%');
  });

  it('closes by a click beside the picture, but not at the end of a drag', async () => {
    await render(<Viewing />);
    await userEvent.keyboard('+');
    await userEvent.dragAndDrop(image, page.getByText('teal')); // the click that follows belongs to the viewer itself
    await expect.element(viewer).toBeVisible();
    // Back to the whole picture, so that the clicks below meet it in its usual place and size.
    await userEvent.keyboard('0');
    await image.click();
    await expect.element(viewer).toBeVisible();
    // A point that misses everything `CONTENT` matches: the bar, the picture, the buttons and the
    // caption.
    await viewer.click({ position: { x: 200, y: 150 } });
    await expect.element(viewer).not.toBeInTheDocument();
  });

  it('closes by Escape and the back button, and takes neither while it is empty', async () => {
    for (const close of [() => userEvent.keyboard('{Escape}'), invokeTopBackHandler]) {
      const { unmount } = await render(<Viewing />);
      await expect.element(viewer).toBeVisible();
      await close();
      await expect.element(viewer).not.toBeInTheDocument();
      // false says that no handler took the call. The component is still mounted here, so an empty
      // viewer must have given up its place among the handlers.
      expect(invokeTopBackHandler()).toBe(false);
      await unmount();
    }
  });
});

describe('pictures of messages', () => {
  // The item's `url` is just a colour and can't be loaded; the readable address comes with the
  // lease from `open`.
  const leased = (url: string) => {
    const release = vi.fn();
    return { item: { url, open: vi.fn(async () => ({ url: picture(url), release })) }, release };
  };

  it('are held as long as they are shown, and saved from where they can be read', async () => {
    const [first, second] = [leased('teal'), leased('plum')];
    const save = vi.fn();
    await render(<Viewing items={[first.item, second.item]} onDownload={save} />);
    await page.getByRole('button', { name: 'Скачать изображение' }).click();
    // The address from the lease, not the bare "teal" of the item.
    expect(save).toHaveBeenCalledWith(expect.objectContaining({ url: picture('teal') }));
    expect(first.release).not.toHaveBeenCalled();

    await userEvent.keyboard('{ArrowRight}');
    await expect.element(image).toHaveAttribute('src', picture('plum'));
    // Stepping on gives the first lease back, while the second is held until the viewer closes.
    expect(first.release).toHaveBeenCalledOnce();
    expect(second.release).not.toHaveBeenCalled();
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => second.release.mock.calls.length).toBe(1);
  });

  it('are given back when they come too late', async () => {
    const release = vi.fn();
    let arrive = (_: FileLease) => {};
    const file = new Promise<FileLease>((resolve) => {
      arrive = resolve;
    });
    await render(<Viewing items={[{ url: 'a', open: () => file }]} />);
    await userEvent.keyboard('{Escape}');
    // The viewer is closed by now, so nobody will show this file, and its lease has to be released
    // on arrival.
    arrive({ url: picture('teal'), release });
    await expect.poll(() => release.mock.calls.length).toBe(1);
  });

  it('say that they failed where no arrow covers it', async () => {
    const open = () => Promise.reject(new Error('offline'));
    await render(<Viewing items={['a', 'b'].map((url) => ({ url, open }))} />);
    await expect.element(page.getByRole('alert')).toBeVisible();
    const error = page.getByRole('alert').element().getBoundingClientRect();
    // The end of the word is common to "Предыдущее" and "Следующее", so this finds both arrows.
    for (const arrow of page.getByRole('button', { name: /ее изображение/ }).elements()) {
      const { left, right, top } = arrow.getBoundingClientRect();
      // No overlap: the arrow ends left of the error, begins right of it, or lies below it.
      expect(right <= error.left || left >= error.right || top >= error.bottom).toBe(true);
    }
  });

  it('can be tried again', async () => {
    // Fails once and then succeeds, so the picture can appear only if the button calls `open`
    // again.
    const open = vi
      .fn()
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValue({ url: picture('teal'), release: vi.fn() });
    await render(<Viewing items={[{ url: 'a', open }]} />);
    await page.getByRole('button', { name: 'Повторить' }).click();
    await expect.element(image).toBeVisible();
  });
});
