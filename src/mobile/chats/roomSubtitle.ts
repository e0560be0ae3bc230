import { isUnreadable } from '../../../protocol/crypto/texts';
import type { Message, Room } from '../../../protocol/records';
import { isStickerMessage } from '../../core/session/stickerMessage';
import type { PreviewEmoji } from '../../rooms/previewIcons';

export interface RoomSubtitle {
  /** "Вы", or who wrote it; empty where that goes without saying. */
  sender: string;
  sign?: PreviewEmoji;
  text: string;
}

/** The second line of a chat in the list. */
export function roomSubtitle(room: Room, meId: string): RoomSubtitle {
  const { voiceParticipants, lastMessage } = room;
  const callers = voiceParticipants.length;
  if (callers > 0) return { sender: '', sign: '📞', text: `Идёт звонок • ${callers} чел.` };
  if (!lastMessage) return { sender: '', text: describeEmptyRoom(room) };
  return { sender: nameSender(room, lastMessage, meId), ...describeMessage(lastMessage) };
}

function describeEmptyRoom({ type, online }: Room): string {
  if (type === 'saved') return 'Личные заметки';
  if (type === 'voice') return 'Голосовой канал';
  return type === 'dm' && online ? 'В сети' : 'Нет сообщений';
}

function nameSender({ type }: Room, { senderId, senderDisplayName }: Message, meId: string): string {
  if (senderId === meId) return 'Вы';
  return type === 'dm' ? '' : senderDisplayName;
}

function describeMessage(message: Message): Omit<RoomSubtitle, 'sender'> {
  const { type, text, pollData, fileName, fileMime } = message;
  if (type === 'video_note') return { sign: '📹', text: 'Видеосообщение' };
  if (type === 'voice') return { sign: '🎤', text: 'Голосовое' };
  if (type === 'poll' || pollData) return { sign: '📊', text: pollData?.question || 'Опрос' };
  if (type === 'file') {
    if (isStickerMessage(message)) return { sign: '✨', text: 'Стикер' };
    if (fileMime.startsWith('image/')) return { sign: '🖼️', text: 'Фото' };
    return { sign: '📎', text: fileName || 'Файл' };
  }
  if (!text) return { sign: '🔒', text: 'Зашифровано' };
  return isUnreadable(text) ? { sign: '🔒', text: text.replace('🔒 ', '') } : { text };
}
