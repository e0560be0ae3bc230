/*
 * Shows one video from a chat as a card, with a load button until its file is ready and the player
 * after that. The outer component draws the frame, and the inner one follows the attachment.
 */
import { useAttachment } from '../../../chat/useAttachment';
import { formatSize } from '../../../widgets/format/size';
import { MobileChatVideo } from '../MobileChatVideo';
import { LoadButton, SharedCard, type SharedItemProps, WhenSeen } from './SharedItem';

export function SharedVideo(props: SharedItemProps) {
  return (
    <WhenSeen>
      <SharedCard title={props.message.fileName || 'Видео'} message={props.message}>
        <Video {...props} />
      </SharedCard>
    </WhenSeen>
  );
}

/**
 * A component of its own, so that `useAttachment` doesn't run before `WhenSeen` mounts it.
 */
function Video({ message, conversation }: SharedItemProps) {
  const { attachments } = conversation;
  const file = useAttachment(conversation, message);
  if (file.phase !== 'ready') {
    // A size of 0 is left out of the label instead of being shown as an empty file.
    const size = message.fileSize > 0 ? ` • ${formatSize(message.fileSize)}` : '';
    return <LoadButton file={file} label={`Загрузить видео${size}`} message={message} conversation={conversation} />;
  }
  return (
    <MobileChatVideo
      message={message}
      file={file}
      sizes={attachments.sizes}
      onDownload={() => void attachments.save(message)}
    />
  );
}
