import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { useRoom } from '../../../rooms/useRoom';
import { VoiceNotePlayer } from '../../../widgets/voice/VoiceNotePlayer';
import type { NoteChain } from '../../files/noteChain';

interface VoiceNoteProps {
  message: Message;
  /** `conversation.notes`, or `conversation.media.notes` in the room's details. */
  notes: NoteChain;
  fileUrl: string;
  isOwn: boolean;
  /** Lies on an outgoing bubble. */
  isOutgoing?: boolean;
}

/** A voice note that takes its turn among the others of its list. */
export function VoiceNote({ message, notes, fileUrl, isOwn, isOutgoing }: VoiceNoteProps) {
  const isNext = useStore(notes.store, ({ nextId }) => nextId === message.id);
  const roomName = useRoom(message.roomId)?.displayName ?? '';
  useEffect(() => notes.joins(message.id), [notes, message.id]);

  return (
    <VoiceNotePlayer
      message={message}
      playbackContext={notes.playbackContext}
      fileUrl={fileUrl}
      roomName={roomName}
      isOwn={isOwn}
      isOutgoing={isOutgoing}
      autoPlayOnMount={isNext}
      onAutoPlayConsumed={notes.tookTurn}
      onPlay={notes.plays}
      onHeard={() => notes.heard(message)}
      onEnded={({ wasEarpiece }) => notes.ended(message, wasEarpiece)}
    />
  );
}
