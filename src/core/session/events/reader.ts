/*
 * Stands between the channel and the session state. A raw event is checked by name, turned by its
 * reader into a SessionEvent, with decryption or a room reload where needed, and handed to
 * core.apply. Events that name a room or another id run in turn under that id, so a slow read
 * isn't overtaken by a later event of the same room. The only state kept here is the set of
 * recently received message ids, which forget empties.
 */
import type { CallEventsToClient } from '../../../../protocol/calls';
import type { EventsToClient } from '../../../../protocol/events';
import { normalizeReactions } from '../../../../protocol/message';
import type { Reaction, WireRoom } from '../../../../protocol/records';
import type { SessionCore } from '../context';
import { findMessage } from '../messages/messageActions';
import type { Outbox } from '../messages/outbox';
import { readMessage } from '../messages/reading';
import type { RoomList } from '../rooms/roomList';
import { findRoom } from './change';
import type { SessionEvent } from './sessionEvent';

/** What goes on inside a call is between those in it. */
type EventName = Exclude<keyof EventsToClient, keyof CallEventsToClient>;
type Payload<Name extends EventName> = Parameters<EventsToClient[Name]>[0];
/**
 * Mapped over all event names, so an event added to the protocol doesn't compile until it has a
 * reader here.
 */
type Readers = {
  /** Null for news that concern nobody here. */
  [Name in EventName]: (payload: Payload<Name>) => Promise<SessionEvent | null> | SessionEvent | null;
};

interface ReaderParts {
  rooms: RoomList;
  outbox: Outbox;
  withOwnWishes(messageId: string, reactions: Reaction[]): Reaction[];
}

