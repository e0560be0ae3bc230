import { getDesktopBridge } from './native/desktopBridge';
import { isNative } from './native/shell';

/**
 * What a reload of the page would end. The recording of a call stands apart: it is lost with the page, but saved when
 * the person signs out. Files and texts are unsent work too, named so that one can say afterwards what was lost.
 */
export type RunningWork = 'call' | 'recording' | 'unsent' | 'files' | 'text';

const checks = new Set<() => RunningWork | null>();

/**
 * For whoever holds a call, or something that the user typed, made or chose and that only this page has. Drafts don't
 * count: they are stored. Returns the removal.
 */
export function registerRunningWork(check: () => RunningWork | null): () => void {
  checks.add(check);
  return () => void checks.delete(check);
}

export function isRunning(work: RunningWork): boolean {
  const kinds: (RunningWork | null)[] = work === 'unsent' ? ['unsent', 'files', 'text'] : [work];
  return [...checks].some((check) => kinds.includes(check()));
}

let mayClose = false;

/** Where the back button, a reload or a closed tab ends the page, only the browser can ask. The shells have their own ways. */
export function askBeforeClosing(): void {
  if (isNative || getDesktopBridge()) return;
  window.addEventListener('beforeunload', (event) => {
    if (!mayClose && (isRunning('unsent') || isRunning('recording'))) event.preventDefault();
  });
}

/** For buttons that have said what will be lost. */
export function reloadPage(): void {
  mayClose = true;
  location.reload();
}
