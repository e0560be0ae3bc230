import type { Message } from '../../protocol/records';
import { isStickerMessage } from '../core/session/stickerMessage';
import { PICTURE_NAME } from '../core/transfer/mediaTypes';

/** How the file of a message is shown. */
export type AttachmentKind = 'sticker' | 'picture' | 'video' | 'audio' | 'voice' | 'video_note' | 'document';

const KINDS = [
  ['picture', 'image/', PICTURE_NAME],
  ['video', 'video/', /\.(mp4|webm|mov|m4v|mkv|avi|3gp)$/],
  ['audio', 'audio/', /\.(mp3|wav|ogg|oga|m4a|aac|flac|opus)$/],
] as const;

/** The declared MIME type decides. The file name counts only when that type is no picture, video or audio. */
export function attachmentKind(message: Pick<Message, 'type' | 'fileName' | 'fileMime'>): AttachmentKind {
  if (message.type === 'voice' || message.type === 'video_note') return message.type;
  if (isStickerMessage(message)) return 'sticker';
  const type = message.fileMime.toLowerCase();
  const name = message.fileName.toLowerCase();
  const byType = KINDS.find(([, prefix]) => type.startsWith(prefix));
  return (byType ?? KINDS.find(([, , extension]) => extension.test(name)))?.[0] ?? 'document';
}
