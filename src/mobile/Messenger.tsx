/*
 * Lays out the compact screen of a signed-in person and starts the listeners that belong to it.
 * The navigation state picks what is rendered: an open room replaces the tab and its bar, while
 * the call screen, the room's details, the profile and the lobby have conditions of their own.
 * State comes down through useNavigation and goes back as actions sent with go, so the components
 * here keep no copy of it. The effects in Screens live as long as the messenger does, whichever
 * tab or room is in front.
 */
import { useEffect } from 'react';
import { watchForVoiceBot } from '../bots/voice/onDemand';
import { isInRoomCall } from '../calls/session/callState';
import { announceCalls } from '../calls/session/incomingCalls';
import { useVoice } from '../calls/session/useVoice';
import { prepareCalls } from '../calls/session/voice';
import { haptic } from '../core/native/haptic';
import { initNotifications } from '../core/native/notifications';
import { useSharedStandalonePlayerState } from '../media/engine/sharedPlayerState';
import { WatchPartyMiniBanner } from '../media/party/stage/WatchPartyMiniBanner';
import { usePartyInvitations } from '../media/party/usePartyStatus';
import { PlayerMiniBanner } from '../media/player/PlayerMiniBanner';
import { useRoom } from '../rooms/useRoom';
import { lazyComponent, useLazyComponent } from '../widgets/kit/lazyComponent';
import { reportHeight } from '../widgets/kit/reportHeight';
import { GlobalVoiceMiniPlayer } from '../widgets/messages/voice/GlobalVoiceMiniPlayer';
import { useGlobalVoicePlayer } from '../widgets/messages/voice/globalVoicePlayer';
import { useSession } from '../widgets/session/SessionProvider';
import { usePartyInFrame } from './apps/usePartyInFrame';
import { ActiveCallBanner } from './calls/ActiveCallBanner';
import VoiceCallScreen from './calls/VoiceCallScreen';
import { VoiceLobbySheet } from './calls/VoiceLobbySheet';
import { RoomCreationProvider } from './chats/RoomCreationProvider';
import { useFrame, useNavigation } from './frame';
import css from './Messenger.module.css';
import { ChatRoomScreen } from './room/ChatRoomScreen';
import RoomInfoSheet from './room/RoomInfoSheet';
import { useEarlyLoad } from './room/useEarlyLoad';
import { TabBar } from './TabBar';
import { TabScreen } from './TabScreen';

/**
 * The modal's code is imported on demand; UserProfile asks for it once there is a user to show.
 */
const profileModal = lazyComponent(async () => (await import('./profile/UserProfileModal')).UserProfileModal);

/** What somebody who is signed in sees. */
export function Messenger() {
  // The provider stands above the choice between room and tab, so it stays mounted when one takes
  // the other's place.
  return (
    <RoomCreationProvider>
      <Screens />
    </RoomCreationProvider>
  );
}

