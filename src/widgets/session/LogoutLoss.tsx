import { useEffect, useState } from 'react';
import { isRunning } from '../../core/runningWork';
import { unsentMessages } from '../../core/session/messages/unsentMessages';
import { askOtherPages } from '../../core/session/otherPages';
import type { Session } from '../../core/session/session';
import { useSession } from './SessionProvider';

/** For the question before signing out. Drafts go too: nothing of the person stays on the device. */
export function LogoutLoss() {
  const session = useSession();
  const [isLostElsewhere, setLostElsewhere] = useState(false);
  useEffect(() => askOtherPages(session.environment.pages, () => setLostElsewhere(true)), [session]);
  return isLostElsewhere || hasUnsent(session) ? ' Неотправленное пропадёт.' : null;
}

function hasUnsent({ drafts, environment, store }: Session): boolean {
  const { user } = store.getState();
  /** On their way, or waiting for the connection. */
  const messages = user ? unsentMessages(environment.storage, user.id).load() : [];
  return messages.length > 0 || drafts.hasDrafts() || isRunning('unsent');
}
