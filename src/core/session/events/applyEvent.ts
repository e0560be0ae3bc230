/*
 * Works out what one event does to a session: the next state, and a list of effects described as
 * data and not carried out here. The kind of the event picks one handler, which changes rooms,
 * friends, calls or typing. Then the same event goes over the messages of the open room, starting
 * from the state the handler left. Layout policy and moment go only to the handlers whose outcome
 * depends on them.
 */
import type { LayoutPolicy } from '../layoutPolicy';
import type { Moment, SessionEvent } from '../sessionEvent';
import type { SessionState } from '../sessionState';
import { updateCall } from './callEvents';
import { type Change, type Effect, patchRoom } from './change';
import {
  deleteMessage,
  fillPreviews,
  markListened,
  markMessagesRead,
  receiveMessage,
  updateMessage,
  updatePoll,
  updateReactions,
} from './messageEvents';
import { changeMessages } from './openMessages';
import { stopTyping, updatePresence, updateTyping, updateUser } from './peopleEvents';
import {
  addRoom,
  loadRooms,
  memberLeft,
  membersChanged,
  pinInRoom,
  removeFromRoom,
  removeRoom,
  updateRoom,
} from './roomEvents';

const PASSWORD_CHANGED = 'Пароль аккаунта был изменён. Войдите с новым паролем.';

/** Everything that an event does, in both layouts. */
export function applyEvent(state: SessionState, event: SessionEvent, policy: LayoutPolicy, moment: Moment): Change {
  // The handler has to run first. If it closes the room, as room:deleted may do, open is already
  // null below and no messages are worked on.
  const change = changeSession(state, event, policy, moment);
  const { open } = change.state;
  const changed = open && changeMessages(open, event, state.user?.id ?? '');
  // The same object back means that the messages did not change, and also covers the case of no
  // open room. Then the handler's result is passed on without a copy; otherwise only open is
  // replaced and the effects are kept.
  return changed === open ? change : { ...change, state: { ...change.state, open: changed } };
}

/**
 * There is no default branch, so under strict null checks the compiler reports an event kind that
 * has no case, because the function could then end without a Change.
 */
function changeSession(state: SessionState, event: SessionEvent, policy: LayoutPolicy, moment: Moment): Change {
  // For events that ask for work but change nothing themselves; the state object is handed back as
  // it came.
  const only = (effect: Effect): Change => ({ state, effects: [effect] });
  switch (event.kind) {
    case 'auth:deleted':
      return only({ kind: 'endSession', notice: 'Этот аккаунт удалён.' });
    case 'auth:password-changed':
    case 'auth:password-reset':
      return only({ kind: 'endSession', notice: PASSWORD_CHANGED });
    case 'friends:updated':
      return only({ kind: 'reloadFriends' });

    case 'message:new':
      return receiveMessage(state, event, policy, moment);
    case 'message:updated':
      return updateMessage(state, event);
    case 'message:deleted':
      return deleteMessage(state, event);
    case 'message:reactions-updated':
      return updateReactions(state, event);
    case 'message:listened':
      return markListened(state, event);
    case 'messages:read':
      return markMessagesRead(state, event);
    case 'poll:updated':
      return updatePoll(state, event);

    case 'rooms:loaded':
      return loadRooms(state, event, policy, moment);
    case 'rooms:previews':
      return fillPreviews(state, event);
    case 'room:added':
      return addRoom(state, event);
    case 'room:deleted':
      return removeRoom(state, event);
    case 'room:kicked':
      return removeFromRoom(state, event);
    case 'room:updated':
      return updateRoom(state, event, policy);
    case 'room:pinned':
      return pinInRoom(state, event);
    case 'room:member-left':
      return memberLeft(state, event, policy);
    case 'room:members-changed':
      return membersChanged(state, event, policy);
    case 'room:patched':
      return { state: patchRoom(state, event.roomId, event.patch), effects: [] };
    case 'room:key-rotated':
      return only({ kind: 'reloadRooms' });
    case 'room:key-request':
      return only({ kind: 'shareKeysSoon' });
    case 'voice:room-state':
      return updateCall(state, event, policy, moment);

    case 'user:presence':
      return updatePresence(state, event);
    case 'user:updated':
      return updateUser(state, event);
    case 'typing:update':
      return updateTyping(state, event);
    case 'typing:expired':
      return stopTyping(state, event);
  }
}
