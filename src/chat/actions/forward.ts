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
  const forwardFile = async (message: Message, rooms: Room[], onWait: () => void) => {
    const { fileName, fileSize } = message;
    const subject = { kind: 'forward', fileName, fileSize, place: 0, count: rooms.length } as const;
    const expected = rooms.map((room) => context.session.expectFile(room.id, fileSize));
    if (queue.store.getState().some(({ progress }) => progress.phase === 'waiting')) onWait();
    try {
      return await queue.add('forwarded', subject, (signal, report) =>
        forwardToRooms(context, message, rooms, {
          signal,
          expected,
          onProgress: (place, progress) => {
            report({ place, progress });
            if (progress.phase === 'waiting') onWait();
          },
        }),
      );
    } catch {
      // Only a cancel while it is still queued rejects, and that is no failure.
      return NOTHING_SENT;
    } finally {
      for (const file of expected) file.end();
    }
  };

  const forward = async (message: Message, rooms: Room[], onWait: () => void) => {
    const result = await (message.fileUrl
      ? forwardFile(message, rooms, onWait)
      : forwardToRooms(context, message, rooms));
    // After a cancel, only the first rooms have their copy.
    const names = rooms.slice(0, result.reached).map(nameRoom);
    if (names.length > 0 && !result.failure) context.showSent(context.getPolicy().texts.forwarded(names));
    return result;
  };

  return (message, rooms) => {
    if (rooms.length === 0) return Promise.resolve(NOTHING_SENT);
    return new Promise((resolve, reject) => {
      let isWatched = true;
      // Nobody has to keep the dialog open until there is a network.
      const onWait = () => {
        isWatched = false;
        resolve(NOTHING_SENT);
      };
      const finish = (result: ForwardResult) => {
        if (isWatched) resolve(result);
        else context.showNotice(result.failure, 'error');
      };
      forward(message, rooms, onWait).then(finish, reject);
    });
  };
}
