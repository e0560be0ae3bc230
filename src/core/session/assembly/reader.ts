/*
 * Turns what the channel delivers into session events and passes them to core.apply. The event's
 * name picks a reader, which decrypts or normalizes the payload, or returns null to drop it.
 * Payloads that lead to a room are handled in that room's turn, so slow decryption cannot let a
 * later event overtake an earlier one; the others start at once. The ids of recent new messages
 * are remembered to drop repeats, until forget clears them.
 */
import type { VoiceBotEventsToClient } from '../../../../protocol/bots/voiceBot';
import type { CallEventsToClient } from '../../../../protocol/calls';
import type { EventsToClient, PollUpdated } from '../../../../protocol/events';
import type { PartyEventsToClient } from '../../../../protocol/media/partyEvents';
import { normalizeReactions } from '../../../../protocol/message';
import { normalizePoll } from '../../../../protocol/poll';
import type { Message } from '../../../../protocol/records';
import { normalizeParticipants, readRoomDetails } from '../../../../protocol/room';
import { readCount, readNumber, readText } from '../../../../protocol/untrusted';
import { normalizeUser, readUserFields } from '../../../../protocol/user';
import { decryptMessageForView } from '../messages/decrypting';
import type { Outbox } from '../messages/outbox';
import type { ReactionActions } from '../messages/reactions';
import type { RoomList } from '../rooms/roomList';
import type { SessionCore } from '../sessionContext';
import type { SessionEvent } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';

/** What goes on inside a call or a watch party is between those in it. */
type EventName = Exclude<
  keyof EventsToClient,
  keyof CallEventsToClient | keyof VoiceBotEventsToClient | keyof PartyEventsToClient
>;
type Payload<Name extends EventName> = Parameters<EventsToClient[Name]>[0];
/**
 * The mapped type demands a reader for each name, so an event added to the protocol does not
 * compile until it is either read here or excluded above.
 */
type Readers = {
  /** Null for events that concern nobody here. */
  [Name in EventName]: (payload: Payload<Name>) => Promise<SessionEvent | null> | SessionEvent | null;
};

interface ReaderParts {
  rooms: RoomList;
  outbox: Outbox;
  reactions: Pick<ReactionActions, 'receiveReactions'>;
}

