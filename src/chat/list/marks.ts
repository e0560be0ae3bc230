import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { createStore, type StoreApi } from 'zustand/vanilla';

/** What highlights rows for a while. A store of its own, because thousands of rows subscribe to it. */
export interface Marks {
  /** The target of the latest jump. */
  jumpedToId: string | null;
  /** What was searched for, and the messages that have it. */
  query: string;
  hits: ReadonlySet<string>;
  currentHitId: string | null;
}

export interface RowMark {
  ring: 'jump' | 'current hit' | 'hit' | null;
  /** To be marked in the row's texts; "" in rows without it. */
  query: string;
}

export const NO_HITS: Omit<Marks, 'jumpedToId'> = { query: '', hits: new Set(), currentHitId: null };

export function createMarks(): StoreApi<Marks> {
  return createStore<Marks>(() => ({ jumpedToId: null, ...NO_HITS }));
}

export function useRowMark({ marks }: { marks: StoreApi<Marks> }, messageId: string): RowMark {
  return useStore(
    marks,
    useShallow((state) => markOf(state, messageId)),
  );
}

function markOf({ jumpedToId, query, hits, currentHitId }: Marks, messageId: string): RowMark {
  const isHit = hits.has(messageId);
  const hitRing = currentHitId === messageId ? 'current hit' : isHit ? 'hit' : null;
  return { ring: jumpedToId === messageId ? 'jump' : hitRing, query: isHit ? query : '' };
}
