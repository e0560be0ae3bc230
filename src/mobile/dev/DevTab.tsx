/*
 * Shows one server service at a time below a row of tabs. The chosen tab lives in the frame's
 * navigation: a tap sends a step there, and the new value comes back through useNavigation to
 * select both segment and panel.
 */
import { DeveloperService } from '../../apps/DeveloperService';
import { haptic } from '../../core/native/haptic';
import { Segments } from '../../widgets/fields/Segments';
import { useFrame, useNavigation } from '../frame';
import type { DevSubTab } from '../navigation';
import { Screen } from '../Screen';
import css from './DevTab.module.css';

/** In the order in which they are shown. */
const SUB_TABS = {
  aibot: 'AI Бот',
  yadisk: 'Яндекс Диск',
  telegram: 'Telegram',
} satisfies Record<DevSubTab, string>;

/**
 * Object.entries widens the keys to string, hence the cast. Each marker is built from its key, so
 * "aibot" gives "data-qel-dev-tab-aibot"; renaming a key changes the marker as well.
 */
const SEGMENTS = Object.entries(SUB_TABS).map(([value, label]) => ({
  value: value as DevSubTab,
  label,
  marker: `data-qel-dev-tab-${value}` as const,
}));

/** The server's services, which developers administer. */
export function DevTab() {
  const { go } = useFrame();
  const current = useNavigation((state) => state.devSubTab);

  const choose = (tab: DevSubTab) => {
    haptic();
    go({ kind: 'openDevSubTab', tab });
  };
  const tabs = (
    <Segments
      kind="tabs"
      label="Разделы панели"
      className={css.tabs}
      segments={SEGMENTS}
      value={current}
      onChange={choose}
    />
  );

  // The key on the panel remounts it when the tab changes, so no component state passes from one
  // service to the next.
  return (
    <Screen title="DEV Панель" top={tabs} shows={current}>
      <div key={current} role="tabpanel" aria-label={SUB_TABS[current]} className={css.page}>
        <DeveloperService service={current} />
      </div>
    </Screen>
  );
}
