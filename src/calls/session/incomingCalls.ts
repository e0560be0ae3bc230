import { Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import { isNotifying } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, isCallWaiting } from '../../core/session/sessionState';
import {
  noticeStore,
  type StandingNotice,
  showStandingNotice,
  standingNotices,
  withdrawNotice,
} from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/**
 * Friends who called during another call, or whose line broke while they waited. Their notice comes back with them, or
 * when the other call ends.
 */
let onHold: StandingNotice[] = [];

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

  const followCalls = () => {
    const { roomId: ownCall } = callStore.getState();
    const state = session.store.getState();
    const isWaiting = ({ id }: StandingNotice) => !ownCall && isCallWaiting(state, id);
    const isAnswered = ({ id }: StandingNotice) =>
      id === ownCall || findRoom(state, id)?.voiceParticipants.some(({ userId }) => userId === state.user?.id);

    for (const notice of ringing()) {
      if (isWaiting(notice)) continue;
      withdrawNotice(notice.id);
      hold(notice);
    }
    const held = onHold.filter((notice) => !isAnswered(notice));
    onHold = held.filter((notice) => !isWaiting(notice));
    for (const notice of held.filter(isWaiting)) ring(notice);
  };
  followCalls();
  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const notice of ringing()) ring(notice);

  const onCall = (roomId: string) => {
    const room = findRoom(session.store.getState(), roomId);
    const caller = room && callersIn(room.voiceParticipants).at(-1);
    if (!caller) return;
    const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
    const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
    const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
    const notice: StandingNotice = { kind: 'call', id: roomId, text, tone: 'info', shownMs, isUnspoken: isNotifying() };
    if (!callStore.getState().roomId) return ring(notice);
    noticeStore.setState(notice, true);
    hold(notice);
  };
  const onEnd = () => {
    onHold = [];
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
  // By then, a group may have been in its call for hours.
  if (notice.shownMs === undefined) onHold = [...onHold.filter(({ id }) => id !== notice.id), notice];
}
