/*
 * Works out what news about messages does to the room list: its previews, unread counts and order.
 * State goes in and a new state comes out with effects; nothing is altered in place. Loaded
 * message lists aren't patched here: news such as an edit or a deletion travels on whole in an
 * emitMessageChange effect. Edits, reactions and listening go through patchLastMessage, so they
 * touch the state only while the message is still its room's preview.
 */
import type { Message, Room } from '../../../../protocol/records';
import type { LayoutPolicy } from '../layoutPolicy';
import type { EventOf, Moment } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';
import { announceMessage } from './announcements';
import { type Change, type Effect, patchRoom, unchanged } from './change';
import { isPollOf, replaceRecord } from './openMessages';

/** What a new message does to the room list, and whom it concerns. */
export function receiveMessage(
  state: SessionState,
  event: EventOf<'message:new'>,
  policy: LayoutPolicy,
  moment: Moment,
): Change {
  const { message, counted } = event;
  const room = findRoom(state, message.roomId);
  if (!room) return unchanged(state);

  const isOwn = message.senderId === state.user?.id;
  // An open room alone isn't enough: it must not be hidden, and the user must be looking by the
  // measure that the layout policy sets.
  const isSeen = state.open?.roomId === room.id && !state.open.isHidden && isLooking(policy, moment);
  // Equal times count as newest, so of two messages with the same createdAt the one handled later
  // becomes the preview.
  const isNewest = !room.lastMessage || message.createdAt >= room.lastMessage.createdAt;
  // With 3 unread, an unseen message from somebody else makes 4. If it is flagged as counted, the
  // 3 already includes it and stays. A late, older message can raise the count while the preview
  // remains.
  const updated: Room = {
    ...room,
    lastMessage: isNewest ? message : room.lastMessage,
    unreadCount: isOwn || isSeen || counted ? room.unreadCount : room.unreadCount + 1,
  };
  // Only a newest message lifts its room to the top. An older one updates the room where it
  // stands, so late arrivals don't reorder the list.
  const rooms = isNewest
    ? [updated, ...state.rooms.filter(({ id }) => id !== room.id)]
    : state.rooms.map((other) => (other.id === room.id ? updated : other));

  const effects: Effect[] = [{ kind: 'emitMessageChange', change: event }];
  // Own messages stop here: they are neither marked as read nor notified about, whatever device
  // sent them.
  if (isOwn) return { state: { ...state, rooms }, effects };
  // The count wasn't raised for a seen message, but the reading still has to be passed on. One
  // message leads to markRead or to a notification, never to both.
  if (isSeen) effects.push({ kind: 'markRead', roomId: room.id });
  else if (!moment.isShellAsleep) effects.push({ kind: 'notify', request: announceMessage(room, message) });
  return { state: { ...state, rooms }, effects };
}

export function isLooking(policy: LayoutPolicy, moment: Pick<Moment, 'isForeground' | 'isFocused'>): boolean {
  return policy.readsWhile === 'focused' ? moment.isFocused : moment.isForeground;
}

export function updateMessage(state: SessionState, event: EventOf<'message:updated'>): Change {
  const { message } = event;
  return {
    state: patchLastMessage(state, message.roomId, message.id, (last) => replaceRecord(last, message)),
    effects: [{ kind: 'emitMessageChange', change: event }],
  };
}

export function deleteMessage(state: SessionState, event: EventOf<'message:deleted'>): Change {
  const { roomId, newLastMessage } = event;
  const effects: Effect[] = [{ kind: 'emitMessageChange', change: event }];
  // Only the server knows whether the message was among the unread ones.
  if (findRoom(state, roomId)?.unreadCount) effects.push({ kind: 'reloadRooms' });
  // Undefined means that the new preview is unknown and the old one stays. Null is a real value
  // here: it leaves the room without a preview.
  return {
    state: newLastMessage === undefined ? state : patchRoom(state, roomId, { lastMessage: newLastMessage }),
    effects,
  };
}

export function updateReactions(state: SessionState, event: EventOf<'message:reactions-updated'>): Change {
  const { messageId, roomId, reactions } = event;
  return {
    state: patchLastMessage(state, roomId, messageId, (last) => ({ ...last, reactions })),
    effects: [{ kind: 'emitMessageChange', change: event }],
  };
}

export function markListened(state: SessionState, event: EventOf<'message:listened'>): Change {
  const { messageId, roomId, listenedAt } = event;
  return {
    state: patchLastMessage(state, roomId, messageId, (last) => ({ ...last, isListened: true, listenedAt })),
    effects: [{ kind: 'emitMessageChange', change: event }],
  };
}

export function markMessagesRead(state: SessionState, event: EventOf<'messages:read'>): Change {
  const { roomId, readerId, readAt } = event;
  const room = findRoom(state, roomId);
  if (!room) return unchanged(state);
  // The user's own reading clears the count at once, for instance from 5 to 0. Anybody else's
  // reading leaves the count alone and can only mark the preview as read.
  if (readerId === state.user?.id) return { state: patchRoom(state, roomId, { unreadCount: 0 }), effects: [] };

  const last = room.lastMessage;
  // Readers say nothing about messages they sent themselves, so a preview by the reader keeps its
  // mark.
  if (!last || last.isRead || last.senderId === readerId) return unchanged(state);
  return { state: patchRoom(state, roomId, { lastMessage: { ...last, isRead: true, readAt } }), effects: [] };
}

export function updatePoll(state: SessionState, event: EventOf<'poll:updated'>): Change {
  const { pollData } = event;
  // Every room is checked with isPollOf, because an event that names no message can only be
  // matched by the poll's id.
  const rooms = state.rooms.map((room) =>
    room.lastMessage && isPollOf(room.lastMessage, event)
      ? { ...room, lastMessage: { ...room.lastMessage, pollData } }
      : room,
  );
  return {
    state: { ...state, rooms },
    effects: [{ kind: 'emitMessageChange', change: event }],
  };
}

/** Previews of a loaded list, unless something newer stands there by now. */
export function fillPreviews(state: SessionState, { messages }: EventOf<'rooms:previews'>): Change {
  // Matching by message id is what protects newer previews: if a room has moved on from message A
  // to B, the loaded A finds no room and is dropped.
  const previews = new Map(messages.map((message) => [message.id, message]));
  const rooms = state.rooms.map((room) => {
    const lastMessage = previews.get(room.lastMessage?.id ?? '');
    return lastMessage ? { ...room, lastMessage } : room;
  });
  return { state: { ...state, rooms }, effects: [] };
}

function patchLastMessage(
  state: SessionState,
  roomId: string,
  messageId: string,
  patch: (last: Message) => Message,
): SessionState {
  // Anything but the current preview gives back the same state object, as does a room that isn't
  // listed.
  const last = findRoom(state, roomId)?.lastMessage;
  return last?.id === messageId ? patchRoom(state, roomId, { lastMessage: patch(last) }) : state;
}
