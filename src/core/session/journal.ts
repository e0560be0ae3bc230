import type { Moment, SessionEvent } from './sessionEvent';

export interface JournalEntry {
  event: SessionEvent;
  moment: Moment;
}

/**
 * An answer from the server is as old as its request: whatever happened since then is missing in it.
 * Whoever loads something keeps a journal meanwhile and repeats it on what came.
 */
export interface Journal<Entry = JournalEntry> {
  note(entry: Entry): void;
  /** `since` grows while the work goes on. */
  during<Result>(work: (since: readonly Entry[]) => Promise<Result>): Promise<Result>;
}

export function createJournal<Entry = JournalEntry>(): Journal<Entry> {
  const readers = new Set<Entry[]>();
  return {
    note: (entry) => {
      for (const since of readers) since.push(entry);
    },
    during: async (work) => {
      const since: Entry[] = [];
      readers.add(since);
      try {
        return await work(since);
      } finally {
        readers.delete(since);
      }
    },
  };
}
