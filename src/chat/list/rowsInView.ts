const ROW_ID = 'msg-';

/** Every row carries this as its element's id. */
export function rowElementId(messageId: string): string {
  return `${ROW_ID}${messageId}`;
}

export function findRows(element: Element): HTMLElement[] {
  return [...element.querySelectorAll<HTMLElement>(`[id^="${ROW_ID}"]`)];
}

/** From top to bottom; the first and the last may be cut off. Blocks out of sight are skipped: they have no layout. */
export function rowsInView(scroller: HTMLElement): HTMLElement[] {
  const view = scroller.getBoundingClientRect();
  const isInView = (element: Element) => {
    const { top, bottom } = element.getBoundingClientRect();
    return bottom > view.top && top < view.bottom;
  };
  const blocks = [...(scroller.firstElementChild?.children ?? [])].filter(isInView);
  return blocks.flatMap(findRows).filter(isInView);
}

/** Where the messages in sight stand in the list. */
export interface Place {
  /** Notes them. Those that begin in sight count first: a picture that is cut off may still grow upwards. */
  take(order?: 'whole first' | 'topmost first'): void;
  /** How far they have been pushed down since, whatever was scrolled meanwhile. */
  drift(): number;
}

export function createPlace(scroller: HTMLElement): Place {
  let rows: { row: HTMLElement; offset: number }[] = [];
  const offsetOf = (row: HTMLElement) =>
    row.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;

  return {
    take: (order = 'whole first') => {
      rows = rowsInView(scroller).map((row) => ({ row, offset: offsetOf(row) }));
      const [first] = rows;
      if (order === 'whole first' && first && first.offset < scroller.scrollTop) rows.push(...rows.splice(0, 1));
    },
    drift: () => {
      const kept = rows.find(({ row }) => row.isConnected);
      return kept ? offsetOf(kept.row) - kept.offset : 0;
    },
  };
}

/** For browsers that keep the place themselves. */
export const KEPT_BY_BROWSER: Place = { take: () => undefined, drift: () => 0 };
