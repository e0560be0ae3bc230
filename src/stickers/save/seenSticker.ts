/*
 * Turns the sticker shown in a chat into a named, typed `File` and can put it into a newly created
 * pack. The order is read, create, upload, so an unreadable file never leads to a pack.
 */
import type { StickerPack } from '../../../protocol/stickers';
import { Failure } from '../../core/failure';
import { fetchFile } from '../../core/transfer/fetchFile';
import { getStickerExtFromMime, getStickerMimeOfFile } from '../client/formats';
import type { StickerClient } from '../client/stickerClient';

/** A sticker as the chat shows it: the decrypted file, not the server's copy in its pack. */
export interface SeenSticker {
  stickerUrl: string;
  fileName?: string;
  fileMime?: string;
}

export async function downloadSeenSticker({ stickerUrl, fileName, fileMime }: SeenSticker): Promise<File> {
  const blob = await fetchFile(fetch, stickerUrl).catch(() => {
    throw new Failure('Не удалось прочитать файл стикера');
  });
  // The URL stands in when there is no file name to judge by.
  const type = getStickerMimeOfFile(blob, fileMime, fileName || stickerUrl);
  // Cuts only the last extension: "a.b.webp" becomes "a.b".
  const baseName = (fileName || 'saved_sticker').replace(/\.[^.]*$/, '');
  return new File([blob], `${baseName}.${getStickerExtFromMime(type, fileName || stickerUrl)}`, { type });
}

/** A failure leaves no empty pack behind. */
export async function createPackAndSaveSticker(
  stickers: StickerClient,
  name: string,
  seen: SeenSticker,
): Promise<StickerPack> {
  const file = await downloadSeenSticker(seen);
  const pack = await stickers.createStickerPack(name);
  try {
    await stickers.uploadStickerToPack(pack.id, file, true);
    return pack;
  } catch (error) {
    // A failed removal is swallowed, so the caller still gets the upload's error.
    await stickers.deleteStickerPack(pack.id).catch(() => undefined);
    throw error;
  }
}
