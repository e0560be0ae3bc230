import { lazyComponent } from '../../widgets/kit/lazyComponent';
import { OnDemand } from '../../widgets/kit/OnDemand';
import type { RoomBotSettingsPanelProps } from './RoomBotSettingsPanel';

const panel = lazyComponent(async () => (await import('./RoomBotSettingsPanel')).default);

/** The panel as the layouts mount it: its code is fetched on first use. */
export function LazyRoomBotPanel(props: RoomBotSettingsPanelProps) {
  return (
    <OnDemand screen={panel}>
      {(RoomBotSettingsPanel) => <RoomBotSettingsPanel key={props.roomId} {...props} />}
    </OnDemand>
  );
}
