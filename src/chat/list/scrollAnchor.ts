import { rowsInView } from './rowsInView';

/** Tells how far the messages in sight have been pushed by what has grown above them. */
export interface ScrollAnchor {
  /** Notes where they stand. Those that begin in sight count first: a picture that is cut off may still grow upwards. */
  set(order?: 'whole first' | 'topmost first'): void;
  /** How far they have been pushed down since, whatever was scrolled meanwhile. */
  drift(): number;
}

/** For browsers with scroll anchoring of their own. */
export const NATIVE_ANCHOR: ScrollAnchor = { set: () => undefined, drift: () => 0 };

export function createScrollAnchor(scroller: HTMLElement): ScrollAnchor {
  if (getComputedStyle(scroller).overflowAnchor === 'auto') return NATIVE_ANCHOR;
  let rows: { row: HTMLElement; offset: number }[] = [];
  const offsetOf = (row: HTMLElement) =>
    row.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;

  return {
    set: (order = 'whole first') => {
      rows = rowsInView(scroller).map((row) => ({ row, offset: offsetOf(row) }));
      const [first] = rows;
      if (order === 'whole first' && first && first.offset < scroller.scrollTop) rows.push(...rows.splice(0, 1));
    },
    drift: () => {
      const kept = rows.find(({ row }) => row.isConnected);
      const distance = kept ? offsetOf(kept.row) - kept.offset : 0;
      // Rounding alone differs by less, and each correction would stop the momentum of a fling.
      return Math.abs(distance) < 1 ? 0 : distance;
    },
  };
}
