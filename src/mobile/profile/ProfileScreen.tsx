/*
 * Switches one screen between the person's profile and the settings list, with the tabs in the
 * header and a title that follows them. The profile part is loaded on demand, and its container
 * shows a placeholder, the profile or an error with a retry.
 */
import { useState } from 'react';
import { haptic } from '../../core/native/haptic';
import { UpdateDot } from '../../settings/updates/screens/UpdateDot';
import { Segments } from '../../widgets/fields/Segments';
import { ErrorLine } from '../../widgets/kit/ErrorLine';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { Screen } from '../Screen';
import { SettingsList } from '../settings/SettingsList';
import css from './ProfileScreen.module.css';

/**
 * Created once at module level, so that renders share one loader. The import is dynamic to keep
 * the profile and its editor out of this module's static imports.
 */
const ownProfile = lazyComponent(async () => (await import('./OwnProfile')).OwnProfile);

const SUBTABS = [
  { value: 'profile', label: 'Профиль' },
  { value: 'settings', label: 'Настройки', extra: <UpdateDot /> },
] as const;

export function ProfileScreen() {
  // Kept in the component, so a newly mounted screen starts on the profile.
  const [subtab, setSubtab] = useState<'profile' | 'settings'>('profile');
  const open = (next: typeof subtab) => {
    haptic();
    setSubtab(next);
  };

  return (
    <Screen
      title={subtab === 'profile' ? 'Профиль' : 'Настройки'}
      actions={
        <Segments
          kind="tabs"
          fit="free"
          label="Разделы профиля"
          mark="data-qel-profile-subtab"
          segments={SUBTABS}
          value={subtab}
          onChange={open}
        />
      }
    >
      {subtab === 'profile' ? <ProfileSubtab /> : <SettingsList />}
    </Screen>
  );
}

function ProfileSubtab() {
  const user = useSessionState((state) => state.user);
  const [hasFailed, setFailed] = useState(false);
  // A failure sets `hasFailed`, which turns the second argument false. Retrying clears the flag,
  // and that alone asks for the component again.
  const OwnProfile = useLazyComponent(ownProfile, !hasFailed, () => setFailed(true));

  if (hasFailed) {
    return (
      <div className={css.own}>
        <ErrorLine onRetry={() => setFailed(false)}>Не удалось загрузить профиль</ErrorLine>
      </div>
    );
  }
  // Needs both the user and the loaded component, which may arrive in either order. Until then the
  // placeholder stands in.
  return (
    <div className={css.own}>{user && OwnProfile ? <OwnProfile user={user} /> : <div className={css.waiting} />}</div>
  );
}
