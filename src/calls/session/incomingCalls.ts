import { Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import { isNotifying } from '../../core/native/notifications';
import { announceCall } from '../../core/session/events/announcements';
import type { Session } from '../../core/session/session';
import { findRoom, isCallWaiting } from '../../core/session/sessionState';
import { excerpt } from '../../core/tools/excerpt';
import {
  noticeStore,
  type StandingNotice,
  showStandingNotice,
  standingNotices,
  withdrawNotice,
} from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** The notice stays for long, and must leave room on a phone. */
const NAME_LENGTH = 32;

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/**
 * Calls that came during another one, or whose caller's line broke. Their notice comes back with the caller, or when the
 * other call ends.
 */
let onHold: StandingNotice[] = [];
/** Whether this page has looked for friends who were calling already when it opened. */
let hasLooked = false;

/**
 * A notice with a key to answer the call. The system's notification may be gone after seconds, so it shows in any case. It
 * stays until the call is answered, declined or over. Somebody who is in a call already only reads of the other one.
 * Returns the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  const ring = (notice: StandingNotice) => {
    const run = () => answer(notice.id);
    showStandingNotice({ ...notice, action: { icon: Phone, label: 'Ответить на звонок', run } });
  };

  const ringing = () => standingNotices.getState().filter(({ kind }) => kind === 'call');

  const findCall = (roomId: string) => {
    const room = findRoom(session.store.getState(), roomId);
    const caller = room && callersIn(room.voiceParticipants).at(-1);
    return caller && { room, caller };
  };

  const followCalls = () => {
    const { roomId: ownCall } = callStore.getState();
    const state = session.store.getState();
    const isWaiting = ({ id }: StandingNotice) => !ownCall && isCallWaiting(state, id);
    const isAnswered = ({ id }: StandingNotice) =>
      id === ownCall || findRoom(state, id)?.voiceParticipants.some(({ userId }) => userId === state.user?.id);
    // A broken line leaves a trace, hanging up doesn't.
    const isOver = ({ id }: StandingNotice) => !findCall(id) && Object.keys(state.seenCallers[id] ?? {}).length === 0;
    // By the end of the own call, a group may have been in its call for hours.
    const isOutdated = ({ shownMs }: StandingNotice) => ownCall && shownMs !== undefined;

    if (!hasLooked && state.roomsPhase === 'ready') {
      hasLooked = true;
      for (const { id, type } of state.rooms) if (type === 'dm' && isCallWaiting(state, id)) onCall(id);
    }
    for (const notice of ringing()) {
      if (isWaiting(notice)) continue;
      withdrawNotice(notice.id);
      hold(notice);
    }
    const held = onHold.filter((notice) => !isAnswered(notice) && !isOver(notice) && !isOutdated(notice));
    onHold = held.filter((notice) => !isWaiting(notice));
    for (const notice of held.filter(isWaiting)) {
      ring(notice);
      // That of the system went with the broken line.
      const call = findCall(notice.id);
      if (call)
        session.environment.notify({ ...announceCall(call.room, call.caller, session.getPolicy()), isQuiet: true });
    }
  };

  const onCall = (roomId: string) => {
    const call = findCall(roomId);
    if (!call) return;
    const { room, caller } = call;
    const place = room.type === 'dm' ? '' : `${excerpt(room.displayName, NAME_LENGTH) || 'Голосовой канал'}: `;
    const text = `📞 ${place}${excerpt(nameOf(caller), NAME_LENGTH) || 'Собеседник'} в голосовом звонке`;
    const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
    const notice: StandingNotice = { kind: 'call', id: roomId, text, tone: 'info', shownMs, isUnspoken: isNotifying() };
    if (!callStore.getState().roomId) return ring(notice);
    noticeStore.setState(notice, true);
    if (shownMs === undefined) hold(notice);
  };
  followCalls();
  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const notice of ringing()) ring(notice);

  const onEnd = () => {
    onHold = [];
    hasLooked = false;
  };
  const subscriptions = [
    session.registerAbility({ onCall, onEnd }),
    session.store.subscribe(followCalls),
    callStore.subscribe(followCalls),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

function hold(notice: StandingNotice): void {
  onHold = [...onHold.filter(({ id }) => id !== notice.id), notice];
}
