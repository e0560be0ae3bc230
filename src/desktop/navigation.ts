import type { Room } from '../../protocol/records';
import type { MiniAppId } from '../apps/miniApps';
import type { KnownUser } from '../people/completeUser';
import type { RoomFilter } from '../rooms/findRooms';

export type Section = 'chats' | 'friends' | 'apps';

/** Where the person is. Dialogs that only one control opens keep their state beside that control. */
export interface Navigation {
  section: Section;
  filter: RoomFilter;
  openRoomId: string | null;
  /** Grows whenever a room is chosen, also the one that is open already, or its chat in place of its call. */
  timesOpened: number;
  /** What the section of apps shows in place of its hub. An open room hides it. */
  miniApp: MiniAppId | null;
  /** The room that a mini-app was opened from. */
  returnRoomId: string | null;
  /** Below 1024 px only one side shows: the pane while this is set, otherwise the sidebar. */
  paneOpen: boolean;
  /** The chat whose call view covers its messages. A voice channel shows its call view without this. */
  expandedCallRoomId: string | null;
  drawerOpen: boolean;
  profileUser: KnownUser | null;
}

export type Step =
  | { kind: 'showSection'; section: Section }
  /** An open room closes, and is where the way back leads. */
  | { kind: 'openMiniApp'; app: MiniAppId }
  | { kind: 'backFromMiniApp' | 'forgetReturnRoom' }
  | { kind: 'setFilter'; filter: RoomFilter }
  /** Section and filter stay as they are unless they are named. */
  | { kind: 'openRoom'; roomId: string; section?: Section; filter?: RoomFilter }
  | { kind: 'expandCall'; roomId: string; section?: Section }
  | { kind: 'closeRoom' | 'closePane' | 'collapseCall' | 'openDrawer' | 'closeDrawer' | 'hideUser' }
  | { kind: 'showUser' | 'userLoaded'; user: KnownUser }
  | { kind: 'callEnded'; roomId: string };

export const atStart: Navigation = {
  section: 'chats',
  filter: 'all',
  openRoomId: null,
  timesOpened: 0,
  miniApp: null,
  returnRoomId: null,
  paneOpen: false,
  expandedCallRoomId: null,
  drawerOpen: false,
  profileUser: null,
};

export function navigate(state: Navigation, step: Step): Navigation {
  switch (step.kind) {
    case 'showSection':
      if (step.section === 'apps') return showHub(state);
      // A mini-app leaves the pane, and the welcome has no way back to the sidebar.
      return { ...state, section: step.section, paneOpen: state.paneOpen && state.openRoomId !== null };
    case 'openMiniApp': {
      const returnRoomId = state.openRoomId ?? state.returnRoomId;
      return { ...closeRoom(state), section: 'apps', miniApp: step.app, returnRoomId, paneOpen: true };
    }
    case 'backFromMiniApp':
      return state.returnRoomId ? { ...openRoom(state, state.returnRoomId, 'chats'), miniApp: null } : showHub(state);
    case 'forgetReturnRoom':
      return { ...state, returnRoomId: null };
    case 'setFilter':
      return { ...state, filter: step.filter };
    case 'openRoom':
      return {
        ...openRoom(state, step.roomId, step.section),
        filter: step.filter ?? state.filter,
        timesOpened: state.timesOpened + 1,
      };
    case 'expandCall':
      return { ...openRoom(state, step.roomId, step.section), expandedCallRoomId: step.roomId };
    case 'closeRoom':
      return closeRoom(state);
    case 'closePane':
      return { ...state, paneOpen: false };
    case 'collapseCall':
      if (state.expandedCallRoomId === null) return state;
      return { ...state, expandedCallRoomId: null, timesOpened: state.timesOpened + 1 };
    case 'callEnded':
      return state.expandedCallRoomId === step.roomId ? { ...state, expandedCallRoomId: null } : state;
    case 'openDrawer':
      return { ...state, drawerOpen: state.openRoomId !== null };
    case 'closeDrawer':
      return { ...state, drawerOpen: false };
    case 'showUser':
      return { ...state, profileUser: step.user };
    case 'userLoaded':
      if (state.profileUser?.id !== step.user.id) return state;
      return { ...state, profileUser: { ...state.profileUser, ...step.user } };
    case 'hideUser':
      return { ...state, profileUser: null };
  }
}

/** A text that differs wherever else the person goes. The rest of a profile that arrives late leaves it as it is. */
export function describeLocation({ profileUser, ...place }: Navigation): string {
  return JSON.stringify([place, profileUser?.id]);
}

function closeRoom(state: Navigation): Navigation {
  return { ...state, openRoomId: null, timesOpened: 0, paneOpen: false, expandedCallRoomId: null, drawerOpen: false };
}

function showHub(state: Navigation): Navigation {
  return { ...closeRoom(state), section: 'apps', miniApp: null, returnRoomId: null };
}

function openRoom(state: Navigation, roomId: string, section = state.section): Navigation {
  const shown = { ...state, section, paneOpen: true, returnRoomId: null };
  if (roomId === state.openRoomId) return shown;
  return { ...shown, openRoomId: roomId, expandedCallRoomId: null, drawerOpen: false };
}

/** Whether the open room shows its call view. While this device is in another room's call, it never does. */
export function showsCallView(state: Navigation, room: Pick<Room, 'id' | 'type'>, callRoomId: string | null): boolean {
  if (callRoomId !== null && callRoomId !== room.id) return false;
  return room.type === 'voice' || state.expandedCallRoomId === room.id;
}
