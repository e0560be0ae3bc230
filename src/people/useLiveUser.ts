import { useEffect, useMemo, useState } from 'react';
import type { User } from '../../protocol/records';
import { readUserFields } from '../../protocol/user';
import { useSession } from '../widgets/session/SessionProvider';
import { type KnownUser, useCompleteUser } from './completeUser';

/** The complete record of a shown person, with what they change while it is shown. They may be in none of our lists. */
export function useLiveUser(given: KnownUser): KnownUser {
  const session = useSession();
  const [update, setUpdate] = useState<Partial<User>>({});
  const { id } = given;
  const latest = useMemo(() => (update.id === id ? { ...given, ...update } : given), [given, update, id]);

  useEffect(() => {
    const receive = (payload: unknown) => {
      const fields = readUserFields(payload);
      if (fields.id === id) setUpdate((before) => (before.id === id ? { ...before, ...fields } : fields));
    };
    return session.registerAbility({
      onChannel: (channel) => {
        channel.on('user:updated', receive);
        return () => channel.off('user:updated', receive);
      },
    });
  }, [session, id]);

  return useCompleteUser(latest);
}
