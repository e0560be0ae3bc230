/*
 * The common result of handling an event: the next state, plus effects described as plain data
 * that are listed here and carried out afterwards, with helpers that build such a result without
 * altering the old state.
 */
import type { Room, User } from '../../../../protocol/records';
import type { NotificationRequest } from '../../native/notifications';
import type { MessageChange } from '../session';
import type { SessionState } from '../sessionState';

/** What remains to be done after the state has changed. */
export type Effect =
  | { kind: 'emitMessageChange'; change: MessageChange }
  | { kind: 'emitMembersChange'; roomId: string }
  | { kind: 'notify'; request: NotificationRequest }
  | { kind: 'offerCall'; roomId: string }
  | { kind: 'showNotice'; text: string }
  | { kind: 'markRead'; roomId: string }
  | { kind: 'joinRoom'; roomId: string }
  | { kind: 'forgetRoom'; roomId: string }
  | { kind: 'reloadRooms' }
  | { kind: 'reloadOpenRoom' }
  | { kind: 'reloadFriends' }
  | { kind: 'expireTyping'; roomId: string; userId: string }
  | { kind: 'shareKeysSoon' }
  | { kind: 'mergeUser'; patch: Partial<User> }
  | { kind: 'endSession'; notice: string };

export interface Change {
  state: SessionState;
  effects: Effect[];
}

export function unchanged(state: SessionState): Change {
  return { state, effects: [] };
}

/**
 * Other rooms keep their object identity. An id that isn't in the list changes no room, though the
 * state and its array are still new objects.
 */
export function patchRoom(state: SessionState, roomId: string, patch: Partial<Room>): SessionState {
  return { ...state, rooms: state.rooms.map((room) => (room.id === roomId ? { ...room, ...patch } : room)) };
}
