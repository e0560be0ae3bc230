import type { MiniAppId } from '../apps/miniApps';
import type { KnownUser } from '../people/completeUser';

export type Tab = 'chats' | 'friends' | 'calls' | 'apps' | 'dev' | 'profile';
export type DevSubTab = 'aibot' | 'yadisk' | 'telegram';

/** The current screen. Sheets and dialogs are not part of it: they handle the back button themselves. */
export interface Navigation {
  activeTab: Tab;
  /** The mini-app on the apps tab. Without one it shows the hub. */
  appsView: MiniAppId | null;
  /** The chat that a mini-app was opened from. */
  appsReturnRoomId: string | null;
  /** A party to join as soon as somebody is signed in. */
  pendingWatchPartyId: string | null;
  devSubTab: DevSubTab;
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
  /** An open chat closes, and is where the way back leads. */
  | { kind: 'openMiniApp'; app: MiniAppId }
  | { kind: 'backFromMiniApp' | 'partyHandled' }
  | { kind: 'openParty'; partyId: string }
  | { kind: 'openDevSubTab'; tab: DevSubTab }
  | { kind: 'openRoom' | 'openLobby'; roomId: string }
  | { kind: 'closeRoom' | 'showDetails' | 'hideDetails' | 'hideUser' | 'showCall' | 'hideCall' | 'closeLobby' }
  | { kind: 'showUser' | 'userLoaded'; user: KnownUser }
  /** The room list has changed. */
  | { kind: 'roomsChanged' }
  | { kind: 'back' }
  | { kind: 'signedOut' };

export const atStart: Navigation = {
  activeTab: 'chats',
  appsView: null,
  appsReturnRoomId: null,
  pendingWatchPartyId: null,
  devSubTab: 'aibot',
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
      if (step.tab === 'apps') return { ...state, activeTab: 'apps', appsView: null };
      return { ...state, activeTab: step.tab, appsReturnRoomId: null };
    case 'openMiniApp': {
      const appsReturnRoomId = state.openRoomId ?? state.appsReturnRoomId;
      return { ...uncover(closeRoom(state)), activeTab: 'apps', appsView: step.app, appsReturnRoomId };
    }
    case 'backFromMiniApp':
      return backFromMiniApp(state, isListed);
    case 'openParty':
      return {
        ...uncover(closeRoom(state)),
        activeTab: 'apps',
        appsView: 'watch_party',
        pendingWatchPartyId: step.partyId,
      };
    case 'partyHandled':
      return state.pendingWatchPartyId ? { ...state, pendingWatchPartyId: null } : state;
    case 'openDevSubTab':
      return { ...state, devSubTab: step.tab };
    case 'openRoom':
      return { ...uncover(state), openRoomId: step.roomId };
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
      return { ...uncover(state), callShown: true };
    case 'hideCall':
      return state.callShown ? { ...state, callShown: false } : state;
    case 'openLobby':
      return { ...state, callShown: false, lobbyRoomId: step.roomId };
    case 'closeLobby':
      return { ...state, lobbyRoomId: null };
    case 'roomsChanged': {
      const { openRoomId, lobbyRoomId } = state;
      // Deleted, left, or the person was removed from it.
      if (openRoomId && !isListed(openRoomId)) return closeRoom(state);
      return lobbyRoomId && !isListed(lobbyRoomId) ? { ...state, lobbyRoomId: null } : state;
    }
    case 'back':
      return goBack(state, isListed);
    case 'signedOut':
      return { ...atStart, activeTab: state.activeTab, appsView: state.appsView, devSubTab: state.devSubTab };
  }
}

/** A text that differs wherever else the person goes. The rest of a profile that arrives late leaves it as it is. */
export function describeLocation({ profileUser, ...place }: Navigation): string {
  return JSON.stringify([place, profileUser?.id]);
}

/** Closes whatever would cover the screen that somebody asks for. */
function uncover(state: Navigation): Navigation {
  return { ...state, roomDetailsShown: false, profileUser: null, callShown: false, lobbyRoomId: null };
}

function closeRoom(state: Navigation): Navigation {
  return { ...state, openRoomId: null, roomDetailsShown: false };
}

function backFromMiniApp(state: Navigation, isListed: (roomId: string) => boolean): Navigation {
  const roomId = state.appsReturnRoomId;
  if (!roomId) return { ...state, appsView: null };
  return { ...state, activeTab: 'chats', appsReturnRoomId: null, openRoomId: isListed(roomId) ? roomId : null };
}

function goBack(state: Navigation, isListed: (roomId: string) => boolean): Navigation {
  if (state.callShown) return { ...state, callShown: false };
  if (state.profileUser) return { ...state, profileUser: null };
  if (state.roomDetailsShown) return { ...state, roomDetailsShown: false };
  if (state.openRoomId) return closeRoom(state);
  if (state.activeTab === 'apps' && (state.appsReturnRoomId || state.appsView)) return backFromMiniApp(state, isListed);
  return state.activeTab === 'chats' ? state : { ...state, activeTab: 'chats' };
}
