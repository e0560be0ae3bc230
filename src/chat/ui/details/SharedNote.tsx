import { formatListTime } from '../../../widgets/format/times';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { VideoNoteBubble } from '../../../widgets/voice/VideoNoteBubble';
import { VoiceNote } from '../message/VoiceNote';
import { useAttachment } from '../useAttachment';
import { LoadButton, SharedCard, type SharedItemProps } from './SharedItem';

export function SharedNote(props: SharedItemProps) {
  const { senderDisplayName, senderUsername } = props.message;
  return (
    <li>
      <SharedCard title={senderDisplayName || senderUsername || 'Участник'} message={props.message}>
        <Note {...props} />
      </SharedCard>
    </li>
  );
}

function Note({ message, conversation }: SharedItemProps) {
  const { notes } = conversation.media;
  const isOwn = useSessionState(({ user }) => user?.id === message.senderId);
  const file = useAttachment(conversation, message);
  const isRound = message.type === 'video_note';

  if (file.phase !== 'ready') {
    const label = isRound ? 'Загрузить видеокружочек' : 'Загрузить голосовое';
    return <LoadButton file={file} label={label} message={message} conversation={conversation} />;
  }
  if (!isRound) return <VoiceNote message={message} notes={notes} fileUrl={file.url} isOwn={isOwn} />;
  return (
    <VideoNoteBubble
      fileUrl={file.url}
      duration={message.duration}
      timeStr={formatListTime(message.createdAt)}
      isOwn={isOwn}
      isRead={message.isRead}
      isListened={message.isListened}
      onPlay={() => notes.heard(message)}
    />
  );
}
