import type { KeyboardEvent } from 'react';

/** Arrows move the focus among the buttons of a row or grid, so that Tab doesn't have to pass hundreds of them. */
export function walkButtons(event: KeyboardEvent<HTMLElement>, columns: number): void {
  const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns };
  const step = steps[event.key];
  if (!step) return;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll('button')];
  buttons[buttons.indexOf(event.target as HTMLButtonElement) + step]?.focus();
}
