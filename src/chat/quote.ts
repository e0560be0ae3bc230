import type { Message, ReplyRef } from '../../protocol/records';
import type { DraftReply } from '../core/session/drafts';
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
  if (message.type === 'voice') return '🎤 Голосовое сообщение';
  if (message.type === 'video_note') return '📹 Видеосообщение';
  if (message.type === 'poll' || message.pollData) return '📊 Опрос';
  return isStickerMessage(message) ? '✨ Стикер' : '';
}

/** The text of the pinned banner. The message is null while it hasn't been fetched. */
export function describePinnedMessage(message: Message | null): string {
  if (!message) return 'Закреплённое сообщение';
  const { type, pollData, fileName } = message;
  const text = message.text.trim();
  if (type === 'poll' && pollData?.question) return `Опрос: ${pollData.question}`;
  if (type === 'voice') return 'Голосовое сообщение';
  if (type === 'video_note') return 'Видеокружочек';
  if (isStickerMessage(message)) return 'Стикер';
  return text || (type === 'file' ? fileName || 'Вложение' : 'Сообщение');
}
