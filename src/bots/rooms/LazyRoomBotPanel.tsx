import { lazy } from 'react';
import { OnDemand } from '../../widgets/kit/OnDemand';
import type { RoomBotSettingsPanelProps } from './RoomBotSettingsPanel';

const RoomBotSettingsPanel = lazy(() => import('./RoomBotSettingsPanel'));

/** The panel as the layouts mount it: its code is fetched on first use. */
export function LazyRoomBotPanel(props: RoomBotSettingsPanelProps) {
  return (
    <OnDemand>
      <RoomBotSettingsPanel key={props.roomId} {...props} />
    </OnDemand>
  );
}
