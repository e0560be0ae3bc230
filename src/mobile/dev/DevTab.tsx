import { type ComponentType, lazy } from 'react';
import { haptic } from '../../core/native/haptic';
import { Segments } from '../../widgets/fields/Segments';
import { OnDemand } from '../../widgets/kit/OnDemand';
import { useFrame, useNavigation } from '../frame';
import type { DevSubTab } from '../navigation';
import { Screen } from '../Screen';
import css from './DevTab.module.css';

/** In the order in which they are shown. */
const SUB_TABS = {
  aibot: { label: 'AI Бот', Panel: lazy(() => import('../../bots/developer/DevAiBotPanel')) },
  yadisk: { label: 'Яндекс Диск', Panel: lazy(() => import('../../settings/cloudDisk/DevYaDiskPanel')) },
  telegram: { label: 'Telegram', Panel: lazy(() => import('../../stickers/developer/DevTelegramPanel')) },
} satisfies Record<DevSubTab, { label: string; Panel: ComponentType }>;

const SEGMENTS = Object.entries(SUB_TABS).map(([value, { label }]) => ({
  value: value as DevSubTab,
  label,
  marker: `data-qel-dev-tab-${value}` as const,
}));

/** The server's services, which developers administer. */
export function DevTab() {
  const { go } = useFrame();
  const current = useNavigation((state) => state.devSubTab);
  const { label, Panel } = SUB_TABS[current];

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

  return (
    <Screen title="DEV Панель" top={tabs} shows={current}>
      <div key={current} role="tabpanel" aria-label={label} className={css.page}>
        <OnDemand>
          <Panel />
        </OnDemand>
      </div>
    </Screen>
  );
}
