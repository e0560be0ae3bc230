import type { Message } from '../../../../protocol/records';
import type { FileLease } from '../../../core/session/files';
import type { Session } from '../../../core/session/session';
import { BoundedCache } from '../../../core/tools/boundedCache';
import { autoDecryptLimit } from '../../../core/transfer/mediaTypes';

/** A note as the bar at the top knows it. */
export interface VoiceNoteTrack {
  id: string;
  messageId: string;
  /** The list it belongs to: "chat:<roomId>" or "history:<roomId>". */
  playbackContext: string;
  roomId: string;
  roomName: string;
  senderName: string;
  /** In seconds; 0 when the message doesn't tell. */
  duration: number;
  /** The player opens the file itself and holds it as long as it shows the note: lists come and go. */
  openFile: (isAutomatic?: boolean) => Promise<FileLease>;
  onMarkListened?: () => void;
}

/** A list of messages whose notes play one after the other. */
export interface VoiceNoteList {
  kind: 'chat' | 'history';
  roomId: string;
  roomName: string;
  messages: Message[];
}

/** The notes of a list in its order, also those that nobody has opened yet. */
export function listVoiceNotes(
  session: Session,
  { kind, roomId, roomName, messages }: VoiceNoteList,
): VoiceNoteTrack[] {
  const ownId = session.store.getState().user?.id;
  return messages
    .filter(({ type }) => type === 'voice')
    .map((message) => ({
      id: `${kind}-${message.id}`,
      messageId: message.id,
      playbackContext: `${kind}:${roomId}`,
      roomId,
      roomName,
      senderName: describeSpeaker(message, message.senderId === ownId),
      duration: message.duration,
      openFile: (isAutomatic) => session.openFile(message, isAutomatic ? { maxBytes: autoDecryptLimit(message) } : {}),
      onMarkListened: () => session.markMessageListened(message.id, roomId),
    }));
}

export function describeSpeaker({ senderDisplayName, senderUsername }: Message, isOwn: boolean): string {
  return senderDisplayName || senderUsername || (isOwn ? 'Вы' : 'Голосовое');
}

/** What plays next, for each list that a note was started in. */
export function createVoiceQueues() {
  const queues = new BoundedCache<string, VoiceNoteTrack[]>({ maxEntries: 10, isFirstInFirstOut: true });

  return {
    set(context: string, tracks: VoiceNoteTrack[]): void {
      if (context) queues.set(context, [...tracks]);
    },
    /** By message: a note that came from a chat has another id there. */
    after({ playbackContext, messageId }: VoiceNoteTrack): VoiceNoteTrack | null {
      const queue = queues.get(playbackContext) ?? [];
      const place = queue.findIndex((track) => track.messageId === messageId);
      return place < 0 ? null : (queue[place + 1] ?? null);
    },
    remove(isGone: (track: VoiceNoteTrack) => boolean): void {
      for (const context of queues.keys()) {
        const rest = queues.get(context)?.filter((track) => !isGone(track));
        queues.set(context, rest ?? []);
      }
    },
    clear: () => queues.clear(),
  };
}
