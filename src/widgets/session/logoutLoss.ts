import { isRunning } from '../../core/runningWork';
import type { Session } from '../../core/session/session';

/** For the question before signing out. Drafts go too: nothing of the person stays on the device. */
export function describeLogoutLoss({ drafts }: Session): string {
  const hasDrafts = Object.keys(drafts.store.getState()).length > 0;
  return hasDrafts || isRunning('unsent') ? ' Неотправленное пропадёт.' : '';
}
