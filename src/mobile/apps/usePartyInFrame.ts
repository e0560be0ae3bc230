import { useEffect } from 'react';
import { usePartyScreen } from '../../media/party/stage/partyScreen';
import { usePartyStatus } from '../../media/party/usePartyStatus';
import { showNotice } from '../../widgets/notices/notices';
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
    if (!pendingId || !go({ kind: 'partyHandled' })) return;
    import('../../media/party/watchParty').then(
      ({ watchParty }) => watchParty.joinParty(pendingId),
      () => showNotice('Не удалось открыть Кинозал. Проверьте соединение', 'error'),
    );
  }, [pendingId, go]);

  return { open, fillsScreen: isOpen && isShown, isInBackground: isOpen && !isShown };
}
