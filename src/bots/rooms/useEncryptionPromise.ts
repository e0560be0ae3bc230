import { useStore } from 'zustand';
import { findRoom } from '../../core/session/sessionState';
import { isGroupRoom } from '../../rooms/findRooms';
import { useSessionState } from '../../widgets/session/SessionProvider';
import { findBot } from '../voice/session/botPresence';
import { useRoomBots } from './useRoomBots';

/**
 * Whether to say that the server can't follow this room. Only developers are told so, and in a group only once its bots
 * are known: a bot's key lies on the server, even while the bot is paused. A voice bot hears the call there.
 */
export function useEncryptionPromise(roomId: string): boolean {
  const isDev = useSessionState(({ user }) => user?.isDev === true);
  const isGroup = useSessionState((state) => {
    const room = findRoom(state, roomId);
    return room ? isGroupRoom(room) : false;
  });
  const isHeard = useSessionState((state) => findBot(state, roomId) !== undefined);
  const { store } = useRoomBots(roomId, { isNeeded: isDev && isGroup });
  const mayBeRead = useStore(
    store,
    ({ service, bots }) => service === 'pending' || bots.some(({ enabled, hasRoomKey }) => enabled || hasRoomKey),
  );
  return isDev && !isHeard && !(isGroup && mayBeRead);
}
