import type { KeyboardEvent } from 'react';

const MENU = '[data-row-menu]';

/** The arrow keys go from message to message; Enter opens the menu of the one they have reached. */
export function moveBetweenRows(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget: list, target } = event;
  const step = { ArrowUp: -1, ArrowDown: 1 }[key];
  const isOnRow = (target as Element).matches(MENU);
  if (!step || !(isOnRow || target === list)) return;

  event.preventDefault();
  const menus = [...list.querySelectorAll<HTMLElement>(MENU)];
  const { bottom } = list.getBoundingClientRect();
  const next = isOnRow
    ? menus[menus.indexOf(target as HTMLElement) + step]
    : menus.findLast((menu) => menu.getBoundingClientRect().top < bottom);
  next?.focus();
}
