import { readText } from '../../../protocol/untrusted';

const UPLOAD_PATH = /^\/uploads(\/[\w-][\w.-]*)+$/;
const MAX_PATH_LENGTH = 256;

/**
 * The address of a profile picture if it is a path of the server, else the empty text: a foreign address would tell
 * its owner who looks at the profile. The result is safe inside a CSS `url()`.
 * Apply it when drawing. Slot lists keep their entries as stored, so that saving never drops a picture.
 */
export function readPicturePath(input: unknown): string {
  const path = readText(input).trim();
  return path.length <= MAX_PATH_LENGTH && UPLOAD_PATH.test(path) ? path : '';
}