/** A tab, or the open chat in its place, and what lies above. */
function Screens() {
  const session = useSession();
  const { go, openRoomById, openUserProfile } = useFrame();
  const openRoomId = useNavigation((state) => state.openRoomId);
  const roomDetailsShown = useNavigation((state) => state.roomDetailsShown);
  const callShown = useNavigation((state) => state.callShown);
  const isInCall = useVoice(isInRoomCall);
  const party = usePartyInFrame();
  // During a call, callShown decides between the full call screen and this banner, so the two are
  // not shown together. The element is made once and placed in both branches below.
  const banner = isInCall && !callShown && <ActiveCallBanner onOpen={() => go({ kind: 'showCall' })} />;

  // Asked on the sign-in screen, people would refuse notifications, and a refusal lasts.
  useEffect(() => void initNotifications((roomId) => roomId && openRoomById(roomId)), [openRoomById]);
  // The function is the effect itself, so whatever it returns is what React runs as the cleanup on
  // unmount.
  useEffect(prepareCalls, []);
  useEffect(watchForVoiceBot, []);
  // The arrow hands back the result of announceCalls, which React takes as the cleanup before the
  // effect runs again for another session.
  useEffect(() => announceCalls(session, (roomId) => openRoomById(roomId, true)), [session, openRoomById]);
  usePartyInvitations();
  useEarlyLoad();

  // The keys on the room and on its details remount them when the room id changes, so local state
  // such as a draft or a scroll position held inside does not pass from one chat to the next. The
  // tab bar needs no check for an open room: it exists in the other branch alone.
  return (
    <div className={css.messenger}>
      {isInCall && callShown && (
        <VoiceCallScreen onMinimize={() => go({ kind: 'hideCall' })} onOpenUser={openUserProfile} />
      )}
      <TopBanners showsParty={party.isInBackground} onOpenParty={party.open} />
      {openRoomId ? (
        <>
          <div key={openRoomId} className={css.room}>
            <ChatRoomScreen
              roomId={openRoomId}
              onBack={() => go({ kind: 'closeRoom' })}
              onOpenDetails={() => go({ kind: 'showDetails' })}
            />
          </div>
          {banner}
        </>
      ) : (
        <>
          <TabScreen />
          {banner}
          {!party.fillsScreen && <TabBar />}
        </>
      )}
      {openRoomId && roomDetailsShown && (
        <RoomInfoSheet key={openRoomId} roomId={openRoomId} onClose={() => go({ kind: 'hideDetails' })} />
      )}
      <UserProfile />
      <Lobby />
    </div>
  );
}

/**
 * The profile lies outside the choice between room and tab, so it can open above either.
 */
function UserProfile() {
  const { go } = useFrame();
  const user = useNavigation((state) => state.profileUser);
  const close = () => go({ kind: 'hideUser' });
  const Modal = useLazyComponent(profileModal, user !== null, close);
  // Nothing is rendered until both the user and the loaded component are there. The key gives
  // another user a fresh modal instead of the former one with new props.
  return user && Modal && <Modal key={user.id} user={user} onClose={close} />;
}

function Lobby() {
  const { go, openCall } = useFrame();
  const roomId = useNavigation((state) => state.lobbyRoomId);
  const room = useRoom(roomId);
  // This covers both no lobby being asked for and an id for which no room is found. It has to stay
  // below the hooks, whose order must not change between renders.
  if (!room) return null;
  const join = () => {
    haptic();
    openCall(room.id);
  };
  return <VoiceLobbySheet room={room} onJoin={join} onClose={() => go({ kind: 'closeLobby' })} />;
}

/** The bars push the header down, and the toast stays below it. */
const reportBanners = reportHeight('--qel-toast-offset');

/** What goes on while the person looks elsewhere. */
function TopBanners({ showsParty, onOpenParty }: { showsParty: boolean; onOpenParty: () => void }) {
  const { go, openRoomById } = useFrame();
  const isPlaying = useGlobalVoicePlayer().track !== null;
  // An open room hides the tab, so the player counts as out of sight then: with a room open,
  // activeTab 'apps' and appsView 'player' this is false, and the player's banner may show.
  const isInPlayer = useNavigation((now) => !now.openRoomId && now.activeTab === 'apps' && now.appsView === 'player');
  const showsPlayer = useSharedStandalonePlayerState().currentTrack !== null && !isInPlayer;
  // With nothing going on the container itself is left out, and its ref is detached. That ref is
  // created once at module level: a new function in each render would make React detach and attach
  // it again every time.
  if (!isPlaying && !showsParty && !showsPlayer) return null;
  return (
    <div ref={reportBanners} className={css.banners} data-qel-mobile-top-banners="true">
      <GlobalVoiceMiniPlayer compact applyTopSafeArea={false} onJumpToRoom={openRoomById} />
      {showsParty && <WatchPartyMiniBanner compact onOpen={onOpenParty} />}
      {showsPlayer && <PlayerMiniBanner compact onOpen={() => go({ kind: 'openMiniApp', app: 'player' })} />}
    </div>
  );
}
