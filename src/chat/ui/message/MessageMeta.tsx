import { Check, CheckCheck } from 'lucide-react';
import type { Message } from '../../../../protocol/records';
import { formatListTime } from '../../../widgets/format/times';
import { classes } from '../../../widgets/kit/classes';
import { Sign } from '../../../widgets/kit/Sign';
import css from './MessageMeta.module.css';

interface MessageMetaProps {
  message: Message;
  isOwn: boolean;
  className?: string;
}

/** When it was written, whether it was changed since, and whether somebody has read it. */
export function MessageMeta({ message, isOwn, className }: MessageMetaProps) {
  return (
    <span className={classes(css.meta, className)}>
      {message.editedAt && <span data-qel-edited-badge="true">изм.</span>}
      <time>{timeOf(message)}</time>
      {isOwn && (message.isRead ? <Sign text="✓✓" icon={CheckCheck} /> : <Sign text="✓" icon={Check} />)}
    </span>
  );
}

/** The day stands above the messages, so each tells its hour. */
export function timeOf({ createdAt }: Message): string {
  return formatListTime(createdAt, createdAt);
}
