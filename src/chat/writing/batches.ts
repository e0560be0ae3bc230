import type { AwaitedMedia, Session } from '../../core/session/session';
import type { Batch } from '../../core/session/upload';
import { makeId } from './staging';

/**
 * Sends files one after the other, behind those that were sent before, and tells of each how that ended. The first failure
 * keeps the rest here, but not what goes to other chats.
 */
export type SendBatch = (
  kind: Batch['kind'],
  files: readonly (AwaitedMedia & { roomId?: string })[],
  ending?: AbortSignal,
) => Promise<PromiseSettledResult<void>[]>;

/** `roomId` is the chat whose upload bar shows them, and where a file goes that names no other. */
export function createSendBatch(session: Session, roomId: string): SendBatch {
  let previous: Promise<unknown> = Promise.resolve();

  return (kind, files, ending) => {
    const cancelling = new AbortController();
    const signal = AbortSignal.any([cancelling.signal, ...(ending ? [ending] : [])]);
    const id = makeId(session.environment.clock.now());
    const batch: Batch = { id, roomId, kind, count: files.length, cancel: () => cancelling.abort() };
    let turn = previous;
    const sent = files.map((file) => {
      const sending = session.sendMedia(file.roomId ?? roomId, file, { signal, turn, batch });
      turn = kind === 'forward' ? sending.catch(() => undefined) : sending;
      return sending;
    });
    // Those that are cancelled settle before their turn.
    previous = Promise.allSettled([previous, ...sent]);
    return Promise.allSettled(sent);
  };
}
