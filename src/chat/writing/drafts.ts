/*
 * Narrows the draft store, which is keyed by room id, to a single room: reads go straight to the
 * store, and writes merge a patch into what it holds.
 */
import type { Draft, DraftReply, DraftStore } from '../../core/session/drafts';

const EMPTY: Draft = { text: '', replyTo: null };

/** The unsent words of one room. */
export interface RoomDraft {
  get(): Draft;
  set(draft: Partial<Draft>): void;
  /** What could not be sent comes back, before anything written meanwhile. */
  giveBack(text: string, replyTo: DraftReply | null): void;
  subscribe(listener: () => void): () => void;
}

export function draftOf(drafts: DraftStore, roomId: string): RoomDraft {
  const get = () => drafts.store.getState()[roomId] ?? EMPTY;
  const set = (patch: Partial<Draft>) => {
    const before = get();
    const { text, replyTo } = { ...before, ...patch };
    // A patch that changes neither field doesn't reach the store.
    if (text !== before.text || replyTo !== before.replyTo) drafts.setDraft(roomId, text, replyTo);
  };
  return {
    get,
    set,
    // Without a text only the reply is restored, and only if no other was chosen meanwhile.
    giveBack: (text, replyTo) => {
      if (text) drafts.giveBack(roomId, text, replyTo);
      else if (replyTo && !get().replyTo) set({ replyTo });
    },
    subscribe: (listener) =>
      drafts.store.subscribe((now, before) => {
        if (now[roomId] !== before[roomId]) listener();
      }),
  };
}
