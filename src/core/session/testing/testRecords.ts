/*
 * Supplies ready-made people, messages, rooms and session states for tests. The builders fill in
 * defaults and spread `fields` last, so a test names only what matters to it. They fit together by
 * id: `makeState` lists the rooms "dm" and "group", and `openGroup` and `makeMessage` refer to
 * that same "group".
 */
import { normalizeMessage } from '../../../../protocol/message';
import type { Message, Room } from '../../../../protocol/records';
import { normalizeOwnUser, normalizeUser } from '../../../../protocol/user';
import type { Moment } from '../sessionEvent';
import { type SessionState, signedOut } from '../sessionState';

export const anna = normalizeOwnUser({ id: 'anna', username: 'anna', displayName: 'Анна' });
export const boris = normalizeUser({ id: 'boris', username: 'boris', displayName: 'Борис', publicKeyJwk: 'key 1' });

/** A message from Boris in the group, unless said otherwise. */
export function makeMessage(id: string, fields: Partial<Message> = {}): Message {
  const sealed = normalizeMessage({ id, roomId: 'group', senderId: 'boris', senderDisplayName: 'Борис' });
  // The digits of the id become the time, so "m2" is later than "m1" and "m12" has 12. An id
  // without digits gets 0.
  return { ...sealed, createdAt: Number(id.replace(/\D/g, '')), text: `Текст ${id}`, ...fields };
}

export function makeRoom(id: string, fields: Partial<Room> = {}): Room {
  return {
    id,
    type: 'text',
    name: id,
    displayName: id,
    displayAvatar: '',
    createdBy: 'anna',
    memberCount: 3,
    unreadCount: 0,
    lastMessage: null,
    voiceParticipants: [],
    pinnedMessageId: null,
    pinnedBy: null,
    pinnedAt: 0,
    keyEpoch: 1,
    ...fields,
  };
}

/** Anna's session: a chat with Boris above a group in which he wrote "m1". */
export function makeState(fields: Partial<SessionState> = {}): SessionState {
  return {
    ...signedOut,
    user: anna,
    connected: true,
    roomsPhase: 'ready',
    rooms: [makeRoom('dm', { type: 'dm', dmPeer: boris }), makeRoom('group', { lastMessage: makeMessage('m1') })],
    ...fields,
  };
}

/**
 * The messages are taken in the order given, without sorting.
 */
export function openGroup(...messages: Message[]): SessionState['open'] {
  return { roomId: 'group', messages, phase: 'ready', hasMore: false, loadingOlder: false };
}

export const looking: Moment = {
  isForeground: true,
  isFocused: true,
  isShellAsleep: false,
  // Functions, unlike the flags above, so a test overrides them with a function.
  isInCall: () => false,
  isDeclined: () => false,
};
/** The window is visible behind another one. */
export const glancing: Moment = { ...looking, isFocused: false };
export const away: Moment = { ...looking, isForeground: false, isFocused: false };
