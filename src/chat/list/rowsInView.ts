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
