import { useRoom } from '../../rooms/useRoom';
import { GlobalVoiceMiniPlayer } from '../../widgets/messages/voice/GlobalVoiceMiniPlayer';
import { AppsArea } from '../apps/AppsArea';
import { ActiveCallBanner } from '../call/ActiveCallBanner';
import { useFrame, useNavigation } from '../frame';
import { AllUploads } from '../room/composer/AllUploads';
import css from './ChatPane.module.css';
import { RoomView } from './RoomView';
import { Welcome } from './Welcome';

export interface PanePlace {
  /** The window is too narrow for the sidebar beside the pane. */
  isAlone: boolean;
  /** False while the sidebar stands in its place. */
  isShown: boolean;
}

/** The open room, or else the apps or the welcome. */
export function ChatPane(place: PanePlace) {
  const { openRoomById } = useFrame();
  const room = useRoom(useNavigation((state) => state.openRoomId));
  const WithoutRoom = useNavigation((state) => state.section) === 'apps' ? AppsArea : Welcome;

  return (
    <main className={css.pane}>
      <GlobalVoiceMiniPlayer onJumpToRoom={openRoomById} />
      {/* The sidebar shows the call, and a room does. Here neither is in sight, and the microphone is still on. */}
      {!room && place.isAlone && place.isShown && <ActiveCallBanner place="aboveApps" />}
      {room ? <RoomView key={room.id} room={room} {...place} /> : <WithoutRoom />}
      {!room && <AllUploads isAlone />}
    </main>
  );
}
