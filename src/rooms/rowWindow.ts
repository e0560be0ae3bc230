import { type RefObject, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

export const ROW_HEIGHT = 76;
/** Rows come and go a few at a time. */
const STEP = 4;
/** Rows drawn beyond each edge of the window. */
const SPARE = 5 * STEP;

/** The part of a long list that is worth drawing, when so much of it is scrolled past the top of the window. */
export function windowAt(scrolledPx: number, windowPx: number): { from: number; to: number } {
  const rowsUpTo = (px: number) => Math.floor(Math.max(0, px) / ROW_HEIGHT / STEP) * STEP;
  return { from: Math.max(0, rowsUpTo(scrolledPx) - SPARE), to: rowsUpTo(scrolledPx + windowPx) + STEP + SPARE };
}

/** Follows whatever scrolls the list. `scrolledPx` says where it begins, so that not even the first frame is empty. */
export function useRowWindow(list: RefObject<HTMLElement | null>, scrolledPx = 0) {
  const [shown, setShown] = useState(() => windowAt(scrolledPx, window.innerHeight));

  useEffect(() => {
    const update = () => {
      if (!list.current) return;
      const next = windowAt(-list.current.getBoundingClientRect().top, window.innerHeight);
      setShown((before) => (before.from === next.from && before.to === next.to ? before : next));
    };
    let frame = 0;
    const onScroll = () => {
      cancelAnimationFrame(frame);
      // Still in this frame, or a quick finger sees empty rows, but after everybody who asks for positions.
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
  }, [list]);

  return shown;
}
