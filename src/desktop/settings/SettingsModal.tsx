/*
 * Draws the settings dialog: a header, a strip of tabs and the page of the chosen tab. The parent
 * owns the choice; this component works out which tab may be shown and reports a new choice
 * through `onTabChange`. The strip, the `SettingsTab` type and the page's accessible label all
 * come from `TABS`. The account page and the developer page both lead to the developer panel
 * through the same callback.
 */
import { Bell, CodeXml, Mic, Palette, ShieldCheck, X } from 'lucide-react';
import { useId } from 'react';
import { AudioSettingsAndMicTest } from '../../calls/audioSettings/AudioSettingsAndMicTest';
import { ThemeAppearancePanel } from '../../settings/appearance/ThemeAppearancePanel';
import { UpdateDot } from '../../settings/updates/screens/UpdateDot';
import { Segments } from '../../widgets/fields/Segments';
import { Button } from '../../widgets/kit/Button';
import { IconButton } from '../../widgets/kit/IconButton';
import { Overlay } from '../../widgets/panels/Overlay';
import { Panel } from '../../widgets/panels/Panel';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { AccountTab } from './AccountTab';
import { NotificationsTab } from './NotificationsTab';
import css from './SettingsModal.module.css';
import { SettingsGroup, SettingsRow } from './SettingsRow';

/**
 * The order here is the order on screen, and the first entry is also the fallback page. `as const`
 * keeps every `value` a literal, which the type below depends on.
 */
const TABS = [
  { value: 'appearance', label: 'Внешний вид', icon: Palette },
  { value: 'audio', label: 'Звук и микрофон', icon: Mic },
  { value: 'notifications', label: 'Уведомления', icon: Bell },
  { value: 'account', label: 'Аккаунт и обновления', icon: ShieldCheck, extra: <UpdateDot /> },
  { value: 'developer', label: 'Разработчик', icon: CodeXml },
] as const;

/**
 * A new entry in `TABS` widens this union by itself. Its page must still be added to the
 * conditions in the tab panel, or the tab opens an empty one.
 */
export type SettingsTab = (typeof TABS)[number]['value'];

interface SettingsModalProps {
  tab: SettingsTab;
  onTabChange: (tab: SettingsTab) => void;
  /** The panel asks for the activation code if the user is no developer yet. */
  onOpenDevPanel: () => void;
  onClose: () => void;
}

export function SettingsModal({ tab, onTabChange, onOpenDevPanel, onClose }: SettingsModalProps) {
  const titleId = useId();
  const username = useSessionState(({ user }) => user?.username);
  const isDev = useSessionState(({ user }) => user?.isDev === true);

  const tabs = TABS.filter(({ value }) => isDev || value !== 'developer');
  // A tab that was filtered out finds no match: 'developer' with `isDev` false gives 'appearance'.
  // Use `shown` rather than `tab` below, so that the strip, the label and the page agree. The
  // parent's value is not corrected, so the developer page appears if the flag turns true later.
  const { value: shown, label } = tabs.find(({ value }) => value === tab) ?? TABS[0];

  // `key={shown}` makes React build a new panel element for each tab instead of reusing the last
  // one. `|| undefined` leaves the theme attribute out on other tabs, where `false` would be
  // written as text.
  return (
    <Overlay layer="sheet" className={css.ground} onClose={onClose}>
      <Panel
        className={css.settings}
        aria-labelledby={titleId}
        data-qel-settings-modal="true"
        data-qel-theme-modal={shown === 'appearance' || undefined}
      >
        <header className={css.head}>
          <div>
            <h2 id={titleId}>Настройки</h2>
            <p>@{username} • оформление, уведомления, безопасность и обновления</p>
          </div>
          <IconButton icon={X} label="Закрыть настройки" title="Закрыть (Esc)" onClick={onClose} />
        </header>
        <div className={css.tabs}>
          <Segments
            kind="tabs"
            fit="column"
            label="Разделы настроек"
            mark="data-qel-settings-tab"
            segments={tabs}
            value={shown}
            onChange={onTabChange}
          />
        </div>
        <div key={shown} role="tabpanel" aria-label={label} className={css.page}>
          {shown === 'appearance' && <ThemeAppearancePanel />}
          {shown === 'audio' && <AudioSettingsAndMicTest />}
          {shown === 'notifications' && <NotificationsTab />}
          {shown === 'account' && <AccountTab onOpenDevActivation={onOpenDevPanel} />}
          {shown === 'developer' && <DeveloperTab onOpenDevPanel={onOpenDevPanel} />}
        </div>
      </Panel>
    </Overlay>
  );
}

/**
 * Mounted only when `shown` is 'developer', which the filter allows for developers alone.
 */
function DeveloperTab({ onOpenDevPanel }: Pick<SettingsModalProps, 'onOpenDevPanel'>) {
  return (
    <SettingsGroup>
      <SettingsRow
        icon={CodeXml}
        title="Режим Разработчика активен"
        hint="Управление пользователями, сброс паролей, создание каналов и диагностика E2EE"
      >
        <Button size="small" data-qel-open-dev-panel="true" onClick={onOpenDevPanel}>
          Панель Разработчика
        </Button>
      </SettingsRow>
    </SettingsGroup>
  );
}
