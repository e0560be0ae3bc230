import { VideoNoteBubble } from '../../../widgets/voice/VideoNoteBubble';
import { useAttachment } from '../useAttachment';
import { OfferedFile } from './FileBody';
import { FileState } from './FileState';
import type { BodyProps } from './MessageBody';
import { timeOf } from './MessageMeta';
import css from './NoteBody.module.css';
import { VoiceNote } from './VoiceNote';

/** A voice note or a round video note. */
export function NoteBody({ message, isOwn, conversation }: BodyProps) {
  const file = useAttachment(conversation, message);
  const isRound = message.type === 'video_note';

  if (file.phase === 'offered') {
    return (
      <OfferedFile message={message} size={file.size} percent={file.percent} attachments={conversation.attachments} />
    );
  }
  if (file.phase !== 'ready') {
    return (
      <div className={isRound ? css.round : css.voice}>
        <FileState file={file} />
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
      timeStr={timeOf(message)}
      isOwn={isOwn}
      isRead={message.isRead}
      isListened={message.isListened}
      onPlay={() => conversation.notes.heard(message)}
    />
  );
}
