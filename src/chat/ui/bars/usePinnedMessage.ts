/*
 * Looks for the pinned message among the loaded ones and otherwise asks the session for that
 * single message. The request waits until the list has left its loading phase and the connection
 * is up, and it is made again after a reconnect if the message is still missing from the list.
 */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { Message } from '../../../../protocol/records';
import { useRoom } from '../../../rooms/useRoom';
import { useSession, useSessionState } from '../../../widgets/session/SessionProvider';
import type { Conversation } from '../../conversation';

/** The room's pinned message, also one older than the loaded pages; null while it isn't known. */
export function usePinnedMessage({ roomId, list }: Conversation): Message | null {
  const session = useSession();
  const isConnected = useSessionState((state) => state.connected);
  const pinnedId = useRoom(roomId)?.pinnedMessageId;
  const loaded = useStore(list.store, ({ messages }) => pinnedId && messages.find(({ id }) => id === pinnedId));
  const isListReady = useStore(list.store, ({ phase }) => phase !== 'loading');
  const [fetched, setFetched] = useState<Message | null>(null);
  const isMissing = Boolean(pinnedId) && !loaded && isListReady;

  useEffect(() => {
    if (!pinnedId || !isMissing || !isConnected) return undefined;
    // Guards against a late answer: once the room, the pin or the connection has changed, the
    // result is dropped.
    let isCurrent = true;
    session.fetchSingleMessage(roomId, pinnedId).then((message) => {
      if (isCurrent) setFetched(message);
    });
    // The fetched copy isn't part of the list, so its edits have to be followed here.
    const unsubscribe = session.onMessageChange((change) => {
      if (change.kind === 'message:updated' && change.message.id === pinnedId) setFetched(change.message);
    });
    return () => {
      isCurrent = false;
      unsubscribe();
    };
  }, [session, roomId, pinnedId, isMissing, isConnected]);

  // A copy left over from an earlier pin has another id and is held back.
  return loaded || (fetched?.id === pinnedId ? fetched : null);
}
