import { callersIn } from '../../../../protocol/calls';
import type { Room } from '../../../../protocol/records';
import type { LayoutPolicy } from '../layoutPolicy';
import type { EventOf, Moment } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';
import { announceCall } from './announcements';
import { type Change, type Effect, patchRoom, unchanged } from './change';

/**
 * Whoever was in the room's call so recently comes back to it, and rings nobody. Within this time a phone finds another
 * network, and a server restarts. Somebody who calls again a minute later has to be heard.
 */
const RETURNS_WITHIN_MS = 45_000;

export function updateCall(
  state: SessionState,
  { roomId, participants, isOver }: EventOf<'voice:room-state'>,
  policy: LayoutPolicy,
  moment: Moment,
): Change {
  const room = findRoom(state, roomId);
  if (!room) return unchanged(state);
  const seenCallers = isOver ? { ...state.seenCallers, [roomId]: {} } : noteCallers(state, [room], moment.now);
  return {
    state: { ...patchRoom(state, roomId, { voiceParticipants: participants }), seenCallers },
    effects: announceNewCallers(state, { ...room, voiceParticipants: participants }, policy, moment),
  };
}

/** Those who were in the calls of these rooms until now. */
export function noteCallers(
  { seenCallers }: SessionState,
  rooms: readonly Room[],
  now: number,
): SessionState['seenCallers'] {
  const noted = rooms.flatMap(({ id, voiceParticipants }) => {
    const callers = callersIn(voiceParticipants).map(({ userId }) => [userId, now]);
    return callers.length > 0 ? [[id, { ...seenCallers[id], ...Object.fromEntries(callers) }]] : [];
  });
  return { ...seenCallers, ...Object.fromEntries(noted) };
}

/** `room` is the record that is about to replace the one in the list. */
export function announceNewCallers(state: SessionState, room: Room, policy: LayoutPolicy, moment: Moment): Effect[] {
  const callers = callersIn(room.voiceParticipants);
  const isOwn = callers.some(({ userId }) => userId === state.user?.id);
  if (callers.length === 0 || isOwn || moment.isInCall(room.id)) return [];

  const before = callersIn(findRoom(state, room.id)?.voiceParticipants ?? []);
  const isNew = ({ userId }: { userId: string }) => {
    const seenAt = state.seenCallers[room.id]?.[userId] ?? Number.NEGATIVE_INFINITY;
    // In the future only after the clock was set back.
    const isReturning = Math.abs(moment.now - seenAt) <= RETURNS_WITHIN_MS;
    return !isReturning && before.every((other) => other.userId !== userId);
  };
  const caller = callers.findLast(isNew);
  if (!caller || (before.length > 0 && !policy.announcesEveryCaller)) return [];
  const notify: Effect = { kind: 'notify', request: announceCall(room, caller, policy) };
  return [{ kind: 'offerCall', roomId: room.id }, ...(moment.isShellAsleep ? [] : [notify])];
}
