import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { Room } from '../../../../protocol/records';
import { useRoom } from '../../../rooms/useRoom';
import { useSessionState } from '../../../widgets/session/SessionProvider';
import { type RoomRights, roomRights } from '../../actions/roomActions';
import type { Conversation } from '../../conversation';
import type { MediaTabId } from './MediaTab';

export interface RoomDetails {
  room: Room;
  rights: RoomRights;
  /** For the tabs' labels. A list that is not loaded has no count. */
  counts: Partial<Record<MediaTabId | 'members', number>>;
}

/** Keeps the room's members and media loaded while the caller is mounted. Null once the room is gone. */
export function useRoomDetails({ roomId, media, roomActions }: Conversation): RoomDetails | null {
  const room = useRoom(roomId);
  const user = useSessionState((state) => state.user);
  const { phase, photos, videos, notes, files } = useStore(media.store);
  const members = useStore(roomActions.store, (state) => (state.phase === 'ready' ? state.members.length : undefined));
  useEffect(() => media.open(), [media]);
  useEffect(() => roomActions.open(), [roomActions]);
  if (!room || !user) return null;

  const mediaCounts = { images: photos.length, videos: videos.length, voice: notes.length, files: files.length };
  return {
    room,
    rights: roomRights(room, user),
    counts: phase === 'ready' ? { ...mediaCounts, members } : { members },
  };
}
