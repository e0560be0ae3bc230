import { excerpt } from '../../../core/excerpt';
import { formatSize } from '../../../widgets/format/size';
import { MobileChatVideo } from '../message/ChatVideo';
import { useAttachment } from '../useAttachment';
import { LoadButton, SharedCard, type SharedItemProps, WhenSeen } from './SharedItem';
import css from './SharedItem.module.css';

export function SharedVideo(props: SharedItemProps) {
  return (
    <WhenSeen>
      <SharedCard title={excerpt(props.message.fileName) || 'Видео'} message={props.message}>
        <div className={css.screen}>
          <Video {...props} />
        </div>
      </SharedCard>
    </WhenSeen>
  );
}

function Video({ message, conversation }: SharedItemProps) {
  const { attachments } = conversation;
  const file = useAttachment(conversation, message);
  if (file.phase !== 'ready') {
    const bytes = file.phase === 'offered' ? file.size : message.fileSize;
    const size = bytes > 0 ? ` • ${formatSize(bytes)}` : '';
    return <LoadButton file={file} label={`Загрузить видео${size}`} message={message} conversation={conversation} />;
  }
  return (
    <MobileChatVideo
      message={message}
      file={file}
      sizes={attachments.sizes}
      fillsParent
      onDownload={() => void attachments.save(message, 'details')}
    />
  );
}
