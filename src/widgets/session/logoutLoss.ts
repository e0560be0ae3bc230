import { isRunning } from '../../core/runningWork';
import { unsentTexts } from '../../core/session/messages/unsentTexts';
import type { Session } from '../../core/session/session';

/** For the question before signing out. Drafts go too: nothing of the person stays on the device. */
export function describeLogoutLoss({ drafts, environment, store }: Session): string {
  const { user } = store.getState();
  /** On their way, or waiting for the connection. */
  const texts = user ? unsentTexts(environment.storage, user.id).load() : [];
  return texts.length > 0 || drafts.hasDrafts() || isRunning('unsent') ? ' Неотправленное пропадёт.' : '';
}
