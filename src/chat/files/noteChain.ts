import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Message } from '../../../protocol/records';
import { findRoom } from '../../core/session/sessionState';
import { globalVoicePlayer } from '../../widgets/messages/voice/globalVoicePlayer';
import { announceMedia } from '../../widgets/messages/voice/mediaEvents';
import { listVoiceNotes, type VoiceNoteList } from '../../widgets/messages/voice/voiceQueue';
import type { ChatContext } from '../chatContext';

/** Voice notes of a list play one after the other. */
export interface NoteChain {
  readonly playbackContext: string;
  /** The pending note: it starts as soon as its player is mounted. */
  readonly store: StoreApi<{ nextId: string | null }>;
  /** Call when a note's player mounts. Returns the unregister. */
  registerPlayer(messageId: string): () => void;
  /** Call when a note starts: hands the list's notes to the global player. */
  queueRoomVoiceNotes(): void;
  /** For round video notes too. */
  markListened(message: Message): void;
  playNextVoiceNote(ended: Message, wasEarpiece: boolean): void;
  /** Call when the pending note has started, or its list is closed: it must not start at the next visit. */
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

  return {
    playbackContext,
    store,
    registerPlayer: (messageId) => {
      players.add(messageId);
      return () => players.delete(messageId);
    },
    queueRoomVoiceNotes: () => {
      const roomName = findRoom(session.store.getState(), roomId)?.displayName ?? '';
      const list = { kind, roomId, roomName, messages: [...getMessages()] };
      globalVoicePlayer.setQueue(playbackContext, listVoiceNotes(session, list));
    },
    markListened: ({ id }) => session.markMessageListened(id, roomId),
    playNextVoiceNote: ({ id }, wasEarpiece) => {
      const messages = getMessages();
      const index = messages.findIndex((message) => message.id === id);
      const next = index < 0 ? undefined : messages.slice(index + 1).find(({ type }) => type === 'voice');
      if (!next) return;
      if (players.has(next.id)) {
        return announceMedia('qel:voice-autoplay', { messageId: next.id, playbackContext, wasEarpiece });
      }
      store.setState({ nextId: next.id });
      reveal?.(next.id);
    },
    cancelPending: () => store.setState({ nextId: null }),
  };
}
