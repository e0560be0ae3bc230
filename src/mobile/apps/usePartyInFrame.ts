/*
 * Combines the party's status with the navigation state to tell whether a party is in front or in
 * the background, and turns a pending request from navigation into a join.
 */
import { useEffect } from 'react';
import { joinParty } from '../../media/party/partyStatus';
import { usePartyScreen } from '../../media/party/stage/partyScreen';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import { useFrame, useNavigation } from '../frame';

/** Connects the party with the compact layout, and joins the one that the Android shell has asked for. */
export function usePartyInFrame() {
  const { go } = useFrame();
  const isOpen = usePartyStatus(({ summary }) => summary !== null);
  const isShown = useNavigation((now) => !now.openRoomId && now.activeTab === 'apps' && now.appsView === 'watch_party');
  const pendingId = useNavigation((state) => state.pendingWatchPartyId);
  const open = () => go({ kind: 'openMiniApp', app: 'watch_party' });

  usePartyScreen(isShown, open);

  useEffect(() => {
    // The request is marked as handled first, and the join depends on that being accepted, so a
    // repeated effect does not join again.
    if (pendingId && go({ kind: 'partyHandled' })) joinParty(pendingId);
  }, [pendingId, go]);

  // A party with a room open above it gives fillsScreen false and isInBackground true; without a
  // party both are false.
  return { open, fillsScreen: isOpen && isShown, isInBackground: isOpen && !isShown };
}
