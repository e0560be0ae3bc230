import { readAudioBlocks } from '../voice/webmAudio';

const KEY_FRAME = 0x80;

/**
 * Marks every audio block of a WebM file as a key frame, in place, and answers whether anything changed.
 * Firefox records them unmarked; Chromium then finds no place to start from and can't play the file.
 * Video blocks, other formats and everything after a damaged element stay as they are.
 */
export function markAudioKeyFrames(file: Uint8Array): boolean {
  let isChanged = false;
  for (const block of readAudioBlocks(file)) {
    const flags = block[0] ?? 0;
    if (flags & KEY_FRAME) continue;
    block[0] = flags | KEY_FRAME;
    isChanged = true;
  }
  return isChanged;
}
