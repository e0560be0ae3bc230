/*
 * Shares one store of bots per room among the callers within a session, and drops it when the room
 * goes or the session ends.
 */
import { useEffect } from 'react';
import { perSession } from '../../core/session/perSession';
import { useSession } from '../../widgets/session/SessionProvider';
import { createRoomBots, type RoomBots } from './roomBots';

const roomsOf = perSession((session) => {
  const rooms = new Map<string, RoomBots>();
  const forget = (roomId: string) => {
    rooms.get(roomId)?.dispose();
    rooms.delete(roomId);
  };
  // The keys are copied first, since `forget` deletes from the map being walked.
  session.registerAbility({ onRoomGone: forget, onEnd: () => [...rooms.keys()].forEach(forget) });
  return rooms;
});

/** The room's one store of bots, kept current while the caller is mounted and needs it. */
export function useRoomBots(roomId: string, { isNeeded = true } = {}): RoomBots {
  const session = useSession();
  const rooms = roomsOf(session);
  const roomBots = rooms.get(roomId) ?? createRoomBots(session, roomId);
  rooms.set(roomId, roomBots);
  // What `open()` returns becomes the effect's clean-up, run on unmount or when `isNeeded` turns
  // false.
  useEffect(() => (isNeeded ? roomBots.open() : undefined), [roomBots, isNeeded]);
  return roomBots;
}
