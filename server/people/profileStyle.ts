import type { ProfileStyle } from '../../protocol/records';
import type { Fields } from '../base/fields';
import { isTooDeep } from '../base/json';
import { badRequest } from '../base/refusal';

const MAX_STYLE_LENGTH = 32 * 1024;

/** The text to store. It is given back as it came: clients compare it as text. */
export function readStyle(body: Fields): string {
  const style = body.record('profileStyle', MAX_STYLE_LENGTH);
  if (!isFrameId(style.frameId ?? '')) throw badRequest();
  return JSON.stringify(style);
}

/** Earlier versions stored styles unchecked: one that would harm its readers counts as none. */
export function parseStyle(stored: string): ProfileStyle {
  const style = JSON.parse(stored);
  return isFrameId(style.frameId ?? '') && !isTooDeep(style) ? style : {};
}

/** Not for SQL's JSON functions: half a character in their result makes the driver end the process. */
export function frameIdOf(stored: string): string {
  return parseStyle(stored).frameId ?? '';
}

function isFrameId(value: unknown): boolean {
  return typeof value === 'string' && /^[\w-]{0,64}$/.test(value);
}
