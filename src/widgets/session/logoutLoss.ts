import { isRunning } from '../../core/runningWork';
import { unsentMessages } from '../../core/session/messages/unsentMessages';
import type { Session } from '../../core/session/session';

/** For the question before signing out. Drafts go too: nothing of the person stays on the device. */
export function describeLogoutLoss({ drafts, environment, store }: Session): string {
  const { user } = store.getState();
  /** On their way, or waiting for the connection. */
  const messages = user ? unsentMessages(environment.storage, user.id).load() : [];
  return messages.length > 0 || drafts.hasDrafts() || isRunning('unsent') ? ' Неотправленное пропадёт.' : '';
}
