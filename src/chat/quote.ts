import type { Message, ReplyRef } from '../../protocol/records';
import type { DraftReply } from '../core/session/drafts';
import { KIND_NAMES, type MessageKind, messageKind } from '../core/session/messageKind';
import { isStickerMessage } from '../core/session/stickerMessage';
import { nameSender } from '../widgets/messages/forward/describe';
import type { ChatPolicy } from './chatPolicy';

type Quoted = DraftReply & Partial<Pick<Message, 'pollData'>>;

/** The quote that a reply carries. */
export function buildReplyRef(message: Quoted, order: ChatPolicy['quotes']): ReplyRef {
  const text = order === 'kind first' ? describeQuoted(message) : describeByText(message);
  return { id: message.id, senderName: nameSender(message), text };
}

/** The second line of the banner above the composer. */
export function describeQuoted(message: Quoted): string {
  return nameKind(message) || message.text || message.fileName || 'Вложение';
}

function describeByText(message: Quoted): string {
  if (isStickerMessage(message)) return nameKind(message);
  if (message.text) return message.text;
  const question = message.pollData?.question;
  return question ? `📊 ${question}` : describeQuoted(message);
}

function nameKind(message: Quoted): string {
  return KIND_NAMES[message.pollData ? 'poll' : messageKind(message)];
}

/** Each gets the message's text, without blanks around it. */
const PINNED_TEXTS = {
  text: (text) => text || 'Сообщение',
  system: (text) => text || 'Сообщение',
  poll: (text, { pollData }) => (pollData?.question ? `Опрос: ${pollData.question}` : text || 'Сообщение'),
  voice: () => 'Голосовое сообщение',
  video_note: () => 'Видеокружочек',
  sticker: () => 'Стикер',
  file: (text, { fileName }) => text || fileName || 'Вложение',
} satisfies Record<MessageKind, (text: string, message: Message) => string>;

/** The text of the pinned banner. The message is null while it hasn't been fetched. */
export function describePinnedMessage(message: Message | null): string {
  if (!message) return 'Закреплённое сообщение';
  return PINNED_TEXTS[messageKind(message)](message.text.trim(), message);
}
