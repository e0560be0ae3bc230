import type { Room } from '../../../../protocol/records';
import { Failure, ServerRefusal } from '../../failure';
import type { SessionContext } from '../sessionContext';
import { findRoom } from '../sessionState';

const MAX_REPEATS = 3;

/**
 * Sends a secret that belongs to the room's current key epoch. When somebody changed the key meanwhile,
 * the server refuses: then the rooms are loaded, and everything is made again for the new epoch.
 */
export async function forCurrentEpoch<Result>(
  context: SessionContext,
  roomId: string,
  send: (room: Room) => Promise<Result>,
): Promise<Result> {
  for (let repeats = 0; ; repeats += 1) {
    const room = findRoom(context.store.getState(), roomId);
    if (!room) throw new Failure('Чат не найден');
    try {
      return await send(room);
    } catch (error) {
      const isOutdated = error instanceof ServerRefusal && error.status === 409;
      if (!isOutdated || repeats === MAX_REPEATS) throw error;
    }
    await context.reloadRooms();
  }
}
