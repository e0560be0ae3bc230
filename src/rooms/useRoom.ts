import type { Room } from '../../protocol/records';
import { useSessionState } from '../widgets/session/SessionProvider';

/** The room as it is listed, always current; undefined once it is gone. */
export function useRoom(roomId: string): Room | undefined {
  return useSessionState(({ rooms }) => rooms.find(({ id }) => id === roomId));
}
