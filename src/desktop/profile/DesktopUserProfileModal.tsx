import { Sparkles } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { OwnUser } from '../../../protocol/records';
import { type KnownUser, useCompleteUser } from '../../people/completeUser';
import { useProfileDraft } from '../../profile/useProfileDraft';
import { Button } from '../../widgets/kit/Button';
import { useBriefFlag } from '../../widgets/kit/useBriefFlag';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { PersonActions } from './PersonActions';
import { ProfileDialog } from './ProfileDialog';
import css from './ProfileDialog.module.css';
import { ProfileEditor } from './ProfileEditor';
import { SafetyNumberCard } from './SafetyNumber';
import { UnsavedPrompt } from './UnsavedPrompt';

const SAVE_FAILED = { refused: 'Не удалось сохранить оформление', unreachable: 'Ошибка соединения с сервером' };

interface ProfileProps<Shown> {
  user: Shown;
  onClose: () => void;
}

/** Anybody's profile, above whatever led to it. */
export function DesktopUserProfileModal({ user, onClose }: ProfileProps<KnownUser>) {
  const self = useSessionState((state) => state.user);
  if (self?.id === user.id) return <OwnProfile user={self} onClose={onClose} />;
  return <OtherProfile user={user} onClose={onClose} />;
}

function OtherProfile({ user: given, onClose }: ProfileProps<KnownUser>) {
  const user = useCompleteUser(given);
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

function OwnProfile({ user, onClose }: ProfileProps<OwnUser>) {
  const form = useProfileDraft(user, SAVE_FAILED);
  const [mode, setMode] = useState<'opened' | 'editing' | 'asking' | 'edited'>('opened');
  const [isSaved, showSaved] = useBriefFlag();
  const customizeButton = useRef<HTMLButtonElement>(null);
  const isEditing = mode === 'editing' || mode === 'asking';
  // The form that held the focus is gone.
  useEffect(() => {
    if (mode === 'edited') customizeButton.current?.focus();
  }, [mode]);

  const openProfileCustomizer = () => {
    form.reset();
    setMode('editing');
  };
  const requestProfileClose = () => (isEditing && form.hasUnsavedCustomization ? setMode('asking') : onClose());
  const save = async () => {
    if (!(await form.saveProfileCustomization())) return;
    setMode('edited');
    showSaved();
  };
  const saveAndClose = async () => {
    if (await form.saveProfileCustomization()) onClose();
    else setMode('editing'); // the reason stands in the form
  };

  return (
    <ProfileDialog user={isEditing ? { ...user, ...form.changes } : user} onClose={requestProfileClose}>
      {isSaved && (
        <p role="status" className={css.saved}>
          ✅ Профиль успешно обновлён!
        </p>
      )}
      {isEditing ? (
        <ProfileEditor user={user} form={form} onSave={save} onCancel={() => setMode('edited')} />
      ) : (
        <Button
          ref={customizeButton}
          icon={Sparkles}
          data-qel-open-profile-customizer="true"
          onClick={openProfileCustomizer}
        >
          Кастомизация профиля
        </Button>
      )}
      {mode === 'asking' && (
        <UnsavedPrompt
          saving={form.saving}
          onSave={saveAndClose}
          onDiscard={onClose}
          onCancel={() => setMode('editing')}
        />
      )}
    </ProfileDialog>
  );
}
