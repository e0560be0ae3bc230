import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Room } from '../../protocol/records';
import type { CallState } from '../calls/session/callState';
import type { Session } from '../core/session/session';
import { showFailure, showNotice } from '../widgets/notices/notices';
import { atStart, type KnownUser, type Navigation, navigate, type Step, type Tab } from './navigation';

/** What any screen of the compact layout may ask of the frame around it. */
export interface Frame {
  readonly navigation: StoreApi<Navigation>;
  /** Answers whether the step led anywhere. */
  go(step: Step): boolean;
  /** Opens the chat, or the way into a voice channel. A room that the list doesn't hold yet is waited for. */
  openRoom(roomId: string, joinsCall?: boolean): void;
  /** Opens the chat with somebody: at once when it is listed, else as soon as the server has made it. */
  openChat(userId: string): void;
  /** Opens one's notes to oneself. */
  openSaved(): void;
  /** Shows the room's call, and joins it if need be. */
  openCall(roomId: string): void;
  /** Shows somebody's card, with whatever the caller knows of him; the rest is fetched. */
  openUser(user: KnownUser): void;
  /** Runs what the person asked for and answers whether it worked. If not, a notice says why. */
  attempt(work: () => Promise<unknown>, failure: string): Promise<boolean>;
  /** How far each tab was scrolled, for whoever comes back to it. */
  readonly scrolled: Map<Tab, number>;
  /** Follows the session for as long as the layout is shown; the returned function ends it. */
  follow(): () => void;
}

/** What the frame must know of calls. */
export interface FrameCalls {
  store: StoreApi<CallState>;
  join(roomId: string): Promise<void>;
}

export function createFrame(session: Session, calls: FrameCalls): Frame {
  const navigation = createStore(() => atStart);
  const scrolled = new Map<Tab, number>();
  /** Asked for before the list of rooms holds it, as a tapped notification may do. */
  let awaited: { roomId: string; joinsCall: boolean } | null = null;
  const isListed = (roomId: string) => session.store.getState().rooms.some(({ id }) => id === roomId);

  const go = (step: Step) => {
    const before = navigation.getState();
    const after = navigate(before, step, isListed);
    if (after !== before) navigation.setState(after, true);
    return after !== before;
  };

  const openCall = (roomId: string) => {
    void calls.join(roomId);
    go({ kind: 'showCall' });
  };

  const openRoom = (roomId: string, joinsCall = false) => {
    const { rooms, roomsPhase } = session.store.getState();
    const room = rooms.find(({ id }) => id === roomId);
    awaited = room ? null : { roomId, joinsCall };
    // A list that is here already doesn't know of it: ask for a newer one.
    if (!room && roomsPhase === 'ready') session.refresh();
    if (!room) return;
    const isChannel = room.type === 'voice';
    if (!isChannel) go({ kind: 'openRoom', roomId });
    if (joinsCall || (isChannel && calls.store.getState().roomId === roomId)) openCall(roomId);
    else if (isChannel) go({ kind: 'openLobby', roomId });
  };

  const attempt: Frame['attempt'] = async (work, failure) => {
    try {
      await work();
      return true;
    } catch (error) {
      showFailure(error, failure);
      return false;
    }
  };

  const openFetched = (fetch: () => Promise<Room>, failure: string) => {
    const before = navigation.getState();
    void attempt(async () => {
      const { id } = await fetch();
      // Whoever has gone elsewhere meanwhile is left alone.
      if (navigation.getState() === before) openRoom(id);
    }, failure);
  };

  return {
    navigation,
    go,
    scrolled,
    attempt,
    openRoom,
    openChat: (userId) => {
      const listed = session.store.getState().rooms.find(({ dmPeer }) => dmPeer?.id === userId);
      if (listed) openRoom(listed.id);
      else openFetched(() => session.openDM(userId), 'Ошибка открытия чата');
    },
    openSaved: () => openFetched(session.openSavedMessages, 'Ошибка открытия «Избранного»'),
    openCall,
    openUser: (user) => {
      go({ kind: 'showUser', user });
      void session.fetchUser(user.id).then((loaded) => loaded && go({ kind: 'userLoaded', user: loaded }));
    },
    follow: () => {
      const endings = [
        session.store.subscribe(({ user, rooms }, before) => {
          if (before.user && !user) {
            awaited = null;
            scrolled.clear();
            go({ kind: 'signedOut' });
          } else if (user && rooms !== before.rooms) {
            const { openRoomId, roomDetailsShown } = navigation.getState();
            go({ kind: 'roomsChanged' });
            // In its details it is the person himself who leaves, and reads that he did.
            if (openRoomId && !roomDetailsShown && !isListed(openRoomId)) showNotice('Этот чат больше недоступен');
            if (awaited && isListed(awaited.roomId)) openRoom(awaited.roomId, awaited.joinsCall);
          }
        }),
        calls.store.subscribe(({ roomId }) => void (roomId || go({ kind: 'hideCall' }))),
      ];
      return () => {
        for (const end of endings) end();
      };
    },
  };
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
