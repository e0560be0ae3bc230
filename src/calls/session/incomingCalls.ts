import { Phone } from 'lucide-react';
import { callersIn } from '../../../protocol/calls';
import { onUnannouncedCall } from '../../core/native/notifications';
import type { Session } from '../../core/session/session';
import { findRoom, isCallWaiting } from '../../core/session/sessionState';
import {
  type StandingNotice,
  showNotice,
  showStandingNotice,
  standingNotices,
  withdrawNotice,
} from '../../widgets/notices/notices';
import { nameOf } from '../screens/participants';
import { callStore } from './callState';

/** A group may stay in its call all evening. */
const GROUP_RINGS_MS = 45_000;

/** Friends who called during another call, or when it was answered. Whoever still waits when it ends rings again. */
let onHold: StandingNotice[] = [];

/**
 * Without the system's permission for notifications, a call is announced by a notice, with a key to answer it. It stays
 * until the call is answered, declined or over. Somebody who is in a call already only reads of the other one. Returns
 * the unsubscribe.
 */
export function announceCalls(session: Session, answer: (roomId: string) => void): () => void {
  const ring = (notice: StandingNotice) => {
    const run = () => answer(notice.id);
    showStandingNotice({ ...notice, action: { icon: Phone, label: 'Ответить на звонок', run } });
  };

  const ringing = () => standingNotices.getState().filter(({ kind }) => kind === 'call');

  /** Answered somewhere, or over. */
  const withdrawOutdated = () => {
    const { roomId: ownCall } = callStore.getState();
    const isStillWaiting = ({ id }: StandingNotice) => isCallWaiting(session.store.getState(), id);
    for (const notice of ringing()) {
      if (!ownCall && isStillWaiting(notice)) continue;
      withdrawNotice(notice.id);
      if (ownCall) hold(notice);
    }
    // Whoever was answered after all must not ring when one hangs up.
    onHold = onHold.filter(({ id }) => id !== ownCall);
    if (ownCall) return;
    const resumed = onHold.filter(isStillWaiting);
    onHold = [];
    for (const notice of resumed) ring(notice);
  };
  withdrawOutdated();
  // The layout may change while it rings, and the key must lead through the one on the screen.
  for (const notice of ringing()) ring(notice);

  const subscriptions = [
    onUnannouncedCall((roomId) => {
      const room = findRoom(session.store.getState(), roomId);
      const caller = room && callersIn(room.voiceParticipants).at(-1);
      if (!caller) return;
      const place = room.type === 'dm' ? '' : `${room.displayName || 'Голосовой канал'}: `;
      const text = `📞 ${place}${nameOf(caller) || 'Собеседник'} в голосовом звонке`;
      const shownMs = room.type === 'dm' ? undefined : GROUP_RINGS_MS;
      const notice: StandingNotice = { kind: 'call', id: roomId, text, tone: 'info', shownMs };
      if (!callStore.getState().roomId) return ring(notice);
      showNotice(text);
      hold(notice);
    }),
    session.store.subscribe(withdrawOutdated),
    callStore.subscribe(withdrawOutdated),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}

function hold(notice: StandingNotice): void {
  // By then, a group may have been in its call for hours.
  if (notice.shownMs === undefined) onHold.push(notice);
}
