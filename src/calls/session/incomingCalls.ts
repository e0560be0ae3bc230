import { Phone } from 'lucide-react';
import { callersIn, pressesIn } from '../../../protocol/calls';
import type { Room } from '../../../protocol/records';
import { readTexts } from '../../../protocol/untrusted';
import { isNotifying } from '../../core/native/notifications';
import { announceCall } from '../../core/session/events/announcements';
import type { Session } from '../../core/session/session';
import { findRoom, isCallWaiting, type SessionState } from '../../core/session/sessionState';
import { excerpt } from '../../core/tools/excerpt';
import { json, storedValue } from '../../core/tools/storedValue';
import { noticeStore, showStandingNotice, standingNotices, withdrawNotice } from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** The notice stays for long, and must leave room on a phone. */
const NAME_LENGTH = 32;

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/** Far more presses than one call has. */
const LONGEST_RECORD = 200;

/**
 * A notice with a key to answer the call. The system's notification may be gone after seconds, so it shows in any case. It
 * stays until the call is answered, declined or over. Somebody who is in a call already only reads of the other one.
 * Returns the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  const { store, environment } = session;
  /**
   * Presses of the call key that were declined, or whose call was left, here or in another window. They show no notice
   * again, and in groups neither do those who join them.
   */
  const settled = storedValue({
    storage: environment.storage,
    key: 'qel_settled_calls',
    form: json(readTexts),
    otherwise: [],
  });
  /** Presses that were answered on another device. Their friends don't wait, though they may still be in the call. */
  const answeredElsewhere = new Set<string>();
  /** Presses by room whose notice went with the caller's line, and comes back with it. */
  const cutOff = new Map<string, string[]>();

  const ringing = () => standingNotices.getState().filter(({ kind }) => kind === 'call');

  const settle = (room: Room) => {
    const presses = new Set([...settled.load(), ...pressesIn(room.voiceParticipants)]);
    settled.save([...presses].slice(-LONGEST_RECORD));
  };
  const isSettled = ({ type, voiceParticipants }: Room) => {
    const known = settled.load();
    const presses = pressesIn(voiceParticipants);
    const isKnown = (press: string) => known.includes(press);
    // A friend who calls again may still count as in the call that was declined.
    return type === 'dm' ? presses.length > 0 && presses.every(isKnown) : presses.some(isKnown);
  };

  const ring = (room: Room) => {
    const { id, type, displayName, voiceParticipants } = room;
    const caller = callersIn(voiceParticipants).at(-1);
    if (!caller) return;
    const place = type === 'dm' ? '' : `${excerpt(displayName, NAME_LENGTH) || 'Голосовой канал'}: `;
    const text = `📞 ${place}${excerpt(nameOf(caller), NAME_LENGTH) || 'Собеседник'} в голосовом звонке`;
    const notice = { text, tone: 'info', isUnspoken: isNotifying() } as const;
    if (callStore.getState().roomId) return noticeStore.setState(notice, true);
    showStandingNotice({
      ...notice,
      kind: 'call',
      id,
      shownMs: type === 'dm' ? undefined : GROUP_RINGS_MS,
      action: { icon: Phone, label: 'Ответить на звонок', run: () => answer(id) },
      onClose: () => settle(findRoom(store.getState(), id) ?? room),
    });
  };

  /** Friends wait for an answer. A group may have been in its call for hours. */
  const ringForFriends = () => {
    const state = store.getState();
    if (callStore.getState().roomId) return;
    for (const room of state.rooms) {
      if (room.type !== 'dm' || !isCallWaiting(state, room.id) || isSettled(room)) continue;
      if (!pressesIn(room.voiceParticipants).some((press) => answeredElsewhere.has(press))) ring(room);
    }
  };

  const follow = (state: SessionState, before: SessionState) => {
    const canRing = (roomId: string) => !callStore.getState().roomId && isCallWaiting(state, roomId);
    for (const { id } of ringing()) {
      if (canRing(id)) continue;
      withdrawNotice(id);
      cutOff.set(id, pressesIn(findRoom(before, id)?.voiceParticipants ?? []));
    }
    for (const [id, presses] of cutOff) {
      const room = findRoom(state, id);
      const caller = callersIn(room?.voiceParticipants ?? []).findLast(({ pressId }) => presses.includes(pressId));
      if (!room || !caller) continue;
      cutOff.delete(id);
      if (!canRing(id) || isSettled(room)) continue;
      ring(room);
      // That of the system went with the broken line.
      environment.notify({ ...announceCall(room, caller, session.getPolicy()), isQuiet: true });
    }
  };

  const noteAnswers = (state: SessionState) => {
    const { roomId: ownCall } = callStore.getState();
    for (const { id, type, voiceParticipants } of state.rooms) {
      if (type !== 'dm' || id === ownCall || voiceParticipants.length < 2 || isCallWaiting(state, id)) continue;
      for (const press of pressesIn(voiceParticipants)) answeredElsewhere.add(press);
    }
  };

  const onCall = (roomId: string) => {
    const room = findRoom(store.getState(), roomId);
    if (!room) return;
    if (isSettled(room)) settle(room);
    else ring(room);
  };

  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const { id } of ringing()) onCall(id);
  ringForFriends();

  const subscriptions = [
    session.registerAbility({ onCall, isDeclined: isSettled, onEnd: settled.remove }),
    store.subscribe((state, before) => {
      follow(state, before);
      if (state.rooms !== before.rooms) noteAnswers(state);
      if (state.roomsPhase !== before.roomsPhase) ringForFriends();
    }),
    callStore.subscribe(({ roomId, failedRoomId }, before) => {
      if (roomId === before.roomId) return;
      const state = store.getState();
      const left = findRoom(state, before.roomId);
      if (left?.type === 'dm' && left.id !== failedRoomId) settle(left);
      follow(state, state);
      ringForFriends();
    }),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}
