import { createContext, type ReactNode, useContext } from 'react';
import { type RoomCreation, useRoomCreation } from '../../rooms/useRoomCreation';
import { useFrame } from '../frame';

const RoomCreationContext = createContext<RoomCreation | null>(null);

/** Holds the form for a new room, which waits while the person answers a call or looks into a chat. */
export function RoomCreationProvider({ children }: { children: ReactNode }) {
  const { markVisit, openRoomById } = useFrame();
  const creation = useRoomCreation({ markVisit, openRoom: openRoomById });
  return <RoomCreationContext value={creation}>{children}</RoomCreationContext>;
}

export function useHeldRoomCreation(): RoomCreation {
  const creation = useContext(RoomCreationContext);
  if (!creation) throw new Error('useHeldRoomCreation outside of RoomCreationProvider');
  return creation;
}
