/*
 * Draws voice notes and round video notes by the phase that `useAttachment` reports. A file still
 * on offer becomes an `OfferedFile` card, and any other phase before `ready` goes to `FileState`.
 * Once there is a URL, the message type picks the player.
 */
import { VideoNoteBubble } from '../../../widgets/messages/voice/VideoNoteBubble';
import { useAttachment } from '../useAttachment';
import { FileState } from './FileState';
import type { BodyProps } from './MessageBody';
import { formatTime } from './MessageMeta';
import css from './NoteBody.module.css';
import { OfferedFile } from './OfferedFile';
import { VoiceNote } from './VoiceNote';

/** A voice note or a round video note. */
export function NoteBody({ message, isOwn, conversation, query }: BodyProps) {
  const file = useAttachment(conversation, message);
  const isRound = message.type === 'video_note';

  if (file.phase === 'offered') {
    return <OfferedFile message={message} file={file} attachments={conversation.attachments} query={query} />;
  }
  // Idle, loading and failed all end here, in a box of the note's own shape. Past this return
  // `file` is narrowed to `ready`, so `file.url` exists for both players below.
  if (file.phase !== 'ready') {
    return (
      <div className={isRound ? css.round : css.voice}>
        <FileState message={message} file={file} />
      </div>
    );
  }
  if (!isRound) {
    return (
      <VoiceNote message={message} notes={conversation.notes} fileUrl={file.url} isOwn={isOwn} isOutgoing={isOwn} />
    );
  }
  return (
    <VideoNoteBubble
      fileUrl={file.url}
      duration={message.duration}
      timeStr={formatTime(message.createdAt)}
      isOwn={isOwn}
      isRead={message.isRead}
      isListened={message.isListened}
      onPlay={() => conversation.notes.markListened(message)}
    />
  );
}
