/*
 * Connects the mobile layout with the native shell in both directions: window events come in and
 * turn into navigation, while the foreground state and the open room go out through native calls.
 * The first effect depends on the navigation callbacks alone, the second starts over whenever the
 * open room changes.
 */
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { onNativeAppResume } from '../core/native/foreground';
import { nativeClearRoomNotifications, nativeEnsurePushService, nativeSetAppState } from '../core/native/pushService';
import { useSession } from '../widgets/session/SessionProvider';
import type { Frame } from './frame';

/** Reports the open chat to the Android shell and opens the chats and parties it asks for, also before sign-in. */
export function useShell({ go, openRoomById, navigation }: Frame): void {
  const { visibility } = useSession().environment;
  const openRoomId = useStore(navigation, (state) => state.openRoomId);

  useEffect(() => {
    const page = window as { __qelMobileMounted?: boolean };
    const onOpenRoom = ({ detail }: Event & { detail?: { roomId?: unknown; joinVoice?: unknown } }) => {
      // The payload is untyped: anything but a non-empty string is ignored, and a missing
      // `joinVoice` becomes false.
      if (typeof detail?.roomId === 'string' && detail.roomId) openRoomById(detail.roomId, Boolean(detail.joinVoice));
    };
    const onOpenParty = ({ detail }: Event & { detail?: { watchPartyId?: unknown } }) => {
      const partyId = typeof detail?.watchPartyId === 'string' && detail.watchPartyId.trim();
      if (partyId) go({ kind: 'openParty', partyId });
    };
    // Set and deleted in the same synchronous run as the listeners, so no other script finds the
    // flag without them.
    page.__qelMobileMounted = true;
    window.addEventListener('qel:open_room', onOpenRoom);
    window.addEventListener('qel:open_watch_party', onOpenParty);
    return () => {
      delete page.__qelMobileMounted;
      window.removeEventListener('qel:open_room', onOpenRoom);
      window.removeEventListener('qel:open_watch_party', onOpenParty);
    };
  }, [go, openRoomById]);

  useEffect(() => {
    const report = () => void nativeSetAppState(visibility.isForeground(), openRoomId);
    const clear = () => void nativeClearRoomNotifications(openRoomId);
    // A new `openRoomId` reruns the effect, so the shell hears of it here, without waiting for a
    // visibility change or a resume.
    report();
    clear();
    const subscriptions = [
      visibility.subscribe(report),
      onNativeAppResume(() => {
        clear();
        void nativeEnsurePushService();
      }),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, [visibility, openRoomId]);
}
