import { isUnreadable } from '../../../protocol/crypto/texts';
import type { Message, Room } from '../../../protocol/records';
import { isStickerMessage } from '../../core/session/stickerMessage';
import { PICTURE_NAME } from '../../core/transfer/mediaTypes';
import type { PreviewEmoji } from '../../rooms/previewIcons';

export interface RoomPreview {
  sign?: PreviewEmoji;
  text: string;
  /** call: somebody is in the voice channel; online: the peer's presence stands in for an empty text. */
  tone?: 'call' | 'online';
}

/** The second line of a room in the sidebar. */
export function roomPreview(room: Room, isOpen: boolean): RoomPreview {
  const { type, lastMessage, voiceParticipants } = room;
  const isPeerOnline = type === 'dm' && room.online;
  if (type === 'voice') {
    const callers = voiceParticipants.length;
    return callers > 0 ? { text: `В голосовом канале: ${callers} чел.`, tone: 'call' } : { text: 'Голосовой канал' };
  }
  if (!lastMessage) return { text: isPeerOnline ? 'В сети' : 'Нет сообщений' };
  const preview = describeMessage(lastMessage);
  return !preview.text && isOpen && isPeerOnline ? { text: 'В сети', tone: 'online' } : preview;
}

function describeMessage(message: Message): RoomPreview {
  const { type, text, fileName, fileMime } = message;
  if (type === 'video_note') return { sign: '📹', text: 'Видеосообщение (кружочек)' };
  if (type === 'voice') return { sign: '🎤', text: 'Голосовое сообщение' };
  if (type === 'file') {
    if (isStickerMessage(message)) return { sign: '✨', text: 'Стикер' };
    const isPicture = fileMime.startsWith('image/') || PICTURE_NAME.test(fileName);
    return isPicture ? { sign: '🖼️', text: text || 'Фотография' } : { sign: '📎', text: text || `Файл: ${fileName}` };
  }
  if (isUnreadable(text)) return { sign: '🔒', text: text.replace('🔒 ', '') };
  if (type === 'poll' && text.startsWith('📊 ')) return { sign: '📊', text: text.replace('📊 ', '') };
  return { text };
}
