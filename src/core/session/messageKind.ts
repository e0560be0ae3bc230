import type { Message, MessageType } from '../../../protocol/records';
import { isStickerMessage } from './stickerMessage';

/** Wherever messages are named, a sticker is a kind of its own. */
export type MessageKind = MessageType | 'sticker';

export function messageKind(message: Pick<Message, 'type' | 'fileName'>): MessageKind {
  return isStickerMessage(message) ? 'sticker' : message.type;
}

/** Stands for the message in quotes and notifications. Empty where its own text or file name does. */
export const KIND_NAMES = {
  text: '',
  system: '',
  file: '',
  sticker: '✨ Стикер',
  voice: '🎤 Голосовое сообщение',
  video_note: '📹 Видеосообщение',
  poll: '📊 Опрос',
} satisfies Record<MessageKind, string>;
