import type { Message } from '../../../../protocol/records';
import { isStickerMessage } from '../../../core/session/stickerMessage';
import { formatListTime } from '../../../widgets/format/times';
import { classes } from '../../../widgets/kit/classes';
import { ReadMark } from '../../../widgets/kit/ReadMark';
import { useMessagePolicy } from '../useChat';
import css from './MessageMeta.module.css';

interface MessageMetaProps {
  message: Message;
  isOwn: boolean;
  className?: string;
}

/** The edited mark, the time, and the read ticks of an own message. */
export function MessageMeta({ message: { editedAt, createdAt, isRead }, isOwn, className }: MessageMetaProps) {
  const { editedHint } = useMessagePolicy();
  return (
    <span className={classes(css.meta, isRead && css.read, className)}>
      {editedAt && (
        <span data-qel-edited-badge="true" title={editedHint?.(formatTime(editedAt))}>
          изм.
        </span>
      )}
      <time>{formatTime(createdAt)}</time>
      {isOwn && <ReadMark isRead={isRead} />}
    </span>
  );
}

/** The same on a line of its own, at the right edge of the bubble. */
export function MessageMetaLine({ message, isOwn }: Omit<MessageMetaProps, 'className'>) {
  return (
    <MessageMeta message={message} isOwn={isOwn} className={classes(css.line, isStickerMessage(message) && css.pill)} />
  );
}

/** "09:05" on any day: the day separator already has the date. */
export function formatTime(time: number): string {
  return formatListTime(time, time);
}
