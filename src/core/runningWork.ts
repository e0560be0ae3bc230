/** What a reload of the page would end. */
export type RunningWork = 'call' | 'unsent';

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
  return [...checks].some((check) => check() === work);
}
