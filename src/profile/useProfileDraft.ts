import { useState } from 'react';
import type { OwnUser } from '../../protocol/records';
import { Failure, type FailureTexts } from '../core/failure';
import { useAction } from '../widgets/notices/useAction';
import { useSession } from '../widgets/session/SessionProvider';
import { checkDraft, draftOf, findChanges } from './profileDraft';

/** Editing one's own profile. The draft starts from the user's record and lives as long as the calling component. */
export function useProfileDraft(user: OwnUser, failure: FailureTexts) {
  const session = useSession();
  const [draft, setDraft] = useState(() => draftOf(user));
  const { busy, error, attempt, clearError } = useAction('inline');
  const changes = findChanges(draft, user);
  const hasUnsavedCustomization = Object.keys(changes).length > 0;

  /** Resolves to whether the profile now equals the draft. */
  const saveProfileCustomization = () =>
    attempt(() => {
      const mistake = checkDraft(draft);
      if (mistake) throw new Failure(mistake);
      return hasUnsavedCustomization ? session.updateProfile(changes) : Promise.resolve();
    }, failure);

  /** Starts again from the user's record. */
  const reset = () => {
    setDraft(draftOf(user));
    clearError();
  };

  return { draft, setDraft, changes, reset, hasUnsavedCustomization, saving: busy, error, saveProfileCustomization };
}
