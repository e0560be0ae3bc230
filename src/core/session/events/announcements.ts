import type { Message, Room, User, VoiceParticipant } from '../../../../protocol/records';
import type { NotificationRequest } from '../../native/notifications';
import { excerpt } from '../../tools/excerpt';
import type { LayoutPolicy } from '../layoutPolicy';
import { isStickerMessage } from '../stickerMessage';

/** More than an expanded notification shows. */
const MAX_BODY_LENGTH = 500;

/** What a notification says of a new message. */
export function announceMessage(room: Room, message: Message): NotificationRequest {
  const sender = message.senderDisplayName || message.senderUsername || 'Собеседник';
  return {
    type: 'message',
    roomId: room.id,
    title: excerpt(room.type === 'dm' ? sender : `${room.displayName || 'Чат'} • ${sender}`),
    body: excerpt(describeMessage(message), MAX_BODY_LENGTH) || 'Вам пришло новое сообщение',
    ...(message.senderAvatar ? { avatarUrl: message.senderAvatar } : {}),
  };
}

function describeMessage(message: Message): string {
  switch (message.type) {
    case 'video_note':
      return '📹 Видеосообщение';
    case 'voice':
      return '🎤 Голосовое сообщение';
    case 'poll':
      return `📊 Опрос: ${message.pollData?.question ?? ''}`;
    case 'file':
      if (isStickerMessage(message)) return '✨ Стикер';
      return message.fileMime.startsWith('image/') ? '🖼️ Фото' : `📎 ${message.fileName || 'Файл'}`;
    default:
      return message.text;
  }
}

export function announceCall(room: Room, caller: VoiceParticipant, policy: LayoutPolicy): NotificationRequest {
  return {
    type: 'call',
    roomId: room.id,
    title: `📞 ${room.displayName || 'Голосовой канал'}`,
    body: (caller.displayName || caller.username || 'Собеседник') + policy.texts.joinedCall,
  };
}

export function announceFriendRequest(user: Pick<User, 'username'>): NotificationRequest {
  return {
    type: 'friend',
    title: '🤝 Новая заявка в друзья',
    body: `@${user.username} хочет добавить вас в друзья`,
  };
}
