import type { Message, Room } from '../../../../protocol/records';
import { PICTURE_EXTENSIONS } from '../../../core/transfer/mediaTypes';

const FILE_LABELS: readonly (readonly [label: string, extensions: RegExp])[] = [
  ['GIF', /\.gif\b/],
  ['Изображение', new RegExp(`\\.(${PICTURE_EXTENSIONS.join('|')})\\b`)],
  ['Видео', /\.(mp4|webm|mov|mkv|avi)\b/],
  ['Аудио', /\.(mp3|ogg|wav|m4a|flac|aac)\b/],
];

/** What kind of message is forwarded, in one word. */
export function getMessageTypeLabel({ type, fileName, fileUrl }: Message): string {
  if (type === 'poll') return 'Опрос';
  if (type === 'voice') return 'Голосовое';
  if (type === 'video_note') return 'Кружочек';
  if (type !== 'file') return 'Текст';
  const names = `${fileName} ${fileUrl}`.toLowerCase();
  return FILE_LABELS.find(([, extensions]) => extensions.test(names))?.[0] ?? 'Файл';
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
