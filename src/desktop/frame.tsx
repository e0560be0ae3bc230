import { createContext, type ReactNode, useContext } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { isInRoomCall } from '../calls/session/callState';
import type { VoiceEngine } from '../calls/session/VoiceEngine';
import type { PickerTab } from '../chat/ui/composer/EmojiAndStickers';
import type { Session } from '../core/session/session';
import { findRoom } from '../core/session/sessionState';
import type { KnownUser } from '../people/completeUser';
import { createRoomOpener, ROOM_GONE, type RoomOpener } from '../rooms/roomOpener';
import { createRoomSearch, type RoomSearch } from '../rooms/roomSearch';
import type { NoticeTone } from '../widgets/notices/notices';
import { showNotice } from '../widgets/notices/notices';
import {
  atStart,
  describeLocation,
  type Navigation,
  navigate,
  type Section,
  type Step,
  showsCallView,
} from './navigation';

const SEARCH_DEBOUNCE_MS = 180;

export interface SidebarNotice {
  text: string;
  tone: NoticeTone;
}

/** A question before something that can't be undone. */
export interface ConfirmRequest {
  /** The room it is about. The question is withdrawn when that leaves the list. */
  roomId?: string;
  title: string;
  description: ReactNode;
  confirmLabel: string;
  cancelLabel?: string;
  /** Reports its own failure. The dialog is busy while it runs, and closes when it ends. */
  onConfirm(): unknown;
}

/** What any screen of the wide layout may ask of the frame around it. */
export interface Frame {
  readonly navigation: StoreApi<Navigation>;
  readonly confirmation: StoreApi<ConfirmRequest | null>;
  /** The line under the sidebar's tabs. Each is a new object, so the same text twice counts as two. */
  readonly sidebarNotice: StoreApi<SidebarNotice | null>;
  /** The sidebar's search. Opening a direct chat ends it, from wherever that happens. */
  readonly search: RoomSearch;
  /** The composer's picker opens on the same tab in every room, until logout. */
  readonly pickerTab: StoreApi<PickerTab>;
  go(step: Step): void;
  readonly markVisit: RoomOpener['markVisit'];
  /** Opens the room in the section of chats. Waits for a room that is not listed yet. */
  openRoomById(roomId: string): void;
  /** Opens the chat with a user, and creates it first if there is none. Never rejects. */
  openDirectChat(userId: string): Promise<void>;
  openSavedRoom(): Promise<void>;
  /** Opens what a clicked notification is about: its room, or the friends for a request. */
  openNotification(roomId: string, details: { type?: string }): void;
  /** Shows the room's call view and joins its call, leaving any other. */
  joinCall(roomId: string): void;
  /** The same from anywhere, in the section of chats. */
  answerCall(roomId: string): void;
  /** Shows the user's profile at once with the given fields, and fetches the rest. */
  openUserProfile(user: KnownUser): void;
  confirm(request: ConfirmRequest): void;
  showSidebarNotice(text: string, tone?: NoticeTone): void;
  /** Keeps the navigation in step with the session and the call. Returns the unsubscribe. */
  follow(): () => void;
}

export function createFrame(session: Session, voice: Pick<VoiceEngine, 'store' | 'join'>): Frame {
  // The chat that the compact layout was showing when the window became wide.
  const { open } = session.store.getState();
  const navigation = createStore(() => (open ? navigate(atStart, { kind: 'openRoom', roomId: open.roomId }) : atStart));
  const confirmation = createStore<ConfirmRequest | null>(() => null);
  const sidebarNotice = createStore<SidebarNotice | null>(() => null);
  const search = createRoomSearch(session, SEARCH_DEBOUNCE_MS);
  const go = (step: Step) => navigation.setState(navigate(navigation.getState(), step), true);
  const opener = createRoomOpener(session, {
    getLocation: () => describeLocation(navigation.getState()),
    directChatFailed: 'Не удалось открыть диалог',
    savedRoomFailed: {
      refused: 'Не удалось открыть «Избранное»',
      unreachable: 'Ошибка сети при открытии «Избранного»',
    },
  });

  /** The call view stays open and shows the reason. Anywhere else only a banner would vanish, without a word. */
  function reportFailedJoin(roomId: string, reason: string): void {
    const room = findRoom(session.store.getState(), roomId);
    const now = navigation.getState();
    const isShown = room && now.paneOpen && now.openRoomId === roomId && showsCallView(now, room, null);
    if (!isShown) showNotice(reason, 'error');
  }

  const joinCall = (roomId: string, section?: Section) => {
    void voice.join(roomId);
    go({ kind: 'expandCall', roomId, section });
  };

  return {
    navigation,
    confirmation,
    sidebarNotice,
    search,
    pickerTab: createStore<PickerTab>(() => 'emoji'),
    go,
    markVisit: opener.markVisit,
    openRoomById: (roomId) => opener.openRoomById(roomId, () => go({ kind: 'openRoom', roomId, section: 'chats' })),
    openDirectChat: (userId) =>
      opener.openDirectChat(userId, ({ id }) => {
        search.setQuery('');
        go({ kind: 'openRoom', roomId: id, section: 'chats', filter: 'all' });
      }),
    openSavedRoom: async () => {
      const listed = session.store.getState().rooms.find(({ type }) => type === 'saved');
      if (listed) return go({ kind: 'openRoom', roomId: listed.id, section: 'chats' });
      await opener.openSavedRoom(({ id }) => go({ kind: 'openRoom', roomId: id, section: 'chats', filter: 'all' }));
    },
    openNotification: (roomId, { type }) => {
      if (roomId) {
        opener.openRoomById(roomId, () => {
          go({ kind: 'openRoom', roomId, section: 'chats' });
          go({ kind: 'collapseCall' });
        });
      } else if (type === 'friend') {
        go({ kind: 'closeRoom' });
        go({ kind: 'showSection', section: 'friends' });
      }
    },
    joinCall: (roomId) => joinCall(roomId),
    answerCall: (roomId) => joinCall(roomId, 'chats'),
    openUserProfile: (user) => {
      go({ kind: 'showUser', user });
      if (user.id === session.store.getState().user?.id) return;
      void session.fetchUser(user.id).then((loaded) => loaded && go({ kind: 'userLoaded', user: loaded }));
    },
    confirm: (request) => confirmation.setState(request, true),
    showSidebarNotice: (text, tone = 'success') => sidebarNotice.setState({ text, tone }, true),
    follow: () => {
      const subscriptions = [
        session.store.subscribe((now, before) => {
          if (now.rooms === before.rooms) return;
          const { openRoomId, returnRoomId } = navigation.getState();
          if (openRoomId && !findRoom(now, openRoomId)) {
            go({ kind: 'closeRoom' });
            // Leaving or deleting asks first, and shows a notice of its own.
            if (now.user && confirmation.getState()?.roomId !== openRoomId) showNotice(ROOM_GONE);
          }
          if (returnRoomId && !findRoom(now, returnRoomId)) go({ kind: 'forgetReturnRoom' });
        }),
        session.store.subscribe((now) => {
          const roomId = confirmation.getState()?.roomId;
          if (roomId && !findRoom(now, roomId)) confirmation.setState(null, true);
        }),
        opener.watchRooms(),
        voice.store.subscribe((now, before) => {
          const { roomId } = before;
          if (!roomId || now.roomId === roomId || !isInRoomCall(before)) return;
          if (now.failedRoomId === roomId) reportFailedJoin(roomId, now.micError ?? '');
          else go({ kind: 'callEnded', roomId });
        }),
      ];
      return () => {
        for (const unsubscribe of subscriptions) unsubscribe();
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
