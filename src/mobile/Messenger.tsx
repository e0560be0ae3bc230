import { useCallback } from 'react';
import type { ChatNotice } from '../chat/context';
import { useChatNotices } from '../chat/useChat';
import { GlobalVoiceMiniPlayer } from '../widgets/voice/GlobalVoiceMiniPlayer';
import { useGlobalVoicePlayer } from '../widgets/voice/globalVoicePlayer';
import { useFrame, useNavigation } from './frame';
import css from './Messenger.module.css';
import { UserProfileModal } from './profile/UserProfileModal';
import { ChatRoomScreen } from './room/ChatRoomScreen';
import RoomInfoSheet from './room/RoomInfoSheet';
import { TabBar } from './TabBar';
import { TabScreen } from './TabScreen';
import { useShell } from './useShell';

/** What somebody who is signed in sees: a tab, or the open chat in its place, and what lies above. */
export default function Messenger() {
  const { go, toast } = useFrame();
  const openRoomId = useNavigation((state) => state.openRoomId);
  const roomDetailsShown = useNavigation((state) => state.roomDetailsShown);
  const profileUser = useNavigation((state) => state.profileUser);

  useChatNotices(useCallback(({ text }: ChatNotice) => toast(text), [toast]));
  useShell();

  return (
    <div className={css.messenger}>
      <TopBanners />
      {openRoomId ? (
        <div key={openRoomId} className={css.room}>
          <ChatRoomScreen
            roomId={openRoomId}
            onBack={() => go({ kind: 'closeRoom' })}
            onOpenDetails={() => go({ kind: 'showDetails' })}
          />
        </div>
      ) : (
        <>
          <TabScreen />
          <TabBar />
        </>
      )}
      {openRoomId && roomDetailsShown && (
        <RoomInfoSheet key={openRoomId} roomId={openRoomId} onClose={() => go({ kind: 'hideDetails' })} />
      )}
      {profileUser && <UserProfileModal user={profileUser} onClose={() => go({ kind: 'hideUser' })} />}
    </div>
  );
}

/** What goes on while the person looks elsewhere. */
function TopBanners() {
  const { openRoom } = useFrame();
  const isPlaying = useGlobalVoicePlayer().track !== null;
  if (!isPlaying) return null;
  return (
    <div className={css.banners} data-qel-mobile-top-banners="true">
      <GlobalVoiceMiniPlayer compact applyTopSafeArea={false} onJumpToRoom={openRoom} />
    </div>
  );
}
