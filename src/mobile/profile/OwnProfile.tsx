/*
 * Shows the signed-in person's card with a button that opens the customiser. A single `editing`
 * object ties the parts together: while its `Customizer` is set, the gallery and the error line
 * here stay hidden, and the sheet works from the same object.
 */
import { Sparkles } from 'lucide-react';
import type { OwnUser } from '../../../protocol/records';
import { haptic } from '../../core/native/haptic';
import { useProfileEditor } from '../../profile/editor/useProfileEditor';
import { Button } from '../../widgets/kit/Button';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { ProfileCard } from './ProfileCard';
import { ProfileCustomizerSheet } from './ProfileCustomizerSheet';

export function OwnProfile({ user: stored }: { user: OwnUser }) {
  const online = useSessionState(({ connected }) => connected);
  const editing = useProfileEditor(stored);
  // Replaces the stored `online` value with the session's own connection state for display. The
  // editor above gets the stored user without this change.
  const user = { ...stored, online };

  const openProfileCustomizer = () => {
    haptic();
    editing.editor.openProfileCustomizer();
  };

  return (
    <>
      {/* Under the sheet its animated tiles would play for nobody. */}
      <ProfileCard user={user} isOwnProfile showGallery={!editing.Customizer} />
      {!editing.Customizer && editing.error && <ErrorLine onRetry={editing.retry}>{editing.error}</ErrorLine>}
      <Button icon={Sparkles} size="large" data-qel-open-profile-customizer="true" onClick={openProfileCustomizer}>
        Кастомизация профиля
      </Button>
      <ProfileCustomizerSheet user={user} editing={editing} />
      {editing.pickers}
    </>
  );
}
