import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { haptic } from '../../core/native/haptic';
import { Button } from '../../widgets/kit/Button';
import { Segments } from '../../widgets/kit/Segments';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { Screen } from '../Screen';
import { SettingsList } from '../settings/SettingsList';
import { ProfileCard } from './ProfileCard';
import { ProfileCustomizerSheet } from './ProfileCustomizerSheet';
import css from './ProfileScreen.module.css';

const SUBTABS = [
  { value: 'profile', label: 'Профиль' },
  { value: 'settings', label: 'Настройки' },
] as const;

export function ProfileScreen() {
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
      {subtab === 'profile' ? <OwnProfile /> : <SettingsList />}
    </Screen>
  );
}

function OwnProfile() {
  const user = useSessionState((state) => state.user);
  const isConnected = useSessionState(({ connected }) => connected);
  const [customizing, setCustomizing] = useState(false);
  if (!user) return null;

  const openProfileCustomizer = () => {
    haptic();
    setCustomizing(true);
  };
  return (
    <div className={css.own}>
      <ProfileCard user={{ ...user, online: isConnected }} isOwnProfile />
      <Button icon={Sparkles} size="large" data-qel-open-profile-customizer="true" onClick={openProfileCustomizer}>
        Кастомизация профиля
      </Button>
      {customizing && <ProfileCustomizerSheet user={user} onClose={() => setCustomizing(false)} />}
    </div>
  );
}