/** Takes the server's events from the channel: each becomes readable, then it changes the state, room by room in turn. */
export function createEventReader(core: SessionCore, { rooms, outbox, reactions }: ReaderParts) {
  const { store, keyring } = core;
  // A Set iterates in the order of insertion, so the first id is the oldest.
  const recent = new Set<string>();

  // Asks and remembers in one step, so call it once per arrival. With a limit of 2 and the ids a,
  // b, c, adding c makes three and a is deleted; a later a then counts as new.
  const isRepeated = (messageId: string) => {
    const { rememberedMessages } = core.getPolicy();
    // The check for zero matters after the policy has changed: ids left over from a larger limit
    // must not count as repeats once remembering is off.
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
      if (!wire.id || isRepeated(wire.id)) return null;
      const message = await decryptMessageForView(core, wire);
      // Only a placeholder: whether the message counts is decided in receive, just before it is
      // applied.
      return message && { kind: 'message:new', message, counted: false };
    },
    'message:updated': async (wire) => {
      // An update for a room that is not in the list is dropped before any decryption.
      const message = wire.id && isListed(wire.roomId) ? await decryptMessageForView(core, wire) : null;
      return message && { kind: 'message:updated', message };
    },
    'message:deleted': async ({ messageId, roomId, newLastMessage }) => ({
      kind: 'message:deleted',
      messageId,
      roomId,
      newLastMessage: isListed(roomId)
        ? newLastMessage && (await decryptMessageForView(core, newLastMessage))
        : undefined,
    }),
    'poll:updated': async (update) => {
      const { pollId, pollData } = update;
      const message = findPollMessage(store.getState(), update);
      const messageId = update.messageId || message?.id || '';
      // A listed room named by the update wins, then the room of the message found, then the
      // unlisted name. If the update names no room but its poll is in a message of room "r", this
      // gives "r".
      const roomId = isListed(update.roomId) ? update.roomId : (message?.roomId ?? update.roomId);
      // Decrypting needs the room, so an unknown one is looked for in a fresh list first. If
      // loading fails the room stays undefined and the update is dropped two steps later.
      if (roomId && !isListed(roomId)) await core.reloadRooms();
      const room = findRoom(store.getState(), roomId);
      const readable = room && (await keyring.decryptPoll(pollData, room, message?.keyEpoch));
      if (!readable) return null;
      return { kind: 'poll:updated', messageId, roomId, pollId: readable.id || pollId, pollData: readable };
    },
    'message:reactions-updated': ({ messageId, roomId, reactions: received }) => ({
      kind: 'message:reactions-updated',
      messageId,
      roomId,
      reactions: reactions.receiveReactions(messageId, normalizeReactions(received)),
    }),
    'room:added': async (wire) => (readText(wire.id) ? { kind: 'room:added', room: await rooms.readRoom(wire) } : null),

    'auth:deleted': () => ({ kind: 'auth:deleted' }),
    'auth:password-changed': () => ({ kind: 'auth:password-changed' }),
    'auth:password-reset': () => ({ kind: 'auth:password-reset' }),
    'friends:updated': () => ({ kind: 'friends:updated' }),
    'room:key-request': () => ({ kind: 'room:key-request' }),
    'message:listened': (payload) => ({ kind: 'message:listened', ...payload }),
    'messages:read': (payload) => ({ kind: 'messages:read', ...payload }),
    'upload:arriving': () => {
      // Changes no state; it only passes on to the server object that an upload is arriving.
      core.environment.server.signsOfLife.emit('upload');
      return null;
    },
    'typing:update': ({ roomId, userId, user, isTyping }) => ({
      kind: 'typing:update',
      roomId,
      userId,
      isTyping,
      user: user ? normalizeUser(user) : undefined,
    }),
    'room:updated': (payload) => ({ kind: 'room:updated', id: payload.id, ...readRoomDetails(payload) }),
    'room:pinned': (payload) => {
      // Missing details mean that nothing is pinned, so all three get a definite value instead of
      // undefined.
      const { pinnedMessageId = null, pinnedBy = null, pinnedAt = 0 } = readRoomDetails(payload);
      return { kind: 'room:pinned', roomId: payload.roomId, pinnedMessageId, pinnedBy, pinnedAt };
    },
    'room:deleted': (payload) => ({ kind: 'room:deleted', ...payload }),
    'room:kicked': (payload) => ({ kind: 'room:kicked', ...payload }),
    'room:key-rotated': (payload) => ({ kind: 'room:key-rotated', ...payload }),
    'room:member-left': (payload) => ({
      kind: 'room:member-left',
      ...payload,
      memberCount: readCount(payload.memberCount),
    }),
    'room:members-changed': (payload) => ({
      kind: 'room:members-changed',
      ...payload,
      memberCount: readCount(payload.memberCount),
    }),
    'user:presence': ({ userId, online, lastSeen }) => ({
      kind: 'user:presence',
      userId,
      online: Boolean(online),
      lastSeen: readNumber(lastSeen),
    }),
    'user:updated': (payload) => ({ kind: 'user:updated', ...readUserFields(payload) }),
    'voice:room-state': ({ roomId, participants, isOver }) => ({
      kind: 'voice:room-state',
      roomId,
      participants: normalizeParticipants(participants),
      isOver: isOver === true,
    }),
  };

  // Looks at own keys only: with a plain "in", a name such as "toString" would pass as an event.
  const isKnown = (name: string): name is EventName => Object.hasOwn(readers, name);

  return {
    receive: (name: string, payload: unknown) => {
      if (!isKnown(name)) return;
      // Not in turn: the answer to a text may be awaited by what the turn is busy with.
      if (name === 'message:new') outbox.noteArrival(payload as Payload<'message:new'>);
      // The cast drops the link between name and payload type. Nothing has checked the payload at
      // this point, so each reader has to cope with what it gets.
      const read = readers[name] as (payload: unknown) => Promise<SessionEvent | null> | SessionEvent | null;
      // Taken on arrival and compared after reading: if "a" signs out and "b" signs in while a
      // message is being decrypted, it does not land in b's state.
      const receiver = store.getState().user?.id;
      const task = async () => {
        const event = await read(payload);
        if (!event || store.getState().user?.id !== receiver) return;
        // Asked at the last moment: a room list may have come while the message was being read.
        const counted = event.kind === 'message:new' && rooms.isCounted(event.message);
        // Awaited, so that the room's turn lasts until the effects have settled too.
        await core.apply(counted ? { ...event, counted } : event);
      };
      // Worked out before the task is queued, since it decides which queue the task joins. A poll
      // update without a room borrows the one of the message showing the poll.
      const roomId =
        roomOf(payload) || (name === 'poll:updated' && findPollMessage(store.getState(), payload ?? {})?.roomId);
      const done = roomId ? core.inRoomOrder(roomId, task) : task();
      // Nobody awaits receive, so a reader that throws has to be caught here; otherwise it would
      // be an unhandled rejection.
      done.catch((error) => console.warn(`The event ${name} could not be read:`, error));
    },
    forget: () => recent.clear(),
  };
}

/** An update need not name its room or its message: then the poll's id leads to them. */
function findPollMessage({ open, rooms }: SessionState, update: Partial<PollUpdated>): Message | undefined {
  const pollId = normalizePoll(update.pollData)?.id || update.pollId;
  // The open room's messages come first and win over the same message as a room's last one. Rooms
  // without a last message add nothing.
  const shown = [...(open?.messages ?? []), ...rooms.flatMap(({ lastMessage }) => lastMessage ?? [])];
  // A given message id decides alone, with no falling back to the poll's id. The test for pollId
  // keeps two undefined ids from matching, which would pick the first message without a poll.
  return shown.find(({ id, pollData }) =>
    update.messageId ? id === update.messageId : pollId && pollData?.id === pollId,
  );
}

/**
 * The order matters: a new message has both fields, and taking its id first would give each
 * message a queue of its own. Events such as "room:updated" carry the room in id. A null payload
 * gives undefined.
 */
function roomOf(payload: unknown): string | undefined {
  const { roomId, id } = (payload ?? {}) as { roomId?: string; id?: string };
  return roomId ?? id;
}
