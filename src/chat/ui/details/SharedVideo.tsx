/*
 * Shows one shared video as a titled card, with the player or a button inside. The inner component
 * asks for the state of the attachment: a ready file goes to the player, and every other phase
 * becomes a load button.
 */
import { ChatVideo } from '../message/ChatVideo';
import { useAttachment } from '../useAttachment';
import { WhenSeen } from '../WhenSeen';
import { LoadButton, SharedCard, type SharedItemProps } from './SharedItem';
import css from './SharedItem.module.css';

export function SharedVideo(props: SharedItemProps) {
  const { message, wording } = props;
  const title = wording.videoTitle(message);
  return (
    <WhenSeen>
      <SharedCard title={title} isFileName={title === message.fileName} time={wording.formatTime(message.createdAt)}>
        <div className={css.screen}>
          <Video {...props} />
        </div>
      </SharedCard>
    </WhenSeen>
  );
}

function Video({ message, conversation, wording }: SharedItemProps) {
  const { attachments } = conversation;
  const file = useAttachment(conversation, message);
  if (file.phase !== 'ready') {
    // An offered file brings its own size, and the other phases use the one in the message. With 0
    // bytes the label ends after its words, without a dot.
    const bytes = file.phase === 'offered' ? file.size : message.fileSize;
    const size = bytes > 0 ? ` • ${wording.formatSize(bytes)}` : '';
    return <LoadButton file={file} label={`Загрузить видео${size}`} message={message} conversation={conversation} />;
  }
  return (
    <ChatVideo
      message={message}
      file={file}
      sizes={attachments.sizes}
      fillsParent
      onDownload={() => void attachments.downloadAttachment(message, 'details')}
    />
  );
}
