import type { Room } from '../../protocol/records';
import { type FailureTexts, judge } from '../core/failure';
import type { Session } from '../core/session/session';
import { findRoom } from '../core/session/sessionState';
import { excerpt } from '../core/tools/excerpt';
import { createRepeater } from '../core/tools/repeat';
import { showFailure, showNotice } from '../widgets/notices/notices';
import { markPlace } from '../widgets/overlays/markPlace';

/** The layout's navigation to a room. It always gets the listed record. */
export type ShowRoom = (room: Room) => void;

/**
 * Opens rooms that may not be in the list yet. One that comes late opens only if the person is still where they asked
 * for it and has typed nothing since; otherwise a notice names it. Failures become notices: the promises never reject.
 */
export interface RoomOpener {
  /** Remembers where the person is. The returned function tells whether they are still there. */
  markVisit(): () => boolean;
  /** At once if the room is listed. A tapped notification may be ahead of the list: then as soon as that has come. */
  openRoomById(roomId: string, show: ShowRoom): void;
  /** At once if the chat is listed, otherwise when the server has created it. */
  openDirectChat(userId: string, show: ShowRoom): Promise<void>;
  openSavedRoom(show: ShowRoom): Promise<void>;
  /** Watches the room list for the awaited room. Returns the unsubscribe. */
  watchRooms(): () => void;
}

export interface RoomOpenerOptions {
  /** A text that differs wherever else the person goes. */
  getLocation(): string;
  directChatFailed: FailureTexts;
  savedRoomFailed: FailureTexts;
}

interface AwaitedRoom {
  roomId: string;
  show: ShowRoom;
  isSameVisit(): boolean;
}

export const ROOM_GONE = 'Этот чат больше недоступен';

export function createRoomOpener(session: Session, options: RoomOpenerOptions): RoomOpener {
  const { store, environment } = session;
  const lists = createRepeater(environment.clock, (error) => judge(error) !== 'refused');
  let awaited: AwaitedRoom | null = null;

  const stopWaiting = () => {
    awaited = null;
    lists.stop();
  };

  const markVisit = () => {
    const location = options.getLocation();
    const isSamePlace = markPlace();
    return () => isSamePlace() && options.getLocation() === location;
  };

  const openLate = (room: Room, show: ShowRoom, isSameVisit: () => boolean) => {
    if (isSameVisit()) show(room);
    else if (store.getState().open?.roomId !== room.id) showNotice(`Чат «${excerpt(room.displayName)}» уже в списке`);
  };

  const openRoomById: RoomOpener['openRoomById'] = (roomId, show) => {
    stopWaiting();
    const room = findRoom(store.getState(), roomId);
    if (room) return show(room);
    const request = { roomId, show, isSameVisit: markVisit() };
    awaited = request;
    // Whoever has yet to sign in has no list to ask for.
    if (store.getState().user) lists.run(session.refresh).then(() => giveUp(request), ignoreFailure);
  };

  /** A fresh list lacks the room. */
  const giveUp = (request: AwaitedRoom) => {
    if (awaited !== request) return;
    stopWaiting();
    if (request.isSameVisit()) showNotice(ROOM_GONE);
  };

  const fetchAndOpen = async (fetchRoom: () => Promise<Room>, show: ShowRoom, failure: FailureTexts) => {
    const isSameVisit = markVisit();
    try {
      const { id } = await fetchRoom();
      const room = findRoom(store.getState(), id);
      if (room) openLate(room, show, isSameVisit);
      else showNotice(ROOM_GONE);
    } catch (error) {
      showFailure(error, failure);
    }
  };

  return {
    markVisit,
    openRoomById,
    openDirectChat: async (userId, show) => {
      const listed = store.getState().rooms.find(({ type, dmPeer }) => type === 'dm' && dmPeer?.id === userId);
      if (listed) openRoomById(listed.id, show);
      else await fetchAndOpen(() => session.openDM(userId), show, options.directChatFailed);
    },
    openSavedRoom: (show) => fetchAndOpen(() => session.openSavedMessages(), show, options.savedRoomFailed),
    watchRooms: () =>
      store.subscribe((now, before) => {
        if (before.user && !now.user) stopWaiting();
        if (!awaited || !now.user) return;
        const { roomId, show, isSameVisit } = awaited;
        const room = findRoom(now, roomId);
        if (room) {
          stopWaiting();
          openLate(room, show, isSameVisit);
        } else if (!before.user) {
          // Asked for on the sign-in screen: what was typed there doesn't count.
          openRoomById(roomId, show);
        }
      }),
  };
}

/** Something else was asked for meanwhile, or a later list may still hold the room. */
function ignoreFailure(): void {}
