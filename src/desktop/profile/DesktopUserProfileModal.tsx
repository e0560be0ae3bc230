/*
 * Decides whose profile is shown: the signed-in user's own, which can be edited, or another
 * person's, with contact buttons and the key check.
 */
import type { KnownUser } from '../../people/completeUser';
import { useLiveUser } from '../../people/useLiveUser';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { OwnProfile } from './OwnProfile';
import { PersonActions } from './PersonActions';
import { ProfileDialog } from './ProfileDialog';
import css from './ProfileDialog.module.css';
import { SafetyNumberCard } from './SafetyNumber';

interface ProfileProps {
  user: KnownUser;
  onClose: () => void;
}

/** Anybody's profile, above whatever led to it. */
export function DesktopUserProfileModal({ user, onClose }: ProfileProps) {
  const self = useSessionState((state) => state.user);
  // The session's own record is passed on, not the given one, so the own profile follows changes
  // in the session. While the session has no user, everybody counts as another person.
  if (self?.id === user.id) return <OwnProfile user={self} onClose={onClose} />;
  return <OtherProfile user={user} onClose={onClose} />;
}

/**
 * A bot gets an explanatory note in place of the contact buttons and the safety number.
 */
function OtherProfile({ user: given, onClose }: ProfileProps) {
  const user = useLiveUser(given);
  return (
    <ProfileDialog user={user} onClose={onClose}>
      {user.isBot ? (
        <p className={css.note}>
          Это AI-участник группы. Он читает контекст только этого чата (включая голосовые) и управляется в настройках
          группы.
        </p>
      ) : (
        <>
          <PersonActions userId={user.id} onClose={onClose} />
          <SafetyNumberCard user={user} />
        </>
      )}
    </ProfileDialog>
  );
}
