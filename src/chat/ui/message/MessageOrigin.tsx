import { Forward, type LucideIcon } from 'lucide-react';
import type { Message, ReplyRef } from '../../../../protocol/records';
import { excerpt } from '../../../core/tools/excerpt';
import { OneLine } from '../../../widgets/format/OneLine';
import { Icon } from '../../../widgets/kit/Icon';
import type { Conversation } from '../../conversation';
import css from './MessageOrigin.module.css';
import { HighlightedName } from './MessageText';

/** Who wrote, for screen readers: the eye tells it by the bubble's side and colour, and by the messages above. */
export function UnseenSender({ message, isOwn }: { message: Message; isOwn: boolean }) {
  const name = isOwn ? 'Вы' : excerpt(message.senderDisplayName || message.senderUsername);
  return name && <span className="qel-unseen">{name}: </span>;
}

/** Names the person whose message was forwarded. */
export function ForwardedLine({ name, query }: { name: string; query: string }) {
  return (
    <span className={css.forwarded}>
      <Icon of={Forward} size={14} /> Переслано от{' '}
      <b dir="auto">
        <HighlightedName name={name} query={query} />
      </b>
    </span>
  );
}

interface ReplyQuoteProps {
  replyTo: ReplyRef;
  /** Stands before the name. */
  icon?: LucideIcon;
  conversation: Conversation;
}

/** The message that this one replies to. A tap jumps there. */
export function ReplyQuote({ replyTo, icon, conversation }: ReplyQuoteProps) {
  return (
    <button type="button" className={css.quote} onClick={() => conversation.follow.jumpToMessage(replyTo.id, 'quote')}>
      <b>
        {icon && <Icon of={icon} size={14} />}
        <OneLine text={replyTo.senderName} />
      </b>
      <span>
        <OneLine text={replyTo.text} />
      </span>
    </button>
  );
}
