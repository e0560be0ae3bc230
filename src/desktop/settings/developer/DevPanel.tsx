/*
 * Chooses between the developer tools and the activation form by the flag in the session, and
 * draws the tools as tabs. Each entry of `TABS` brings its own content component, so showing a tab
 * is a lookup. The chosen tab and the accounts come from the caller, and this code only asks for
 * reloads. Once the session's flag turns true, the tools replace the form in the same place.
 */
import { Shield } from 'lucide-react';
import { type ComponentType, useEffect } from 'react';
import { DeveloperService } from '../../../apps/DeveloperService';
import { DevActivationSheet } from '../../../settings/developer/DevActivationSheet';
import { ServerAddressForm } from '../../../settings/developer/ServerAddressForm';
import type { DevAccounts } from '../../../settings/developer/useDevAccounts';
import type { DevActivation } from '../../../settings/developer/useDevActivation';
import { type Segment, Segments } from '../../../widgets/fields/Segments';
import { Sheet } from '../../../widgets/panels/Sheet';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { AccountsList, refreshAccounts } from './AccountsList';
import css from './DevPanel.module.css';

/**
 * Every `Content` is given `devAccounts`, though only the accounts list uses it. The small
 * wrappers are created once, with the module; created during rendering they would be new
 * components each time and lose their state. `satisfies` checks the entries but keeps the literal
 * values that `DevTab` is made of.
 */
const TABS = [
  { value: 'users', label: 'Пользователи', Content: AccountsList },
  { value: 'server', label: 'Сервер QEL', Content: () => <ServerAddressForm /> },
  {
    value: 'yadisk',
    label: 'Яндекс Диск',
    marker: 'data-qel-dev-tab-yadisk',
    Content: () => <DeveloperService service="yadisk" />,
  },
  {
    value: 'aibot',
    label: 'AI Бот',
    marker: 'data-qel-dev-tab-aibot',
    Content: () => <DeveloperService service="aibot" />,
  },
  {
    value: 'telegram',
    label: 'Telegram',
    marker: 'data-qel-dev-tab-telegram',
    Content: () => <DeveloperService service="telegram" />,
  },
] as const satisfies readonly (Segment<string> & { Content: ComponentType<{ devAccounts: DevAccounts }> })[];

export type DevTab = (typeof TABS)[number]['value'];

interface DevToolsProps {
  tab: DevTab;
  onTabChange: (tab: DevTab) => void;
  devAccounts: DevAccounts;
  onClose: () => void;
}

/** The tabs for developers, the activation form for everybody else. The server checks the role itself. */
export function DevPanel({ activation, ...tools }: DevToolsProps & { activation: DevActivation }) {
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  return isDev ? <DevTools {...tools} /> : <DevActivationSheet form={activation} onClose={tools.onClose} />;
}

function DevTools({ tab, onTabChange, devAccounts, onClose }: DevToolsProps) {
  const { loadDevAccounts } = devAccounts;
  // Loads the accounts on opening, whichever tab is shown. It runs again when `loadDevAccounts`
  // becomes a different function, so the caller should keep that function stable between renders.
  useEffect(() => refreshAccounts(loadDevAccounts), [loadDevAccounts]);

  // Going back to the users tab loads the list afresh. The other tabs load nothing from here.
  const chooseTab = (next: DevTab) => {
    onTabChange(next);
    if (next === 'users') refreshAccounts(loadDevAccounts);
  };
  const { label, Content } = TABS.find(({ value }) => value === tab) ?? TABS[0];

  return (
    <Sheet open icon={Shield} title="Панель Разработчика QEL" className={css.panel} onClose={onClose}>
      <div className={css.body}>
        <Segments
          kind="tabs"
          label="Разделы панели"
          segments={TABS}
          value={tab}
          onChange={chooseTab}
          className={css.tabs}
        />
        <div key={tab} role="tabpanel" aria-label={label} className={css.page}>
          <Content devAccounts={devAccounts} />
        </div>
      </div>
    </Sheet>
  );
}
