/*
 * Binds a room id to the shared draft store, so that the composer can read, patch and watch its
 * draft without naming the room. Nothing is cached here.
 */
import type { DraftReply, DraftStore, MessageDraft } from '../../core/session/drafts';

/**
 * Shared by rooms without an entry, so repeated reads return the same object.
 */
const EMPTY: MessageDraft = { text: '', replyTo: null };

/** The unsent text and reply of one room. */
export interface RoomDraft {
  get(): MessageDraft;
  set(draft: Partial<MessageDraft>): void;
  /** Puts back what could not be sent, in front of anything written meanwhile. */
  giveBack(text: string, replyTo: DraftReply | null, writtenAt?: number): void;
  subscribe(listener: () => void): () => void;
}

export function draftOf(drafts: DraftStore, roomId: string): RoomDraft {
  const get = () => drafts.store.getState()[roomId] ?? EMPTY;
  const set = (patch: Partial<MessageDraft>) => {
    const before = get();
    const { text, replyTo } = { ...before, ...patch };
    if (text !== before.text || replyTo !== before.replyTo) drafts.setDraft(roomId, text, replyTo);
  };
  return {
    get,
    set,
    giveBack: (text, replyTo, writtenAt) => {
      // `writtenAt` lets the store order several returned texts by age.
      if (text) drafts.giveBack(roomId, text, replyTo, writtenAt);
      else if (replyTo && !get().replyTo) set({ replyTo });
    },
    subscribe: (listener) =>
      drafts.store.subscribe((now, before) => {
        // Changes to the drafts of other rooms don't wake the listener.
        if (now[roomId] !== before[roomId]) listener();
      }),
  };
}
