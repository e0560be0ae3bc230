import type { Message, Room } from '../../../protocol/records';
import type { Upload } from '../../core/session/upload';
import { nameRoom } from '../../widgets/messages/forward/describe';
import type { ForwardResult } from '../../widgets/messages/forward/targets';
import type { ChatContext } from '../chatContext';
import { createSendBatch } from '../writing/batches';
import { forwardToRooms } from './forwardToRooms';

/** Forwards a message and announces the success. A file appears among the room's uploads, where it can be cancelled. */
export type Forward = (message: Message, rooms: Room[]) => Promise<ForwardResult>;

const NOTHING_SENT: ForwardResult = { reached: 0, missed: [], failure: '' };

export function createForward(context: ChatContext, roomId: string): Forward {
  const { uploads } = context.session;
  const sendBatch = createSendBatch(context.session, roomId);

  const forward = async (message: Message, rooms: Room[]) => {
    const result = await forwardToRooms(context, message, rooms, sendBatch);
    // After a cancel, only the first rooms have their copy.
    const names = rooms.slice(0, result.reached).map(nameRoom);
    if (names.length > 0 && !result.failure) context.showSent(context.getPolicy().texts.forwarded(names));
    return result;
  };

  const isWaiting = ({ batch, progress }: Upload) =>
    batch?.kind === 'forward' && batch.roomId === roomId && progress.phase === 'waiting';

  return async (message, rooms) => {
    if (rooms.length === 0) return NOTHING_SENT;
    const forwarding = forward(message, rooms);
    let stopWatching = () => {};
    const waits = new Promise<null>((resolve) => {
      const watch = () => {
        if (uploads.getState().some(isWaiting)) resolve(null);
      };
      stopWatching = uploads.subscribe(watch);
      watch();
    });
    const result = await Promise.race([forwarding, waits]);
    stopWatching();
    if (result) return result;
    // Nobody has to keep the dialog open until there is a network.
    void forwarding.then(({ failure }) => context.showNotice(failure, 'error'));
    return NOTHING_SENT;
  };
}
