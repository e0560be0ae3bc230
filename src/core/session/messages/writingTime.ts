import type { SessionCore } from '../sessionContext';
import { unsentMessages } from './unsentMessages';

/**
 * The time of a new message: later than that of all which still wait, in other pages too. What waits leaves in this order,
 * and the device's clock may be set back.
 */
export function createWritingTime({ environment, store }: SessionCore): () => number {
  const { clock, storage } = environment;
  let newest = 0;
  return () => {
    const waiting = unsentMessages(storage, store.getState().user?.id ?? '').load();
    newest = Math.max(clock.now(), newest + 1, ...waiting.map(({ writtenAt = 0 }) => writtenAt + 1));
    return newest;
  };
}
