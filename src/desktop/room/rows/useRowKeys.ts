import { type FocusEvent, type KeyboardEvent, useRef } from 'react';

const ROW = '[data-row]';
/** The rows, and the buttons above them that load what is missing. */
const STOPS = `${ROW}, button:enabled:not(${ROW} *)`;
const ACTIONS = '[role=toolbar] > button';
/** These have their own use for the arrow keys. */
const KEEPS_ARROWS = 'audio, video, input, [role=slider], [role=dialog]';

/**
 * The list by keyboard. Up and down go from message to message, left and right through its actions, Tab through
 * everything in it and then out of the list, however long that is.
 *
 * `before` and `after` belong on empty elements around the list: Tab enters and leaves it through them.
 */
export function useRowKeys() {
  const content = useRef<HTMLDivElement>(null);
  const before = useRef<HTMLElement>(null);
  const after = useRef<HTMLElement>(null);

  const enter = ({ relatedTarget }: FocusEvent) => {
    const list = content.current?.parentElement;
    if (list && !list.contains(relatedTarget)) findEntry(list)?.focus({ preventScroll: true });
  };

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, shiftKey, currentTarget: list } = event;
    const target = event.target as HTMLElement;
    if (event.altKey || event.ctrlKey || event.metaKey || !list.contains(target)) return;

    if (key === 'Tab') {
      const row = target.closest(ROW);
      const edge = shiftKey ? row : all(row, ACTIONS).at(-1);
      // The browser goes on from the element that has the focus after this handler.
      if (!row || target === edge) (shiftKey ? before : after).current?.focus({ preventScroll: true });
      return;
    }
    if (shiftKey || target.closest(KEEPS_ARROWS)) return;
    const next = findNext(list, target, key);
    if (!next) return;
    event.preventDefault();
    next.focus({ preventScroll: true });
    next.scrollIntoView({ block: 'nearest' });
  };

  return {
    content,
    before: { ref: before, tabIndex: 0, onFocus: enter },
    after: { ref: after, tabIndex: 0, onFocus: enter },
    onKeyDown,
  };
}

/** The row that takes the focus when this one goes away. */
export function findNeighbour(row: HTMLElement): HTMLElement | undefined {
  const rows = all(row.closest('[role=log]'), ROW);
  const index = rows.indexOf(row);
  return rows[index + 1] ?? rows[index - 1];
}

function findNext(list: HTMLElement, target: HTMLElement, key: string): HTMLElement | undefined {
  const row = target.closest<HTMLElement>(ROW);
  switch (key) {
    case 'ArrowUp':
    case 'ArrowDown': {
      if (target === list) return findEntry(list);
      const stops = all(list, STOPS);
      return stops[stops.indexOf(row ?? target) + (key === 'ArrowUp' ? -1 : 1)];
    }
    case 'ArrowLeft':
    case 'ArrowRight': {
      const actions = all(row, ACTIONS);
      const index = actions.indexOf(target);
      return key === 'ArrowRight' ? actions[(index + 1) % actions.length] : actions.at(Math.max(0, index) - 1);
    }
    case 'Home':
      return all(list, ROW)[0];
    case 'End':
      return all(list, ROW).at(-1);
    default:
      return undefined;
  }
}

/** Among the rows in sight: the one that was searched for or jumped to, else the newest. */
function findEntry(list: HTMLElement): HTMLElement | undefined {
  const view = list.getBoundingClientRect();
  const isInSight = (row: HTMLElement) => {
    const { top, bottom } = row.getBoundingClientRect();
    return top < view.bottom && bottom > view.top;
  };
  return (
    all(list, '[data-ring="current hit"], [data-ring="jump"]').find(isInSight) ?? all(list, ROW).findLast(isInSight)
  );
}

function all(parent: Element | null, selector: string): HTMLElement[] {
  return [...(parent?.querySelectorAll<HTMLElement>(selector) ?? [])];
}
