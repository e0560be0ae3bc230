import type { AwaitedMedia, Session } from '../../core/session/session';
import type { Batch } from '../../core/session/upload';
import { makeId } from './staging';

/**
 * Sends files one after the other, behind those that were sent before, and tells of each how that ended. The first failure
 * keeps the rest here, but not what goes to other chats.
 */
export type SendBatch = (
  kind: Batch['kind'],
  files: readonly { roomId: string; media: AwaitedMedia }[],
  ending?: AbortSignal,
) => Promise<PromiseSettledResult<void>[]>;

/** `roomId` is the chat whose upload bar shows them. */
export function createSendBatch(session: Session, roomId: string): SendBatch {
  let previous: Promise<unknown> = Promise.resolve();

  return (kind, files, ending) => {
    const cancelling = new AbortController();
    const signal = AbortSignal.any([cancelling.signal, ...(ending ? [ending] : [])]);
    const id = makeId(session.environment.clock.now());
    const batch: Batch = { id, roomId, kind, count: files.length, cancel: () => cancelling.abort() };
    let after = previous;
    const sent = files.map((file) => {
      const sending = session.sendMedia(file.roomId, file.media, { signal, after, batch });
      after = kind === 'forward' ? sending.catch(() => undefined) : sending;
      return sending;
    });
    const outcomes = Promise.allSettled(sent);
    previous = Promise.all([previous, outcomes]).then(() => undefined);
    return outcomes;
  };
}
