import type { Message, Room } from '../../../../protocol/records';
import { type MessageKind, messageKind } from '../../../core/session/messageKind';
import { PICTURE_EXTENSIONS } from '../../../core/transfer/mediaTypes';

const TYPE_LABELS = {
  text: 'Текст',
  system: 'Текст',
  poll: 'Опрос',
  voice: 'Голосовое',
  video_note: 'Кружочек',
  file: 'Файл',
  sticker: 'Стикер',
} satisfies Record<MessageKind, string>;

const FILE_LABELS: readonly (readonly [label: string, extensions: RegExp])[] = [
  ['GIF', /\.gif\b/],
  ['Изображение', new RegExp(`\\.(${PICTURE_EXTENSIONS.join('|')})\\b`)],
  ['Видео', /\.(mp4|webm|mov|mkv|avi)\b/],
  ['Аудио', /\.(mp3|ogg|wav|m4a|flac|aac)\b/],
];

/** What kind of message is forwarded, in one word. */
export function getMessageTypeLabel(message: Message): string {
  const kind = messageKind(message);
  const names = kind === 'file' ? `${message.fileName} ${message.fileUrl}`.toLowerCase() : '';
  return FILE_LABELS.find(([, extensions]) => extensions.test(names))?.[0] ?? TYPE_LABELS[kind];
}

/** The person whom a forwarded copy names: who sent this message, not who wrote it first. */
export function nameSender({
  senderDisplayName,
  senderUsername,
}: Pick<Message, 'senderDisplayName' | 'senderUsername'>): string {
  return senderDisplayName || senderUsername || 'Пользователь';
}

export function nameRoom({ displayName, name }: Room): string {
  return displayName || name;
}

/** The second line of a chat in the list. */
export function describeRoom({ id, type }: Room, currentRoomId: string | null): string {
  if (id === currentRoomId) return 'Этот чат';
  if (type === 'saved') return 'Личные заметки';
  return type === 'dm' ? 'Личные сообщения' : 'Канал';
}
