/*
 * Turns a user record into an editable draft, validates it and reduces it to the fields to send.
 * `checkDraft` and `findChanges` clean the name and the username in the same way, so the values
 * checked are the values sent.
 */
import type { OwnUser } from '../../protocol/records';
import type { ProfilePatch } from '../core/session/session';
import { readUsername } from '../people/findPeople';

export const MAX_STATUS_LENGTH = 100;

export interface ProfileDraft {
  displayName: string;
  username: string;
  statusText: string;
}

export function draftOf({ displayName, username, statusText }: OwnUser): ProfileDraft {
  return { displayName, username, statusText };
}

/** Only what the person changed. */
export function findChanges(draft: ProfileDraft, user: OwnUser): ProfilePatch {
  const wanted: ProfileDraft = {
    displayName: draft.displayName.trim(),
    username: readUsername(draft.username),
    statusText: draft.statusText.trim(),
  };
  const changes = Object.entries(wanted).filter(([field, text]) => text !== user[field as keyof ProfileDraft]);
  // An empty object means that there is nothing to send.
  return Object.fromEntries(changes);
}

/** The validation message, or null for a valid draft. */
export function checkDraft({ displayName, username }: ProfileDraft): string | null {
  if (!displayName.trim()) return 'Ник не может быть пустым';
  return readUsername(username).length < 2 ? 'Username должен содержать минимум 2 символа' : null;
}
