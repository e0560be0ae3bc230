/*
 * Lists the call rooms, with a chip in the header that leads to the running call. Tapping a room
 * opens the call screen if one is already in that call, and the room's lobby otherwise.
 */
import { voice } from '../../calls/session/voice';
import { useFrame } from '../frame';
import { Screen } from '../Screen';
import { CallRooms } from './CallRooms';
import css from './CallsScreen.module.css';
import { OnAirChip } from './OnAirChip';

export function CallsScreen() {
  const { go, openCall } = useFrame();
  return (
    <Screen
      keepsPlaceOf="calls"
      title="Звонки"
      actions={<OnAirChip onClick={() => go({ kind: 'showCall' })} />}
      top={<p className={css.lead}>Голосовые каналы и активные беседы</p>}
    >
      <CallRooms onOpen={({ id }) => (voice.isInCall(id) ? openCall(id) : go({ kind: 'openLobby', roomId: id }))} />
    </Screen>
  );
}
