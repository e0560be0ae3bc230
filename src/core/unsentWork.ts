const checks = new Set<() => boolean>();

/** For whoever holds something that the user made or chose, and that only this page has. It counts until the page ends. */
export function registerUnsentWork(hasAny: () => boolean): void {
  checks.add(hasAny);
}

/** Whether a reload would lose something. Drafts don't count: they are stored. */
export function hasUnsentWork(): boolean {
  return [...checks].some((hasAny) => hasAny());
}
