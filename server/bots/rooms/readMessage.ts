/*
 * Gets the words out of a message with the room's key. A text is just decrypted; a voice note is
 * read from the upload folder, decrypted, checked to be sound and sent for transcription. What
 * can't be opened ends as an empty string, but a failing transcription is passed on to the caller.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { decryptSmallContainer, HEAD_BYTES } from '../../../protocol/crypto/containers';
import { openSealed } from '../../../protocol/crypto/texts';
import { CHUNKED_UPLOAD_THRESHOLD, QEL2_CHUNK_OVERHEAD } from '../../../protocol/limits';
import type { WireMessage } from '../../../protocol/records';
import type { Server } from '../../base/context';
import { uploadFolder } from '../../files/files';
import type { AiProvider } from '../provider/aiProvider';
import { soundFile } from '../provider/sound';

/** Longer recordings, which travel in chunks, aren't listened to. */
const MAX_VOICE_NOTE_BYTES = CHUNKED_UPLOAD_THRESHOLD + QEL2_CHUNK_OVERHEAD;

/** The words of a text or a voice note; "" where this key doesn't open it, or nothing can be recognised. */
export async function readMessage(
  server: Server,
  ai: AiProvider,
  roomKey: CryptoKey,
  message: WireMessage,
): Promise<string> {
  // A text of nothing but spaces also becomes "", which the caller takes as unread.
  if (message.type === 'text') return (await openSealed(roomKey, message.text))?.trim() ?? '';
  // A file that is gone and a container that this key doesn't open both end here as null.
  const sound = await openVoiceNote(server, roomKey, message.fileUrl).catch(() => null);
  // The provider may have closed while the file was being read, so this is checked right before
  // the request.
  return sound && !ai.isClosed ? ai.transcribe([message.senderId], sound) : '';
}

async function openVoiceNote({ settings }: Server, roomKey: CryptoKey, fileUrl: string): Promise<File | null> {
  // Only the last part of the URL is used, so the path stays within the upload folder.
  const path = join(uploadFolder(settings), basename(fileUrl));
  // Checked before reading, so a long recording isn't loaded into memory.
  if ((await stat(path)).size > MAX_VOICE_NOTE_BYTES) return null;
  const container = new Uint8Array(await readFile(path));
  const opened = await decryptSmallContainer(
    roomKey,
    container.subarray(0, HEAD_BYTES),
    container.subarray(HEAD_BYTES),
  );
  return soundFile(new Uint8Array(opened));
}
