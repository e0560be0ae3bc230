import { useRoom } from '../../rooms/useRoom';
import { GlobalVoiceMiniPlayer } from '../../widgets/voice/GlobalVoiceMiniPlayer';
import { useFrame, useNavigation } from '../frame';
import css from './ChatPane.module.css';
import { RoomView } from './RoomView';
import { Welcome } from './Welcome';

export interface PanePlace {
  /** The window is too narrow for the sidebar beside the pane. */
  isAlone: boolean;
  /** False while the sidebar stands in its place. */
  isShown: boolean;
}

/** The open room, or the welcome. */
export function ChatPane(place: PanePlace) {
  const { openRoomById } = useFrame();
  const room = useRoom(useNavigation((state) => state.openRoomId));

  return (
    <main className={css.pane}>
      <GlobalVoiceMiniPlayer onJumpToRoom={openRoomById} />
      {room ? <RoomView key={room.id} room={room} {...place} /> : <Welcome />}
    </main>
  );
}
