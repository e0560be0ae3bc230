import type { Account } from '../account/account';
import type { EventChannel } from '../environment';
import { isLooking } from '../events/messageEvents';
import type { KeyRotation } from '../keys/rotation';
import type { OpenRoomActions } from '../messages/openRoom';
import type { Outbox } from '../messages/outbox';
import type { FriendActions } from '../people/friends';
import type { SessionCore } from '../sessionContext';

const REFRESH_AT_MOST_EVERY_MS = 2000;

/** What the session does when its connection, or the person, comes and goes. */
export interface ConnectionLife {
  opened(): void;
  connected(channel: EventChannel): void;
  disconnected(): void;
  /** The page or the app came to the front, got the focus, or lost either. */
  attentionChanged(): void;
  refresh(): Promise<void>;
}

interface ConnectionParts {
  account: Pick<Account, 'catchUp'>;
  friends: FriendActions;
  openRoom: OpenRoomActions;
  outbox: Outbox;
  rotation: KeyRotation;
}

export function createConnectionLife(core: SessionCore, parts: ConnectionParts): ConnectionLife {
  const { environment, store, channel } = core;
  const { server, shell, visibility, clock } = environment;
  const { account, friends, openRoom, outbox, rotation } = parts;
  let wasForeground = visibility.isForeground();
  let refreshedAt = Number.NEGATIVE_INFINITY;

  const refresh = (): Promise<void> => {
    // Whoever tries again sees that it runs.
    store.setState(({ roomsPhase, friendsPhase }) => ({
      roomsPhase: roomsPhase === 'failed' ? 'loading' : roomsPhase,
      friendsPhase: friendsPhase === 'failed' ? 'loading' : friendsPhase,
    }));
    const lists = Promise.all([core.loadRooms(), friends.loadFriends()]).then(() => undefined);
    // Most callers just want it to happen, and the phases tell how it went.
    lists.catch(() => undefined);
    return lists;
  };

  /** Already when the channel opens: the app may go to the background before it has ever connected. */
  const handOverToShell = () => {
    const { user } = store.getState();
    const token = server.getAuthToken();
    if (user && token) shell.saveSession({ userId: user.id, serverUrl: server.getServerUrl(), token });
  };

  return {
    refresh,
    opened: handOverToShell,

    connected: (opened) => {
      const { user, open } = store.getState();
      if (!user) return;
      store.setState({ connected: true });
      handOverToShell();
      opened.emit('auth:init', { userId: user.id });
      if (open) opened.emit('room:join_socket', { roomId: open.roomId });

      void core.loadRooms();
      void friends.loadFriends();
      void core.retries.run('account', account.catchUp);
      void openRoom.catchUp();
      void rotation.settleOwedRotations();
    },

    disconnected: () => {
      store.setState({ connected: false });
      openRoom.loseTrack();
      outbox.connectionLost();
    },

    attentionChanged: () => {
      const attention = { isForeground: visibility.isForeground(), isFocused: visibility.isFocused() };
      const hasReturned = attention.isForeground && !wasForeground;
      wasForeground = attention.isForeground;
      const { user, open } = store.getState();
      const isSeen = isLooking(core.getPolicy(), attention);
      if (!isSeen) openRoom.flushReceipts();
      if (!attention.isForeground) outbox.flush();
      if (!user || !attention.isForeground) return;

      channel.reconnectNow();
      if (hasReturned && clock.now() - refreshedAt > REFRESH_AT_MOST_EVERY_MS) {
        refreshedAt = clock.now();
        void refresh();
        // Another page may have been closed with something unsent.
        outbox.followOtherPages();
        void openRoom.catchUp();
      } else if (isSeen && open?.phase === 'ready') {
        openRoom.markAsRead(open.roomId);
      }
    },
  };
}
