/*
 * Passes what happens in a session on to the registered abilities. The map keeps for each ability
 * the function that closes what it opened on the channel, and open remembers the current channel
 * and user, so that an ability registered later is connected at once.
 */
import type { OwnUser, Room } from '../../../protocol/records';
import type { EventChannel } from './environment';
import type { SessionAbility } from './session';

/** The abilities that live with this session, each with what it has open on the current channel. */
export interface Abilities {
  register(ability: SessionAbility): () => void;
  channelOpened(channel: EventChannel, user: OwnUser): void;
  channelCloses(): void;
  roomGone(roomId: string): void;
  called(roomId: string): void;
  end(): void;
  isInCall(roomId: string): boolean;
  isDeclined(room: Room): boolean;
}

export function createAbilities(): Abilities {
  const registered = new Map<SessionAbility, { closeChannel?: () => void }>();
  let open: { channel: EventChannel; user: OwnUser } | null = null;

  /** An ability that fails must not keep the others from ending, nor the person from signing out. */
  const forEachAbility = (call: (ability: SessionAbility) => void) => {
    for (const ability of [...registered.keys()]) {
      try {
        call(ability);
      } catch (error) {
        console.error('An ability of the session failed:', error);
      }
    }
  };
  const connect = (ability: SessionAbility) => {
    // Replaces the entry without calling an earlier closeChannel, so channelCloses must come
    // between two calls of channelOpened.
    if (open) registered.set(ability, { closeChannel: ability.onChannel?.(open.channel, open.user) });
  };
  const disconnect = (ability: SessionAbility) => {
    const closeChannel = registered.get(ability)?.closeChannel;
    // Emptied before the call, so a closeChannel that throws or leads back here doesn't run twice.
    registered.set(ability, {});
    closeChannel?.();
  };

  return {
    register: (ability) => {
      registered.set(ability, {});
      connect(ability);
      return () => {
        // The order matters: disconnect writes an entry, and would put a deleted ability back.
        disconnect(ability);
        registered.delete(ability);
      };
    },
    channelOpened: (channel, user) => {
      open = { channel, user };
      forEachAbility(connect);
    },
    channelCloses: () => {
      // Set first, so an ability that registers while others disconnect doesn't get the closing
      // channel.
      open = null;
      forEachAbility(disconnect);
    },
    roomGone: (roomId) => forEachAbility((ability) => ability.onRoomGone?.(roomId)),
    called: (roomId) => forEachAbility((ability) => ability.onCall?.(roomId)),
    end: () => forEachAbility((ability) => ability.onEnd?.()),
    isInCall: (roomId) => [...registered.keys()].some((ability) => ability.isInCall?.(roomId) ?? false),
    isDeclined: (room) => [...registered.keys()].some((ability) => ability.isDeclined?.(room) ?? false),
  };
}
