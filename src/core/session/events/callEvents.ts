import { callersIn, pressesIn, type VoiceParticipant } from '../../../../protocol/calls';
import type { Room } from '../../../../protocol/records';
import type { LayoutPolicy } from '../layoutPolicy';
import type { EventOf, Moment } from '../sessionEvent';
import { findRoom, type SessionState } from '../sessionState';
import { announceCall } from './announcements';
import { type Change, type Effect, patchRoom, unchanged } from './change';

export function updateCall(
  state: SessionState,
  { roomId, participants, isOver }: EventOf<'voice:room-state'>,
  policy: LayoutPolicy,
  moment: Moment,
): Change {
  const room = findRoom(state, roomId);
  if (!room) return unchanged(state);
  const seenPresses = isOver ? { ...state.seenPresses, [roomId]: [] } : notePresses(state, [room]);
  return {
    state: { ...patchRoom(state, roomId, { voiceParticipants: participants }), seenPresses },
    effects: announceNewCallers(state, { ...room, voiceParticipants: participants }, policy, moment),
  };
}

/** With those of everybody who was in the calls of these rooms until now. */
export function notePresses({ seenPresses }: SessionState, rooms: readonly Room[]): SessionState['seenPresses'] {
  const noted = rooms.flatMap(({ id, voiceParticipants }) => {
    const presses = pressesIn(voiceParticipants);
    return presses.length > 0 ? [[id, [...new Set([...(seenPresses[id] ?? []), ...presses])]]] : [];
  });
  return { ...seenPresses, ...Object.fromEntries(noted) };
}

/** `room` is the record that is about to replace the one in the list. */
export function announceNewCallers(state: SessionState, room: Room, policy: LayoutPolicy, moment: Moment): Effect[] {
  const callers = callersIn(room.voiceParticipants);
  const isOwn = callers.some(({ userId }) => userId === state.user?.id);
  if (callers.length === 0 || isOwn || moment.isInCall(room.id)) return [];

  const before = findRoom(state, room.id);
  const seen = notePresses(state, before ? [before] : [])[room.id] ?? [];
  const isHere = ({ socketId }: VoiceParticipant) => before?.voiceParticipants.some((one) => one.socketId === socketId);
  const known = callers.filter((caller) => (caller.pressId ? seen.includes(caller.pressId) : isHere(caller)));
  // A friend who calls again may still count as in the call, with a line that broke or another device.
  const pressed = room.type === 'dm' && callers.findLast((caller) => caller.pressId && !known.includes(caller));
  // In groups, whoever joins with a second device is in the call already.
  const isNew = (caller: VoiceParticipant) => known.every(({ userId }) => userId !== caller.userId);
  const caller = pressed || callers.findLast(isNew);
  if (!caller || (!pressed && known.length > 0 && !policy.announcesEveryCaller)) return [];
  const request = { ...announceCall(room, caller, policy), isQuiet: moment.isDeclined(room) };
  const notify: Effect = { kind: 'notify', request };
  return [{ kind: 'offerCall', roomId: room.id }, ...(moment.isShellAsleep ? [] : [notify])];
}
