import { useEffect } from 'react';
import type { Room } from '../../protocol/records';
import { useSession } from '../widgets/session/SessionProvider';

/** For a row near the viewport: loads the newest message if the list came without its text. */
export function useWholePreview({ id, lastMessage }: Room): void {
  const session = useSession();

  useEffect(() => {
    if (!lastMessage?.lacksText) return undefined;
    const leaving = new AbortController();
    void session.completePreview(id, leaving.signal);
    return () => leaving.abort();
  }, [session, id, lastMessage]);
}
