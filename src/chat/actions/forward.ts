import type { Message, Room } from '../../../protocol/records';
import { nameRoom } from '../../widgets/messages/forward/describe';
import type { ForwardResult } from '../../widgets/messages/forward/targets';
import type { ChatContext } from '../chatContext';
import type { TransferQueue } from '../writing/transferQueue';
import { forwardToRooms } from './forwardToRooms';

/** Forwards a message and announces the success. A file appears among the room's uploads, where it can be cancelled. */
export type Forward = (message: Message, rooms: Room[]) => Promise<ForwardResult>;

const NOTHING_SENT: ForwardResult = { reached: 0, missed: [], failure: '' };

export function createForward(context: ChatContext, queue: TransferQueue): Forward {
  const forwardFile = (message: Message, rooms: Room[]) => {
    const { fileName, fileSize } = message;
    const subject = { kind: 'forward', fileName, fileSize, place: 0, count: rooms.length } as const;
    const result = queue.add('forwarded', subject, (signal, report) =>
      forwardToRooms(context, message, rooms, {
        signal,
        onProgress: (place, progress) => report({ place, progress }),
      }),
    );
    // Only a cancel while it is still queued rejects, and that is no failure.
    return result.catch(() => NOTHING_SENT);
  };

  return async (message, rooms) => {
    if (rooms.length === 0) return NOTHING_SENT;
    const result = await (message.fileUrl ? forwardFile(message, rooms) : forwardToRooms(context, message, rooms));
    if (result.reached > 0 && !result.failure) {
      // After a cancel, only the first rooms have their copy.
      const names = rooms.slice(0, result.reached).map(nameRoom);
      context.showNotice(context.getPolicy().texts.forwarded(names), 'success');
    }
    return result;
  };
}
