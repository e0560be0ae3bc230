import type { Room } from '../../protocol/records';
import { findRoom } from '../core/session/sessionState';
import { useSessionState } from '../widgets/session/SessionProvider';

/** The room as it is listed, always current; undefined once it is gone. */
export function useRoom(roomId: string | null): Room | undefined {
  return useSessionState((state) => findRoom(state, roomId));
}
