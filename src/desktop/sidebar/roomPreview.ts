/*
 * Turns a room into a short text with an optional sign and tone. A voice room is described by its
 * callers alone, a room without messages by the peer's presence, and any other by its last
 * message, whose kind picks a function from a table. Sign and text stay apart in the result.
 */
import { callersIn } from '../../../protocol/calls';
import { isUnreadable } from '../../../protocol/crypto/texts';
import type { Message, Room } from '../../../protocol/records';
import { type MessageKind, messageKind } from '../../core/session/messageKind';
import { PICTURE_NAME } from '../../core/transfer/mediaTypes';
import type { PreviewEmoji } from '../../rooms/previewIcons';

export interface RoomPreview {
  sign?: PreviewEmoji;
  text: string;
  isFileName?: boolean;
  /** call: somebody is in the voice channel; online: the peer's presence stands in for an empty text. */
  tone?: 'call' | 'online';
}

/** The second line of a room in the sidebar. */
export function roomPreview(room: Room, isOpen: boolean): RoomPreview {
  const { type, lastMessage, voiceParticipants } = room;
  const isPeerOnline = type === 'dm' && room.online;
  // Comes before the look at the last message, so a voice room never shows one.
  if (type === 'voice') {
    const callers = callersIn(voiceParticipants).length;
    return callers > 0 ? { text: `В голосовом канале: ${callers} чел.`, tone: 'call' } : { text: 'Голосовой канал' };
  }
  if (!lastMessage) return { text: isPeerOnline ? 'В сети' : 'Нет сообщений' };
  const preview: RoomPreview = PREVIEWS[messageKind(lastMessage)](lastMessage);
  return !preview.text && isOpen && isPeerOnline ? { text: 'В сети', tone: 'online' } : preview;
}

/**
 * The lock moves from the text into `sign`; left in both, it would appear twice.
 */
const previewText = ({ text }: Message): RoomPreview =>
  isUnreadable(text) ? { sign: '🔒', text: text.replace('🔒 ', '') } : { text };

/**
 * `satisfies` makes a message kind without an entry a type error. The table is read only when a
 * preview is asked for, so it may stand below its user.
 */
const PREVIEWS = {
  text: previewText,
  system: previewText,
  poll: (message) =>
    message.text.startsWith('📊 ') ? { sign: '📊', text: message.text.replace('📊 ', '') } : previewText(message),
  voice: () => ({ sign: '🎤', text: 'Голосовое сообщение' }),
  video_note: () => ({ sign: '📹', text: 'Видеосообщение (кружочек)' }),
  sticker: () => ({ sign: '✨', text: 'Стикер' }),
  file: ({ text, fileName, fileMime }) => {
    const isPicture = fileMime.startsWith('image/') || PICTURE_NAME.test(fileName);
    if (isPicture) return { sign: '🖼️', text: text || 'Фотография' };
    // A caption wins over the file name, and `isFileName` is set only when the name is used.
    return { sign: '📎', ...(text ? { text } : { text: `Файл: ${fileName}`, isFileName: true }) };
  },
} satisfies Record<MessageKind, (message: Message) => RoomPreview>;
