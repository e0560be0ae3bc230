import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { globalVoicePlayer } from '../../widgets/voice/globalVoicePlayer';
import { announceMedia } from '../../widgets/voice/mediaEvents';
import { listVoiceNotes, type VoiceNoteList } from '../../widgets/voice/voiceQueue';
import type { ChatContext } from '../context';

/** Voice notes of a list play one after the other. */
export interface NoteChain {
  readonly playbackContext: string;
  /** The note whose turn has come before its player is there. */
  readonly store: StoreApi<{ nextId: string | null }>;
  /** A player for this note is on the page; the returned function when it leaves. */
  joins(messageId: string): () => void;
  /** A voice note was started: the bar learns what follows it. */
  plays(): void;
  /** Some of it has played. For round video notes too. */
  heard(message: Message): void;
  ended(message: Message, wasEarpiece: boolean): void;
  tookTurn(): void;
  /** The list is no longer shown: its pending note must not start at the next opening. */
  cancelPending(): void;
}

interface NoteList extends Pick<VoiceNoteList, 'kind' | 'roomId'> {
  getMessages(): readonly Message[];
  /** Scrolls there, so that the note's player appears. */
  reveal?(messageId: string): void;
}

export function createNoteChain({ session }: ChatContext, { kind, roomId, getMessages, reveal }: NoteList): NoteChain {
  const playbackContext = `${kind}:${roomId}`;
  const store = createStore<{ nextId: string | null }>(() => ({ nextId: null }));
  const players = new Set<string>();
  const clearPending = () => store.setState({ nextId: null });

  return {
    playbackContext,
    store,
    joins: (messageId) => {
      players.add(messageId);
      return () => players.delete(messageId);
    },
    plays: () => {
      const roomName = session.store.getState().rooms.find(({ id }) => id === roomId)?.displayName ?? '';
      const list = { kind, roomId, roomName, messages: [...getMessages()] };
      globalVoicePlayer.setQueue(playbackContext, listVoiceNotes(session, list));
    },
    heard: ({ id }) => session.markMessageListened(id, roomId),
    ended: ({ id }, wasEarpiece) => {
      const messages = getMessages();
      const place = messages.findIndex((message) => message.id === id);
      const next = place < 0 ? undefined : messages.slice(place + 1).find(({ type }) => type === 'voice');
      if (!next) return;
      if (players.has(next.id)) {
        return announceMedia('qel:voice-autoplay', { messageId: next.id, playbackContext, wasEarpiece });
      }
      store.setState({ nextId: next.id });
      reveal?.(next.id);
    },
    tookTurn: clearPending,
    cancelPending: clearPending,
  };
}
