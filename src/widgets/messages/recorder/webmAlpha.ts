import { ID, readElements } from '../voice/webmAudio';

/**
 * Declares the picture of a WebM file opaque, in place, and answers whether anything changed. Chromium announces
 * transparency in everything it records; browsers that play through GStreamer, as on Linux, miss it and refuse the file.
 */
export function markOpaque(file: Uint8Array): boolean {
  for (const { id, content } of readElements(file)) {
    if (id === ID.cluster) return false; // the tracks are described before their content
    if (id === ID.alphaMode && content.some(Boolean)) {
      content.fill(0);
      return true;
    }
  }
  return false;
}
