import type { KnownUser } from '../people/completeUser';

export type Tab = 'chats' | 'friends' | 'calls' | 'dev' | 'profile';

/** The current screen. Sheets and dialogs are not part of it: they handle the back button themselves. */
export interface Navigation {
  activeTab: Tab;
  openRoomId: string | null;
  roomDetailsShown: boolean;
  profileUser: KnownUser | null;
  /** The running call covers everything else. */
  callShown: boolean;
  /** The room whose call is previewed before joining. */
  lobbyRoomId: string | null;
}

export type Step =
  | { kind: 'openTab'; tab: Tab }
  | { kind: 'openRoom' | 'openLobby'; roomId: string }
  | { kind: 'closeRoom' | 'showDetails' | 'hideDetails' | 'hideUser' | 'showCall' | 'hideCall' | 'closeLobby' }
  | { kind: 'showUser' | 'userLoaded'; user: KnownUser }
  /** The room list has changed. */
  | { kind: 'roomsChanged' }
  | { kind: 'back' }
  | { kind: 'signedOut' };

export const atStart: Navigation = {
  activeTab: 'chats',
  openRoomId: null,
  roomDetailsShown: false,
  profileUser: null,
  callShown: false,
  lobbyRoomId: null,
};

/** Returns the same object when a step changes nothing; the back button then leaves the messenger. */
export function navigate(state: Navigation, step: Step, isListed: (roomId: string) => boolean): Navigation {
  switch (step.kind) {
    case 'openTab':
      return { ...state, activeTab: step.tab };
    case 'openRoom':
      return { ...state, openRoomId: step.roomId, roomDetailsShown: false, profileUser: null, callShown: false };
    case 'closeRoom':
      return closeRoom(state);
    case 'showDetails':
      return { ...state, roomDetailsShown: state.openRoomId !== null };
    case 'hideDetails':
      return { ...state, roomDetailsShown: false };
    case 'showUser':
      return { ...state, roomDetailsShown: false, callShown: false, profileUser: step.user };
    case 'userLoaded':
      if (state.profileUser?.id !== step.user.id) return state;
      return { ...state, profileUser: { ...state.profileUser, ...step.user } };
    case 'hideUser':
      return { ...state, profileUser: null };
    case 'showCall':
      return { ...state, callShown: true, lobbyRoomId: null };
    case 'hideCall':
      return state.callShown ? { ...state, callShown: false } : state;
    case 'openLobby':
      return { ...state, lobbyRoomId: step.roomId };
    case 'closeLobby':
      return { ...state, lobbyRoomId: null };
    case 'roomsChanged': {
      const { openRoomId, lobbyRoomId } = state;
      // Deleted, left, or the person was removed from it.
      if (openRoomId && !isListed(openRoomId)) return closeRoom(state);
      return lobbyRoomId && !isListed(lobbyRoomId) ? { ...state, lobbyRoomId: null } : state;
    }
    case 'back':
      return goBack(state);
    case 'signedOut':
      return { ...atStart, activeTab: state.activeTab };
  }
}

function closeRoom(state: Navigation): Navigation {
  return { ...state, openRoomId: null, roomDetailsShown: false };
}

function goBack(state: Navigation): Navigation {
  if (state.callShown) return { ...state, callShown: false };
  if (state.profileUser) return { ...state, profileUser: null };
  if (state.roomDetailsShown) return { ...state, roomDetailsShown: false };
  if (state.openRoomId) return closeRoom(state);
  return state.activeTab === 'chats' ? state : { ...state, activeTab: 'chats' };
}
