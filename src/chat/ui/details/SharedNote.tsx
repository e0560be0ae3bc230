/*
 * Shows a voice note or a round video note in a card with a title and a time. `useAttachment`
 * gives the state of the file, and until that is `ready` a placeholder or a load button takes the
 * player's place. Both players are tied to the `notes` of the conversation's media.
 */
import { VideoNoteBubble } from '../../../widgets/messages/voice/VideoNoteBubble';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { VoiceNote } from '../message/VoiceNote';
import { useAttachment } from '../useAttachment';
import { isForTap, LoadButton, SharedCard, type SharedItemProps } from './SharedItem';
import css from './SharedItem.module.css';

export function SharedNote(props: SharedItemProps) {
  const { message, wording } = props;
  return (
    <li>
      <SharedCard title={wording.noteTitle(message)} time={wording.formatTime(message.createdAt)}>
        <Note {...props} />
      </SharedCard>
    </li>
  );
}

function Note({ message, conversation, wording }: SharedItemProps) {
  const { notes } = conversation.media;
  const isOwn = useSessionState(({ user }) => user?.id === message.senderId);
  const file = useAttachment(conversation, message);
  const isRound = message.type === 'video_note';

  // A failed or offered note skips the placeholder, because without the button nobody could fetch
  // it. In a layout without a placeholder the button also covers the loading phase, disabled and
  // with the percentage as its text.
  if (file.phase !== 'ready') {
    if (wording.placeholder && !isForTap(file)) return <p className={css.placeholder}>{wording.placeholder}</p>;
    const label = isRound ? 'Загрузить видеокружочек' : 'Загрузить голосовое';
    return <LoadButton file={file} label={label} message={message} conversation={conversation} />;
  }
  if (!isRound) return <VoiceNote message={message} notes={notes} fileUrl={file.url} isOwn={isOwn} />;
  return (
    <VideoNoteBubble
      fileUrl={file.url}
      duration={message.duration}
      timeStr={wording.formatTime(message.createdAt)}
      isOwn={isOwn}
      isRead={message.isRead}
      isListened={message.isListened}
      onPlay={() => notes.markListened(message)}
    />
  );
}
