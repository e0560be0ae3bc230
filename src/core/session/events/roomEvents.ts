/*
 * Keeps the room list, and the open room with it, in step with loaded lists and with news about
 * rooms and their members. Each function returns the next state together with effects such as
 * joining, forgetting or reloading. Leaving, being removed and a member's departure meet in
 * removeRoom, so a room is cleared from the list, the screen and the typists in one way. Layout
 * policy decides how events with absent or empty fields are understood.
 */
import type { Room } from '../../../../protocol/records';
import { isMessageUnreadable } from '../../crypto/records';
import type { LayoutPolicy } from '../layoutPolicy';
import type { EventOf, Moment } from '../sessionEvent';
import { findRoom, type OpenRoom, type SessionState } from '../sessionState';
import { announceNewCallers, notePresses } from './callEvents';
import { type Change, type Effect, patchRoom, unchanged } from './change';

export function loadRooms(
  state: SessionState,
  { rooms }: EventOf<'rooms:loaded'>,
  policy: LayoutPolicy,
  moment: Moment,
): Change {
  const loaded = new Map(rooms.map((room) => [room.id, room]));
  // Rooms that were listed but are absent from the new list are forgotten, just as if each had
  // been removed by its own event.
  const effects: Effect[] = state.rooms
    .filter(({ id }) => !loaded.has(id))
    .map(({ id }) => ({ kind: 'forgetRoom', roomId: id }));

  const openRoom = loaded.get(state.open?.roomId ?? '');
  // The open room closes when the loaded list doesn't contain it.
  const open = openRoom ? state.open : null;
  if (openRoom && open && needsReading(open, findRoom(state, openRoom.id), openRoom)) {
    effects.push({ kind: 'reloadOpenRoom' });
  }
  // Somebody may have called while the connection was away. What was there first is no news.
  const known = state.roomsPhase === 'ready' ? rooms : [];
  // This needs the old state, because new callers are found by comparing each loaded room with the
  // record it replaces. On the first load the list is empty here, so calls already running aren't
  // announced.
  effects.push(...known.flatMap((room) => announceNewCallers(state, room, policy, moment)));
  // Presses are noted from the old rooms, whose records are about to be replaced; otherwise a
  // press seen there could be announced again later.
  const seenPresses = notePresses(state, state.rooms);
  return { state: { ...state, rooms, seenPresses, roomsPhase: 'ready', open }, effects };
}

/** The room wasn't known when it was opened, or its new record may open what could not be read. */
function needsReading(open: OpenRoom, before: Room | undefined, now: Room): boolean {
  if (!before) return true;
  const hasNewKeys =
    before.keyEpoch !== now.keyEpoch ||
    before.encryptedCode !== now.encryptedCode ||
    before.invitedEncryptedCode !== now.invitedEncryptedCode ||
    before.dmPeer?.publicKeyJwk !== now.dmPeer?.publicKeyJwk;
  // New keys alone are no reason to load again: if everything on the screen could be read, it
  // stays.
  return hasNewKeys && open.messages.some(isMessageUnreadable);
}

export function addRoom(state: SessionState, { room }: EventOf<'room:added'>): Change {
  const isListed = findRoom(state, room.id) !== undefined;
  // Issued even when the room is already listed; in that case the record is merged in place and
  // keeps its position.
  const effects: Effect[] = [{ kind: 'joinRoom', roomId: room.id }];
  // The record may have brought the key of what is on the screen.
  if (state.open?.roomId === room.id) effects.push({ kind: 'reloadOpenRoom' });
  return {
    state: isListed ? patchRoom(state, room.id, room) : { ...state, rooms: [room, ...state.rooms] },
    effects,
  };
}

export function removeRoom(state: SessionState, { roomId }: { roomId: string }): Change {
  // For the one who leaves this runs twice: for the answer and for the server's event.
  if (!findRoom(state, roomId) && state.open?.roomId !== roomId) return unchanged(state);
  // Typists are kept apart from the rooms, so their entry has to be taken out separately.
  const { [roomId]: _gone, ...typing } = state.typing;
  return {
    state: {
      ...state,
      rooms: state.rooms.filter(({ id }) => id !== roomId),
      open: state.open?.roomId === roomId ? null : state.open,
      typing,
    },
    effects: [{ kind: 'forgetRoom', roomId }],
  };
}

