/*
 * Keeps the open state and the chosen tabs of both dialogs, and loads the code of each through a
 * dynamic import. `settingsTab` does two jobs: null means closed, and another value names the page
 * to show. The developer panel has a separate open flag, because its tab must survive closing.
 * Going to the developer panel closes the settings first.
 */
import { Palette, Settings, Shield } from 'lucide-react';
import { useState } from 'react';
import { useDevAccounts } from '../../settings/developer/useDevAccounts';
import { useDevActivation } from '../../settings/developer/useDevActivation';
import { UpdateDot } from '../../settings/updates/screens/UpdateDot';
import { IconButton } from '../../widgets/kit/IconButton';
import { lazyComponent, useLazyComponent } from '../../widgets/kit/lazyComponent';
import { useSessionState } from '../../widgets/session/SessionProvider';
import type { DevTab } from './developer/DevPanel';
import css from './SettingsButtons.module.css';
import type { SettingsTab } from './SettingsModal';

/**
 * The dynamic import lets a bundler put the dialog into a chunk of its own. The types taken from
 * the same modules are erased on compilation, so they do not pull the code in early.
 */
const settingsModal = lazyComponent(async () => (await import('./SettingsModal')).SettingsModal);
const devPanel = lazyComponent(async () => (await import('./developer/DevPanel')).DevPanel);

/** The sidebar's ways into the settings and the developer panel, with the two dialogs. */
export function SettingsButtons() {
  // `=== true` turns a missing user or an unset flag into false.
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const [settingsTab, setSettingsTab] = useState<SettingsTab | null>(null);
  const [isDevPanelOpen, setDevPanelOpen] = useState(false);
  // These three outlive the panel: it opens again as it was left.
  const [devTab, setDevTab] = useState<DevTab>('users');
  const devAccounts = useDevAccounts();
  const activation = useDevActivation();

  const closeSettings = () => setSettingsTab(null);
  const closeDevPanel = () => setDevPanelOpen(false);
  // Used by the shield button and, through `onOpenDevPanel`, by the settings dialog. That second
  // way is open to users who are no developers; the panel then shows them the activation form.
  const openDevPanel = () => {
    closeSettings();
    setDevPanelOpen(true);
  };
  // The result can be empty, so the markup tests it before drawing. The extra test of
  // `settingsTab` there also rules out null for the `tab` prop.
  const SettingsModal = useLazyComponent(settingsModal, settingsTab !== null, closeSettings);
  const DevPanel = useLazyComponent(devPanel, isDevPanelOpen, closeDevPanel);

  return (
    <>
      <IconButton
        icon={Palette}
        label="Оформление и темы"
        data-qel-open-themes="true"
        onClick={() => setSettingsTab('appearance')}
      />
      <span className={css.marked}>
        <IconButton
          icon={Settings}
          label="Настройки"
          data-qel-open-settings="true"
          onClick={() => setSettingsTab('account')}
        />
        <UpdateDot corner />
      </span>
      {isDev && <IconButton icon={Shield} label="Панель Разработчика" onClick={openDevPanel} />}
      {SettingsModal && settingsTab && (
        <SettingsModal
          tab={settingsTab}
          onTabChange={setSettingsTab}
          onOpenDevPanel={openDevPanel}
          onClose={closeSettings}
        />
      )}
      {DevPanel && (
        <DevPanel
          tab={devTab}
          onTabChange={setDevTab}
          devAccounts={devAccounts}
          activation={activation}
          onClose={closeDevPanel}
        />
      )}
    </>
  );
}
