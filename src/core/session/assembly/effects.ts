import type { Abilities } from '../abilities';
import type { DraftStore } from '../drafts';
import type { Effect } from '../events/change';
import type { KeySharing } from '../keys/sharing';
import type { OpenRoomActions } from '../messages/openRoom';
import type { FriendActions } from '../people/friends';
import type { MessageChange } from '../session';
import type { SessionCore } from '../sessionContext';

/** The protocol sets no limit: whoever disappears in the middle of a word would type for ever. */
const TYPING_ENDS_AFTER_MS = 6000;
const SHARE_KEYS_AFTER_MS = 300;
const SHARE_KEYS_SPREAD_MS = 1200;
/** Strangers can bring about hundreds of reloads a second, and each takes some of what the server does for this person. */
const RELOAD_ROOMS_EVERY_MS = 1000;
const RELOADS_IN_A_ROW_MS = 5 * RELOAD_ROOMS_EVERY_MS;

export interface EffectParts {
  abilities: Abilities;
  drafts: DraftStore;
  openRoom: OpenRoomActions;
  friends: FriendActions;
  sharing: KeySharing;
  emitMessageChange(change: MessageChange): void;
  emitMembersChange(roomId: string): void;
  endSession(notice: string): void;
}

/** The one place where an event reaches beyond the state. Settles when the next event of the room may follow. */
export function createEffects(core: SessionCore, parts: EffectParts) {
  const { environment, store, keyring, channel } = core;
  const { server, clock } = environment;
  const typing = new Map<string, () => void>();

  const expireTyping = (roomId: string, userId: string) => {
    const key = `${roomId} ${userId}`;
    typing.get(key)?.();
    const end = () => {
      typing.delete(key);
      void core.apply({ kind: 'typing:expired', roomId, userId });
    };
    typing.set(key, clock.after(TYPING_ENDS_AFTER_MS, end));
  };

  /** Each reload moves it on by a second: how far ahead it lies tells how many there were just now. */
  let reloadsDoneAt = 0;
  let isReloadPlanned = false;

  /** In a long burst the later reloads become one, and no event waits for that: the room's next messages shall show. */
  const reloadRooms = (): Promise<void> | undefined => {
    if (isReloadPlanned) return undefined;
    const now = clock.now();
    // It is further away only after the clock was set back.
    if (reloadsDoneAt < now || reloadsDoneAt > now + RELOADS_IN_A_ROW_MS) reloadsDoneAt = now;
    const nextDoneAt = reloadsDoneAt + RELOAD_ROOMS_EVERY_MS;
    const restMs = nextDoneAt - now - RELOADS_IN_A_ROW_MS;
    if (restMs <= 0) {
      reloadsDoneAt = nextDoneAt;
      return core.reloadRooms();
    }
    isReloadPlanned = true;
    clock.after(restMs, () => {
      isReloadPlanned = false;
      void reloadRooms();
    });
    return undefined;
  };

  return async function run(effect: Effect): Promise<void> {
    switch (effect.kind) {
      case 'emitMessageChange':
        return parts.emitMessageChange(effect.change);
      case 'emitMembersChange':
        return parts.emitMembersChange(effect.roomId);
      case 'notify': {
        const { avatarUrl, ...request } = effect.request;
        return environment.notify(avatarUrl ? { ...request, avatarUrl: server.resolveUrl(avatarUrl) } : request);
      }
      case 'offerCall':
        return parts.abilities.called(effect.roomId);
      case 'showNotice':
        return core.notice(effect.text);
      case 'markRead': {
        // Messages may be missing on the screen: they are marked once they are loaded.
        const { open } = store.getState();
        if (open?.phase === 'ready' && !open.missingAfter) parts.openRoom.markAsRead(effect.roomId);
        return;
      }
      case 'joinRoom':
        channel.connected()?.emit('room:join_socket', { roomId: effect.roomId });
        return;
      case 'forgetRoom':
        keyring.forgetRoomKeys(effect.roomId);
        parts.drafts.setDraft(effect.roomId, '', null);
        return parts.abilities.roomGone(effect.roomId);
      case 'reloadRooms':
        return reloadRooms();
      case 'reloadOpenRoom':
        void parts.openRoom.reloadOpenRoom();
        return;
      case 'reloadFriends':
        void parts.friends.loadFriends(true);
        return;
      case 'expireTyping':
        return expireTyping(effect.roomId, effect.userId);
      case 'shareKeysSoon': {
        // Spread, so that not all members answer at once.
        const wait = SHARE_KEYS_AFTER_MS + Math.floor(Math.random() * SHARE_KEYS_SPREAD_MS);
        clock.after(wait, () => void parts.sharing.shareRoomKeys());
        return;
      }
      case 'mergeUser':
        core.mergeSessionUser(effect.patch);
        return;
      case 'endSession':
        return parts.endSession(effect.notice);
    }
  };
}