/** Somebody else did it, so whoever has the room open learns where it went. */
export function removeFromRoom(state: SessionState, { roomId }: { roomId: string }): Change {
  const change = removeRoom(state, { roomId });
  // Looked up in the state from before the removal, since the changed one no longer holds the room
  // or its name. With another room open, or none, there is no notice.
  const room = state.open?.roomId === roomId && findRoom(state, roomId);
  if (!room) return change;
  const text = `Вас исключили из «${room.displayName}»`;
  return { ...change, effects: [...change.effects, { kind: 'showNotice', text }] };
}

export function updateRoom(state: SessionState, event: EventOf<'room:updated'>, policy: LayoutPolicy): Change {
  const room = findRoom(state, event.id);
  if (!room) return unchanged(state);
  // An empty createdBy survives as it is when the policy lets it clear the owner. Otherwise it
  // becomes null here, and the fallback below keeps the present owner.
  const createdBy = policy.emptyOwnerClears ? event.createdBy : event.createdBy || null;
  const patch: Partial<Room> = {
    name: event.name ?? room.name,
    displayName: event.displayName ?? room.displayName,
    displayAvatar: event.displayAvatar ?? room.displayAvatar,
    createdBy: createdBy ?? room.createdBy,
    memberCount: event.memberCount ?? room.memberCount,
  };
  // The pin fields are compared with undefined instead of using ??, so that a null can take a pin
  // away while an absent field leaves it.
  if (event.pinnedMessageId !== undefined) patch.pinnedMessageId = event.pinnedMessageId;
  if (event.pinnedBy !== undefined) patch.pinnedBy = event.pinnedBy;
  if (event.pinnedAt !== undefined) patch.pinnedAt = event.pinnedAt;
  return { state: patchRoom(state, room.id, patch), effects: [] };
}

export function pinInRoom(state: SessionState, event: EventOf<'room:pinned'>): Change {
  // Unlike in updateRoom, absent fields here mean no pin: an event without pinnedMessageId unpins
  // the room.
  const { pinnedMessageId = null, pinnedBy = null, pinnedAt } = event;
  return {
    state: patchRoom(state, event.roomId, { pinnedMessageId, pinnedBy, pinnedAt: pinnedAt ?? 0 }),
    effects: [],
  };
}

export function memberLeft(state: SessionState, event: EventOf<'room:member-left'>, policy: LayoutPolicy): Change {
  const { roomId, userId, newOwnerId } = event;
  const room = findRoom(state, roomId);
  if (!room) return unchanged(state);
  // A named leaver is compared with the user. Without a name the policy decides whether the user
  // is meant, and then the whole room goes.
  if (userId ? userId === state.user?.id : policy.namelessLeaverIsSelf) return removeRoom(state, { roomId });

  // Counting by itself would go wrong where a loaded list knows of it already.
  const memberCount = event.memberCount ?? Math.max(1, room.memberCount - 1);
  return {
    state: patchRoom(state, roomId, { memberCount, createdBy: newOwnerId || room.createdBy }),
    effects: [{ kind: 'emitMembersChange', roomId }],
  };
}

export function membersChanged(
  state: SessionState,
  event: EventOf<'room:members-changed'>,
  policy: LayoutPolicy,
): Change {
  const { roomId, memberCount } = event;
  // An owner is taken from createdBy only under the policy; newOwnerId counts in either case. Null
  // means that the event names none.
  const owner = event.newOwnerId || (policy.memberEventsNameOwner && event.createdBy) || null;
  const isEmpty = memberCount === undefined && !owner;
  const effects: Effect[] = [];
  // Under this policy, an event without a room, or with neither count nor owner, says too little
  // to patch the list, so the list is loaded again.
  if (policy.memberEventsNameOwner && (!roomId || isEmpty)) effects.push({ kind: 'reloadRooms' });
  if (!roomId) return { state, effects };

  effects.push({ kind: 'emitMembersChange', roomId });
  const room = findRoom(state, roomId);
  // The member change has been announced by now, even if the room isn't listed or the event brings
  // nothing to store.
  if (!room || isEmpty) return { state, effects };
  return {
    state: patchRoom(state, roomId, {
      memberCount: memberCount ?? room.memberCount,
      createdBy: owner ?? room.createdBy,
    }),
    effects,
  };
}
