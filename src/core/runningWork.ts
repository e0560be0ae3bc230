/** What a reload of the page would end. */
export type RunningWork = 'call' | 'unsent';

const checks = new Set<() => RunningWork | null>();

/**
 * For whoever holds a call, or something that the user made or chose and that only this page has. It counts until the
 * page ends. Drafts don't count: they are stored.
 */
export function registerRunningWork(check: () => RunningWork | null): void {
  checks.add(check);
}

export function isRunning(work: RunningWork): boolean {
  return [...checks].some((check) => check() === work);
}
