import type { User } from '../../../protocol/records';
import { readUsername } from '../../people/findPeople';
import { type ProfileStyle, resolveProfileStyle } from '../style/profileStyle';
import { type ProfileMedia, padGallerySlots, reconcileDraftSlots } from '../style/slots';

/** What stays unsaved until "Сохранить оформление". Pictures are no drafts: they go to the server at once. */
export interface ProfileDrafts {
  displayName: string;
  username: string;
  statusText: string;
  style: ProfileStyle;
  slots: ProfileMedia;
}

export function draftsOf(user: User): ProfileDrafts {
  const { displayName, username, statusText } = user;
  return {
    displayName,
    username,
    statusText,
    style: resolveProfileStyle(user),
    slots: padGallerySlots(user.profileMedia),
  };
}

/** The drafts as they are saved. */
export function cleanDrafts(drafts: ProfileDrafts): ProfileDrafts {
  return {
    displayName: drafts.displayName.trim(),
    username: readUsername(drafts.username),
    statusText: drafts.statusText.trim(),
    style: resolveProfileStyle(drafts.style),
    slots: padGallerySlots(drafts.slots),
  };
}

export function differsFromStored(drafts: ProfileDrafts, user: User): boolean {
  return !isEqual(cleanDrafts(drafts), cleanDrafts(draftsOf(user)));
}

/** Why clean drafts can't be saved, or null. */
export function findMistake({ displayName, username }: ProfileDrafts): string | null {
  if (!displayName) return 'Ник не может быть пустым';
  return username.length < 2 ? 'Username должен содержать минимум 2 символа' : null;
}

/**
 * The drafts after the stored record has changed: what was not edited follows it, what was edited stays.
 * A single new picture takes `preferredSlot` in an edited arrangement.
 */
export function rebaseDrafts(drafts: ProfileDrafts, before: User, now: User, preferredSlot?: number): ProfileDrafts {
  const [base, stored] = [draftsOf(before), draftsOf(now)];
  if (isEqual(base, stored)) return drafts;

  const rebased = followUnedited(drafts, base, stored);
  return {
    ...rebased,
    style: followUnedited(drafts.style, base.style, stored.style),
    slots: reconcileDraftSlots(rebased.slots, stored.slots, preferredSlot),
  };
}

function followUnedited<Fields extends object>(draft: Fields, base: Fields, stored: Fields): Fields {
  const result = { ...draft };
  for (const field in draft) {
    if (isEqual(draft[field], base[field])) result[field] = stored[field];
  }
  return result;
}

export function isEqual(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
