import type { Room } from '../../protocol/records';
import type { FailureTexts } from '../core/failure';
import type { Session } from '../core/session/session';
import { findRoom } from '../core/session/sessionState';
import { showFailure } from '../widgets/notices/notices';

/** The layout's navigation to a room. It always gets the listed record. */
export type ShowRoom = (room: Room) => void;

/** Opens rooms that may not be in the list yet. Failures become notices: the promises never reject. */
export interface RoomOpener {
  /** Waits until the room is listed, as a tapped notification needs. A later call replaces a pending one. */
  openRoomById(roomId: string, show: ShowRoom): void;
  /** At once if the chat is listed, otherwise when the server has created it. */
  openDirectChat(userId: string, show: ShowRoom): Promise<void>;
  openSavedRoom(show: ShowRoom): Promise<void>;
  /** Watches the room list for the pending room. Returns the unsubscribe. */
  watchRooms(): () => void;
}

export interface RoomOpenerOptions {
  /** Any value that changes when the user navigates. A room that the server returns after that is not shown. */
  getLocation(): unknown;
  directChatFailed: FailureTexts;
  savedRoomFailed: FailureTexts;
}

export function createRoomOpener(session: Session, options: RoomOpenerOptions): RoomOpener {
  let pending: { roomId: string; show: ShowRoom } | null = null;

  const openRoomById: RoomOpener['openRoomById'] = (roomId, show) => {
    const state = session.store.getState();
    const room = findRoom(state, roomId);
    pending = room ? null : { roomId, show };
    if (room) show(room);
    // The loaded list is older than the room.
    else if (state.roomsPhase === 'ready') session.refresh();
  };

  const fetchAndOpen = async (fetchRoom: () => Promise<Room>, show: ShowRoom, failure: FailureTexts) => {
    const location = options.getLocation();
    try {
      const { id } = await fetchRoom();
      if (options.getLocation() === location) openRoomById(id, show);
    } catch (error) {
      showFailure(error, failure);
    }
  };

  return {
    openRoomById,
    openDirectChat: async (userId, show) => {
      const listed = session.store.getState().rooms.find(({ dmPeer }) => dmPeer?.id === userId);
      if (listed) openRoomById(listed.id, show);
      else await fetchAndOpen(() => session.openDM(userId), show, options.directChatFailed);
    },
    openSavedRoom: (show) => fetchAndOpen(() => session.openSavedMessages(), show, options.savedRoomFailed),
    watchRooms: () =>
      session.store.subscribe((now, before) => {
        if (before.user && !now.user) pending = null;
        if (pending && now.user && findRoom(now, pending.roomId)) openRoomById(pending.roomId, pending.show);
      }),
  };
}
