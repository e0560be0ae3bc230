import { useEffect, useState } from 'react';
import { useSession } from '../../widgets/session/SessionProvider';
import { type Arrival, findArrivals } from '../list/arrivals';
import type { MessageList } from '../list/messageList';

/** Enough that none is gone before it is read out. */
const KEPT = 5;

/**
 * Reads out what others write. The list itself must stay silent, since it also changes when somebody searches in it or
 * loads its history. Always there, or screen readers miss the first message.
 */
export function ArrivalStatus({ list }: { list: MessageList }) {
  const session = useSession();
  const [arrivals, setArrivals] = useState<readonly Arrival[]>([]);

  useEffect(
    () =>
      list.store.subscribe((now, before) => {
        const latest = findArrivals(now, before, session.store.getState().user?.id ?? '');
        if (latest.length > 0) setArrivals((earlier) => [...earlier, ...latest].slice(-KEPT));
      }),
    [list, session],
  );

  return (
    <div role="status" aria-atomic="false" className="qel-unseen">
      {arrivals.map(({ id, text }) => (
        <p key={id}>{text}</p>
      ))}
    </div>
  );
}
