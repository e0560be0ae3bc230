/*
 * Chooses what a chat's row says below its name, by precedence: a running call, then the state of
 * a room without messages, then the last message. For a message, the author's name and the wording
 * for its kind are worked out separately and merged into one result.
 */
import { callersIn } from '../../../protocol/calls';
import { isUnreadable } from '../../../protocol/crypto/texts';
import type { Message, Room } from '../../../protocol/records';
import { type MessageKind, messageKind } from '../../core/session/messageKind';
import type { PreviewEmoji } from '../../rooms/previewIcons';

export interface RoomSubtitle {
  /** "Вы", or who wrote it; empty where that goes without saying. */
  sender: string;
  /**
   * Kept apart from the text, so the text must not repeat it.
   */
  sign?: PreviewEmoji;
  text: string;
  isFileName?: boolean;
}

/** The second line of a chat in the list. */
export function roomSubtitle(room: Room, meId: string): RoomSubtitle {
  const { voiceParticipants, lastMessage } = room;
  const callers = callersIn(voiceParticipants).length;
  if (callers > 0) return { sender: '', sign: '📞', text: `Идёт звонок • ${callers} чел.` };
  if (!lastMessage) return { sender: '', text: describeEmptyRoom(room) };
  // Poll data outranks the message's own type: a message of type "text" that carries it reads "📊
  // Едем?", not its text.
  const kind = lastMessage.pollData ? 'poll' : messageKind(lastMessage);
  return { sender: nameSender(room, lastMessage, meId), ...SUBTITLES[kind](lastMessage) };
}

function describeEmptyRoom({ type, online }: Room): string {
  if (type === 'saved') return 'Личные заметки';
  if (type === 'voice') return 'Голосовой канал';
  return type === 'dm' && online ? 'В сети' : 'Нет сообщений';
}

/**
 * The own id is checked before the room type, so "Вы" appears in direct chats too, where the other
 * person's name is left out.
 */
function nameSender({ type }: Room, { senderId, senderDisplayName }: Message, meId: string): string {
  if (senderId === meId) return 'Вы';
  return type === 'dm' ? '' : senderDisplayName;
}

type Subtitle = Omit<RoomSubtitle, 'sender'>;

const subtitleText = ({ text }: Message): Subtitle => {
  if (!text) return { sign: '🔒', text: 'Зашифровано' };
  // The lock is cut from the text because it is returned as the sign: "🔒 [Зашифрованное
  // сообщение]" becomes 🔒 and "[Зашифрованное сообщение]".
  return isUnreadable(text) ? { sign: '🔒', text: text.replace('🔒 ', '') } : { text };
};

/**
 * The satisfies check makes a message kind without an entry a type error, so the lookup in
 * roomSubtitle needs no fallback.
 */
const SUBTITLES = {
  text: subtitleText,
  system: subtitleText,
  poll: ({ pollData }) => ({ sign: '📊', text: pollData?.question || 'Опрос' }),
  voice: () => ({ sign: '🎤', text: 'Голосовое' }),
  video_note: () => ({ sign: '📹', text: 'Видеосообщение' }),
  sticker: () => ({ sign: '✨', text: 'Стикер' }),
  file: ({ fileName, fileMime }) =>
    fileMime.startsWith('image/')
      ? { sign: '🖼️', text: 'Фото' }
      : { sign: '📎', text: fileName || 'Файл', isFileName: true },
} satisfies Record<MessageKind, (message: Message) => Subtitle>;