/** Takes the server's events from the channel: each becomes readable, then it changes the state, room by room in turn. */
export function createEventReader(core: SessionCore, { rooms, outbox, withOwnWishes }: ReaderParts) {
  const { store, keyring } = core;
  // A Set iterates in the order of insertion, which makes the first id the oldest one.
  const recent = new Set<string>();

  // Asking also remembers the id, so call this once per arrival. With a limit of 2 and a, b
  // remembered, c makes three and a is dropped; a second c is then a repeat. With a limit of 0
  // nothing is kept and every message passes.
  const isRepeated = (messageId: string) => {
    const { rememberedMessages } = core.getPolicy();
    if (recent.has(messageId) && rememberedMessages > 0) return true;
    recent.add(messageId);
    for (const oldest of recent) {
      if (recent.size <= rememberedMessages) break;
      recent.delete(oldest);
    }
    return false;
  };
  const isListed = (roomId: string) => findRoom(store.getState(), roomId) !== undefined;

  const readers: Readers = {
    'message:new': async (wire) => {
      // The id is noted before the first await, so a copy that comes while this one is still being
      // read is already recognised.
      if (!wire.id || isRepeated(wire.id)) return null;
      const message = await readMessage(core, wire);
      // False is only a starting value: the task in receive settles counted just before the event
      // is applied.
      return message && { kind: 'message:new', message, counted: false };
    },
    'message:updated': async (wire) => {
      // Edits for rooms that aren't listed are dropped before any work goes into reading them.
      const message = wire.id && isListed(wire.roomId) ? await readMessage(core, wire) : null;
      return message && { kind: 'message:updated', message };
    },
    'message:deleted': async ({ messageId, roomId, newLastMessage }) => ({
      kind: 'message:deleted',
      messageId,
      roomId,
      newLastMessage: newLastMessage && (await readMessage(core, newLastMessage)),
    }),
    'poll:updated': async ({ pollId, messageId, roomId, pollData }) => {
      // Decrypting needs the room's record, so an unlisted room is fetched with the list first. If
      // it is still absent afterwards, the poll is dropped.
      if (!isListed(roomId)) await core.reloadRooms();
      const room = findRoom(store.getState(), roomId);
      // The poll is read with the key epoch of the message that carries it; this is undefined when
      // that message can't be found.
      const keyEpoch = findMessage(core, roomId, messageId)?.keyEpoch;
      const readable = room && (await keyring.decryptPoll(pollData, room, keyEpoch));
      if (!readable) return null;
      return { kind: 'poll:updated', messageId, roomId, pollId: readable.id || pollId, pollData: readable };
    },
    'message:reactions-updated': ({ messageId, roomId, reactions }) => ({
      kind: 'message:reactions-updated',
      messageId,
      roomId,
      reactions: withOwnWishes(messageId, normalizeReactions(reactions)),
    }),
    'room:added': async (wire: WireRoom) => ({ kind: 'room:added', room: await rooms.readRoom(wire) }),

    'auth:deleted': () => ({ kind: 'auth:deleted' }),
    'auth:password-changed': () => ({ kind: 'auth:password-changed' }),
    'auth:password-reset': () => ({ kind: 'auth:password-reset' }),
    'friends:updated': () => ({ kind: 'friends:updated' }),
    'room:key-request': () => ({ kind: 'room:key-request' }),
    'message:listened': (payload) => ({ kind: 'message:listened', ...payload }),
    'messages:read': (payload) => ({ kind: 'messages:read', ...payload }),
    'typing:update': (payload) => ({ kind: 'typing:update', ...payload }),
    'room:updated': (payload) => ({ kind: 'room:updated', ...payload }),
    'room:pinned': (payload) => ({ kind: 'room:pinned', ...payload }),
    'room:deleted': (payload) => ({ kind: 'room:deleted', ...payload }),
    'room:kicked': (payload) => ({ kind: 'room:kicked', ...payload }),
    'room:key-rotated': (payload) => ({ kind: 'room:key-rotated', ...payload }),
    'room:member-left': (payload) => ({ kind: 'room:member-left', ...payload }),
    'room:members-changed': (payload) => ({ kind: 'room:members-changed', ...payload }),
    'user:presence': (payload) => ({ kind: 'user:presence', ...payload }),
    'user:updated': (payload) => ({ kind: 'user:updated', ...payload }),
    'voice:room-state': (payload) => ({ kind: 'voice:room-state', ...payload }),
  };

  // Own properties only: a name such as toString, which objects inherit, isn't taken for an event.
  const isKnown = (name: string): name is EventName => Object.hasOwn(readers, name);

  return {
    receive: (name: string, payload: unknown) => {
      if (!isKnown(name)) return;
      // Not in turn: the answer to a text may be awaited by what the turn is busy with.
      if (name === 'message:new') outbox.noteArrival(payload as Payload<'message:new'>);
      // TypeScript can't link a name known only at run time to its payload type, hence the cast.
      // The payload's shape isn't checked here.
      const read = readers[name] as (payload: unknown) => Promise<SessionEvent | null> | SessionEvent | null;
      // Taken on arrival and compared again after reading. If the user has signed out or changed
      // in between, the event belongs to the earlier session and must not touch the new state.
      const receiver = store.getState().user?.id;
      const task = async () => {
        const event = await read(payload);
        if (!event || store.getState().user?.id !== receiver) return;
        // Asked at the last moment: a room list may have come while the message was being read.
        const counted = event.kind === 'message:new' && rooms.isCounted(event.message);
        // Counted tells receiveMessage not to raise the unread number again for a message that the
        // loaded list already covers.
        await core.apply(counted ? { ...event, counted } : event);
      };
      const roomId = roomOf(payload);
      // Events without any id start at once and may overtake others. As task is async, even a
      // reader that throws directly ends up in the catch below, which logs it and drops the event.
      const done = roomId ? core.inTurn.run(roomId, task) : task();
      done.catch((error) => console.warn(`The event ${name} could not be read:`, error));
    },
    forget: () => recent.clear(),
  };
}

/**
 * The order matters: a new message has both fields, and its id is the message's own. Room records
 * carry only id, and for user:updated it is the user's id, so those events take turns per user.
 */
function roomOf(payload: unknown): string | undefined {
  const { roomId, id } = (payload ?? {}) as { roomId?: string; id?: string };
  return roomId ?? id;
}
