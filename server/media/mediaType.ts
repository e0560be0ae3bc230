import { type FileTypeResult, fileTypeFromBuffer } from 'file-type';
import { readFileStart } from '../files/receiving';

/**
 * As much of a file's start as is needed to tell its type. In a whole one the search may take long, and gigabytes of
 * memory: an archive names the sizes of its parts itself.
 */
export const TYPE_SAMPLE_BYTES = 4100;

/** A radio stream begins in the middle of a frame, so only its host can tell what it is. */
const RADIO_TYPES = ['audio/mpeg', 'audio/aac'];

/** The audio or video type of a stream that begins with these bytes; null for anything else. */
export async function mediaTypeOfStream(start: Buffer, claimedType: string): Promise<string | null> {
  const found = await fileTypeFromBuffer(start.subarray(0, TYPE_SAMPLE_BYTES)).catch(() => undefined);
  if (found) return asMediaType(found);
  const claimed = claimedType.split(';')[0]?.trim().toLowerCase();
  return RADIO_TYPES.find((type) => type === claimed) ?? null;
}

export async function mediaTypeOfFile(path: string): Promise<string | null> {
  const found = await fileTypeFromBuffer(await readFileStart(path, TYPE_SAMPLE_BYTES)).catch(() => undefined);
  return found ? asMediaType(found) : null;
}

function asMediaType({ mime }: FileTypeResult): string | null {
  if (mime === 'application/ogg') return 'audio/ogg';
  return /^(?:audio|video)\//.test(mime) ? mime : null;
}
