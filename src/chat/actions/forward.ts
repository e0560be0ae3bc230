import type { Message, Room } from '../../../protocol/records';
import { nameRoom } from '../../widgets/forward/describe';
import type { ChatContext } from '../context';
import type { TransferQueue } from '../writing/transferQueue';
import { type ForwardResult, forwardToRooms } from './forwardToRooms';

/** `onForwardMany` of the `ForwardModal`. Files show among the room's transfers and can be cancelled there. */
export type Forward = (message: Message, rooms: Room[]) => Promise<ForwardResult>;

export function createForward(context: ChatContext, queue: TransferQueue): Forward {
  const { session, getPolicy } = context;

  const copyFile = (message: Message, rooms: Room[]) => {
    const { fileName, fileSize } = message;
    const subject = { kind: 'forward', fileName, fileSize, place: 1, count: rooms.length } as const;
    return queue.add('elsewhere', subject, (signal, report) =>
      forwardToRooms(session, message, rooms, {
        signal,
        onProgress: (place, progress) => report({ place, progress }),
      }),
    );
  };

  return async (message, rooms) => {
    if (rooms.length === 0) return { reached: 0, missed: [], failure: '' };
    // Cancelled before its turn came: nothing went wrong.
    const nothing: ForwardResult = { reached: 0, missed: [], failure: '' };
    const result = await (message.fileUrl
      ? copyFile(message, rooms).catch(() => nothing)
      : forwardToRooms(session, message, rooms));
    const reached = rooms.filter((room) => !result.missed.includes(room)).slice(0, result.reached);
    if (reached.length > 0 && !result.failure)
      context.tell(getPolicy().texts.forwarded(reached.map(nameRoom)), 'success');
    return result;
  };
}
