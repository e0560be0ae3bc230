import { useStore } from 'zustand';
import type { PartyState } from './partyState';
import { watchParty } from './watchParty';

/** A slice of the party's state. It must keep its identity. */
export function useParty<Slice>(select: (state: PartyState) => Slice): Slice {
  return useStore(watchParty.store, select);
}
