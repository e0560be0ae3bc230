/*
 * Connects one voice note's player to the `NoteChain` of its list. The player reports plays,
 * listening and its end to the chain, and the chain's `nextId` tells a note that it should start
 * by itself when it mounts.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { useRoom } from '../../../rooms/useRoom';
import { VoiceNotePlayer } from '../../../widgets/messages/voice/VoiceNotePlayer';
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

/** A voice note. When it ends, the next one of its list starts. */
export function VoiceNote({ message, notes, fileUrl, isOwn, isOutgoing }: VoiceNoteProps) {
  // The selector yields a boolean, so a change of `nextId` re-renders only the notes whose answer
  // changed.
  const isNext = useStore(notes.store, ({ nextId }) => nextId === message.id);
  const roomName = useRoom(message.roomId)?.displayName ?? '';
  // What `registerPlayer` returns becomes the effect's cleanup, so keep the arrow's implicit
  // return.
  useEffect(() => notes.registerPlayer(message.id), [notes, message.id]);

  return (
    <VoiceNotePlayer
      message={message}
      playbackContext={notes.playbackContext}
      fileUrl={fileUrl}
      roomName={roomName}
      isOwn={isOwn}
      isOutgoing={isOutgoing}
      autoPlayOnMount={isNext}
      onAutoPlayConsumed={notes.cancelPending}
      onPlay={notes.queueRoomVoiceNotes}
      onHeard={() => notes.markListened(message)}
      onEnded={({ wasEarpiece }) => notes.playNextVoiceNote(message, wasEarpiece)}
    />
  );
}
