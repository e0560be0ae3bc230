import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

/** Rows are added and removed this many at a time. */
const STEP = 4;
/** Rows drawn beyond each edge of the window. */
const SPARE = 5 * STEP;

/** The rows to render when `scrolledPx` of the list lie above the top of the window. */
export function windowAt(scrolledPx: number, windowPx: number, rowHeight: number): { from: number; to: number } {
  const rowsUpTo = (px: number) => Math.floor(Math.max(0, px) / rowHeight / STEP) * STEP;
  return { from: Math.max(0, rowsUpTo(scrolledPx) - SPARE), to: rowsUpTo(scrolledPx + windowPx) + STEP + SPARE };
}

/** Follows any scrolling ancestor. `scrolledPx` is the initial position, so that the first frame already has rows. */
export function useRowWindow(list: RefObject<HTMLElement | null>, rowHeight: number, scrolledPx = 0) {
  const [shown, setShown] = useState(() => windowAt(scrolledPx, window.innerHeight, rowHeight));

  useEffect(() => {
    const update = () => {
      if (!list.current) return;
      const next = windowAt(-list.current.getBoundingClientRect().top, window.innerHeight, rowHeight);
      setShown((before) => (before.from === next.from && before.to === next.to ? before : next));
    };
    let frame = 0;
    const onScroll = () => {
      cancelAnimationFrame(frame);
      // Renders after the other scroll handlers have read the layout, but in this frame: fast scrolling shows no gaps.
      frame = requestAnimationFrame(() => flushSync(update));
    };
    update();
    document.addEventListener('scroll', onScroll, { capture: true, passive: true });
    window.addEventListener('resize', update);
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('scroll', onScroll, { capture: true });
      window.removeEventListener('resize', update);
    };
  }, [list, rowHeight]);

  return shown;
}
