/*
 * Builds the title and body of notifications from session records, and tells when a notification
 * has served its purpose. Names and message text are shortened first, and a fixed phrase steps in
 * where nothing is left of them. Messages and calls carry a roomId, friend requests an
 * invitationId; isSettled later looks these same ids up in the session state.
 */
import type { Friendship, Message, Room, VoiceParticipant } from '../../../../protocol/records';
import type { NotificationRequest } from '../../native/notifications';
import type { NotificationSubject } from '../../native/notificationWorker';
import { excerpt, excerptFileName } from '../../tools/excerpt';
import type { LayoutPolicy } from '../layoutPolicy';
import { KIND_NAMES, messageKind } from '../messageKind';
import { findRoom, isCallWaiting, type SessionState } from '../sessionState';

/** More than an expanded notification shows. */
const MAX_BODY_LENGTH = 500;
/** The system cuts the rest of a line, and with it the ending. */
const MAX_FILE_NAME_LENGTH = 30;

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
  const { type, text, fileMime, fileName, pollData } = message;
  const name = KIND_NAMES[messageKind(message)];
  // A poll that came without its data yields just the name and a colon.
  if (type === 'poll') return `${name}: ${pollData?.question ?? ''}`;
  // The kind's name wins over the text. Only a file without such a name gets past this line, so
  // the MIME type is read for files alone.
  if (name || type !== 'file') return name || text;
  return fileMime.startsWith('image/') ? '🖼️ Фото' : `📎 ${excerptFileName(fileName, MAX_FILE_NAME_LENGTH) || 'Файл'}`;
}

export function announceCall(room: Room, caller: VoiceParticipant, policy: LayoutPolicy): NotificationRequest {
  return {
    type: 'call',
    roomId: room.id,
    title: `📞 ${excerpt(room.displayName) || 'Голосовой канал'}`,
    body: (excerpt(caller.displayName || caller.username) || 'Собеседник') + policy.texts.joinedCall,
  };
}

export function announceFriendRequest({ friendshipId, user }: Friendship): NotificationRequest {
  return {
    type: 'friend',
    invitationId: friendshipId,
    title: '🤝 Новая заявка в друзья',
    body: `@${excerpt(user.username)} хочет добавить вас в друзья`,
  };
}

/** Whether what was announced is read, answered, over or gone, here or on another device. */
export function isSettled(state: SessionState, { type, roomId, invitationId }: NotificationSubject): boolean {
  if (type === 'friend') {
    // Until the friends are loaded, a missing request proves nothing, so the notification stays.
    return state.friendsPhase === 'ready' && state.incoming.every(({ friendshipId }) => friendshipId !== invitationId);
  }
  if (!roomId || state.roomsPhase !== 'ready') return false;
  // For a message, a room missing from the loaded list counts as settled, just like an unread
  // count of 0.
  return type === 'call' ? !isCallWaiting(state, roomId) : !findRoom(state, roomId)?.unreadCount;
}
