import { readRecord } from '../../protocol/untrusted';
import type { Fields } from '../base/fields';
import { isTooComplex, isTooDeep } from '../base/json';
import { badRequest } from '../base/refusal';

const MAX_STYLE_LENGTH = 32 * 1024;
/** Five times what a full gallery takes. All of it is parsed for everybody who loads a list with this friend. */
const MAX_STYLE_VALUES = 2000;

/** What the account keeps. Lists show only the frame, so it stands apart. */
interface StoredStyle {
  profileStyle: string;
  frameId: string;
}

const NO_STYLE: StoredStyle = { profileStyle: '{}', frameId: '' };

/** It is given back as it came: clients compare it as text. */
export function readStyle(body: Fields): StoredStyle {
  return checkStyle(JSON.stringify(body.record('profileStyle', MAX_STYLE_LENGTH))) ?? fail();
}

/** Earlier versions stored styles unchecked: one that would harm its readers counts as none. */
export function restoreStyle(stored: string): StoredStyle {
  return checkStyle(stored) ?? NO_STYLE;
}

function checkStyle(profileStyle: string): StoredStyle | null {
  if (isTooComplex(profileStyle, MAX_STYLE_VALUES)) return null;
  const style = readRecord(profileStyle);
  const frameId = style?.frameId ?? '';
  const isUsable = style && !isTooDeep(style) && typeof frameId === 'string' && /^[\w-]{0,64}$/.test(frameId);
  return isUsable ? { profileStyle, frameId } : null;
}

function fail(): never {
  throw badRequest();
}
