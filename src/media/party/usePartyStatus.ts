import { useEffect } from 'react';
import { useStore } from 'zustand';
import { useSession } from '../../widgets/session/SessionProvider';
import { type PartyStatusState, partyStatusOf } from './partyStatus';

/** A slice of what is known without the party's code: the lobby's lists and the open party's summary. */
export function usePartyStatus<Slice>(select: (state: PartyStatusState) => Slice): Slice {
  return useStore(partyStatusOf(useSession()).store, select);
}

/** Invitations are counted and announced from the sign-in on, whichever screen is shown. */
export function usePartyInvitations(): void {
  const session = useSession();
  useEffect(() => void partyStatusOf(session), [session]);
}
