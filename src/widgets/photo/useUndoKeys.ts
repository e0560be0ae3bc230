import { useEffect, useEffectEvent } from 'react';

/**
 * Ctrl+Z, and Ctrl+Shift+Z or Ctrl+Y. Heard on the window: a button that was just disabled leaves the focus nowhere.
 * In a field for text they belong to the text.
 */
export function useUndoKeys(actions: { undo(): void; redo(): void }, blocked: boolean): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const letter = latinLetterOf(event);
    if (!(event.ctrlKey || event.metaKey) || event.altKey || (letter !== 'z' && letter !== 'y')) return;
    if (event.target instanceof HTMLTextAreaElement) return;
    event.preventDefault();
    if (blocked) return;
    if (letter === 'y' || event.shiftKey) actions.redo();
    else actions.undo();
  });

  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKeyDown(event);
    window.addEventListener('keydown', listen, true);
    return () => window.removeEventListener('keydown', listen, true);
  }, []);
}

/** On a Russian layout the key types another letter, so its place counts. */
function latinLetterOf({ key, code }: KeyboardEvent): string {
  return (/^[a-z]$/i.test(key) ? key : code.replace('Key', '')).toLowerCase();
}
