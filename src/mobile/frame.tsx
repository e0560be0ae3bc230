import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Room } from '../../protocol/records';
import type { VoiceEngineState } from '../calls/session/callState';
import type { Session } from '../core/session/session';
import { findRoom } from '../core/session/sessionState';
import type { KnownUser } from '../people/completeUser';
import { createRoomOpener, ROOM_GONE, type RoomOpener } from '../rooms/roomOpener';
import { showNotice } from '../widgets/notices/notices';
import { atStart, describeLocation, type Navigation, navigate, type Step, type Tab } from './navigation';

/** What any screen of the compact layout may ask of the frame around it. */
export interface Frame {
  readonly navigation: StoreApi<Navigation>;
  /** Returns whether the step changed anything. */
  go(step: Step): boolean;
  readonly markVisit: RoomOpener['markVisit'];
  /** Opens the chat, or the lobby of a voice channel. Waits for a room that is not listed yet. */
  openRoomById(roomId: string, joinsCall?: boolean): void;
  /** Opens the chat with a user, and creates it first if there is none. */
  openDirectChat(userId: string): void;
  openSavedRoom(): void;
  /** Shows the room's call, and joins it if need be. */
  openCall(roomId: string): void;
  /** Shows the user's card at once with the given fields, and fetches the rest. */
  openUserProfile(user: KnownUser): void;
  /** The scroll position of each tab, restored on return. */
  readonly scrolled: Map<Tab, number>;
  /** Keeps the navigation in step with the session and the call. Returns the unsubscribe. */
  follow(): () => void;
}

/** What the frame must know of calls. */
export interface FrameCalls {
  store: StoreApi<VoiceEngineState>;
  load(): Promise<{ join(roomId: string): Promise<void> }>;
}

export function createFrame(session: Session, calls: FrameCalls): Frame {
  const navigation = createStore<Navigation>(() => ({ ...atStart, openRoomId: findShownChat(session) }));
  const scrolled = new Map<Tab, number>();
  const opener = createRoomOpener(session, {
    getLocation: () => describeLocation(navigation.getState()),
    directChatFailed: 'Ошибка открытия чата',
    savedRoomFailed: 'Ошибка открытия «Избранного»',
  });
  const isListed = (roomId: string) => findRoom(session.store.getState(), roomId) !== undefined;

  const go = (step: Step) => {
    const before = navigation.getState();
    const after = navigate(before, step, isListed);
    if (after !== before) navigation.setState(after, true);
    return after !== before;
  };

  const openCall = (roomId: string) =>
    void calls.load().then((voice) => {
      // In this order: joining ends the previous call, and the end of a call hides the screen.
      void voice.join(roomId);
      go({ kind: 'showCall' });
    });

  const openRoomOrVoiceLobby = ({ id: roomId, type }: Room, joinsCall = false) => {
    const isChannel = type === 'voice';
    if (!isChannel) go({ kind: 'openRoom', roomId });
    if (joinsCall || (isChannel && calls.store.getState().roomId === roomId)) openCall(roomId);
    else if (isChannel) go({ kind: 'openLobby', roomId });
  };

  return {
    navigation,
    go,
    markVisit: opener.markVisit,
    scrolled,
    openRoomById: (roomId, joinsCall) => opener.openRoomById(roomId, (room) => openRoomOrVoiceLobby(room, joinsCall)),
    openDirectChat: (userId) => void opener.openDirectChat(userId, openRoomOrVoiceLobby),
    openSavedRoom: () => void opener.openSavedRoom(openRoomOrVoiceLobby),
    openCall,
    openUserProfile: (user) => {
      go({ kind: 'showUser', user });
      void session.fetchUser(user.id).then((loaded) => loaded && go({ kind: 'userLoaded', user: loaded }));
    },
    follow: () => {
      const subscriptions = [
        session.store.subscribe(({ user, rooms }, before) => {
          if (before.user && !user) {
            scrolled.clear();
            go({ kind: 'signedOut' });
          } else if (user && rooms !== before.rooms) {
            const { openRoomId, roomDetailsShown } = navigation.getState();
            go({ kind: 'roomsChanged' });
            // Leaving or deleting from the room's details shows a notice of its own.
            if (openRoomId && !roomDetailsShown && !isListed(openRoomId)) showNotice(ROOM_GONE);
          }
        }),
        opener.watchRooms(),
        calls.store.subscribe(({ roomId }) => void (roomId || go({ kind: 'hideCall' }))),
      ];
      return () => {
        for (const unsubscribe of subscriptions) unsubscribe();
      };
    },
  };
}

/** The chat that the wide layout was showing when the window became narrow. */
function findShownChat(session: Session): string | null {
  const state = session.store.getState();
  const room = findRoom(state, state.open?.roomId);
  return room && room.type !== 'voice' && !state.open?.isHidden ? room.id : null;
}

const FrameContext = createContext<Frame | null>(null);

export function FrameProvider({ frame, children }: { frame: Frame; children: ReactNode }) {
  return <FrameContext value={frame}>{children}</FrameContext>;
}

export function useFrame(): Frame {
  const frame = useContext(FrameContext);
  if (!frame) throw new Error('useFrame outside of FrameProvider');
  return frame;
}

export function useNavigation<Slice>(select: (state: Navigation) => Slice): Slice {
  return useStore(useFrame().navigation, select);
}
