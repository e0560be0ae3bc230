import type { Message } from '../../protocol/records';
import { isStickerMessage } from '../core/session/stickerMessage';

/** How the file of a message is shown. */
export type AttachmentKind = 'sticker' | 'picture' | 'video' | 'audio' | 'voice' | 'video_note' | 'document';

const KINDS = [
  ['picture', 'image/', /\.(png|jpe?g|gif|webp|svg|bmp|avif|heic|heif)$/],
  ['video', 'video/', /\.(mp4|webm|mov|m4v|mkv|avi|3gp)$/],
  ['audio', 'audio/', /\.(mp3|wav|ogg|oga|m4a|aac|flac|opus)$/],
] as const;

/** The declared type decides; the name only where that says nothing. */
export function attachmentKind(message: Pick<Message, 'type' | 'fileName' | 'fileMime'>): AttachmentKind {
  if (message.type === 'voice' || message.type === 'video_note') return message.type;
  if (isStickerMessage(message)) return 'sticker';
  const type = message.fileMime.toLowerCase();
  const name = message.fileName.toLowerCase();
  const byType = KINDS.find(([, prefix]) => type.startsWith(prefix));
  return (byType ?? KINDS.find(([, , extension]) => extension.test(name)))?.[0] ?? 'document';
}

/** Files without a name need one on the device. */
export function nameForSaving(message: Message, now: number): string {
  if (message.fileName) return message.fileName;
  const kind = attachmentKind(message);
  if (kind === 'picture') return `photo_${now}.png`;
  if (kind === 'video') return `video_${now}.mp4`;
  if (kind === 'audio') return `audio_${now}.mp3`;
  return `qel_${now}.bin`;
}
